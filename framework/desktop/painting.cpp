#include "framework/desktop/painting.h"

#include <array>
#include <cmath>
#include <limits>

#include "framework/desktop/brush.h"

namespace desktop {

Rect BoundsOf(const ImageBuffer& picture) { return {0, 0, picture.GetWidth(), picture.GetHeight()}; }

Rect Visible(const Canvas& canvas, const Rect& rect) {
  if (!canvas.picture.HasBitmap()) return {};
  return rect.CutTo(canvas.clip).CutTo(BoundsOf(canvas.picture));
}

// ---- Rectangles ----

void FillRect(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix) {
  Brush(canvas, color, mix).Fill(rect);
}

void InvertRect(const Canvas& canvas, const Rect& rect) { FillRect(canvas, rect, kFWBlack, Mix::invert); }

void FillBetween(const Canvas& canvas, const Rect& outer, const Rect& inner, const FWColor& color, Mix mix) {
  const Brush brush(canvas, color, mix);
  const int32_t bottom = std::max(inner.top, inner.bottom), right = std::max(inner.left, inner.right);
  brush.Fill({outer.left, outer.top, outer.right, inner.top});
  brush.Fill({outer.left, inner.top, inner.left, bottom});
  brush.Fill({right, inner.top, outer.right, bottom});
  brush.Fill({outer.left, bottom, outer.right, outer.bottom});
}

// ---- Lines ----

void DrawLine(const Canvas& canvas, Point from, Point to, const FWColor& color, Mix mix) {
  const Brush brush(canvas, color, mix);
  WalkLine(from, to, brush.Area(), [&brush](int32_t x, int32_t y) { brush.Run(y, x, x + 1); });
}

static std::array<Point, 4> Corners(const Rect& rect) {  // the pixels there
  return {{{rect.left, rect.top},
           {rect.right - 1, rect.top},
           {rect.left, rect.bottom - 1},
           {rect.right - 1, rect.bottom - 1}}};
}

static bool IsPixel(const Rect& rect) { return rect.Width() == 1 && rect.Height() == 1; }

void DrawBroadLine(const Canvas& canvas, const Rect& from, const Rect& to, const FWColor& color) {
  const Brush brush(canvas, color, Mix::replace);
  const Rect box = from.JoinedWith(to);
  if (from.IsEmpty() || to.IsEmpty() || box.CutTo(brush.Area()).IsEmpty()) return;
  const bool isStraight =
      (from.left == to.left && from.right == to.right) || (from.top == to.top && from.bottom == to.bottom);
  if (isStraight) return brush.Fill(box);
  if (IsPixel(from) && IsPixel(to)) {
    DrawLine(canvas, from.TopLeft(), to.TopLeft(), color, Mix::replace);
    return brush.Fill(to);
  }

  // No line between the two goes beyond those between their corners, and together they leave no gaps in a
  // row.
  struct Run {
    int32_t left = std::numeric_limits<int32_t>::max(), right = std::numeric_limits<int32_t>::min();
  };
  const Rect rows{box.left, std::max(box.top, brush.Area().top), box.right,
                  std::min(box.bottom, brush.Area().bottom)};
  std::vector<Run> runs(size_t(rows.Height()));
  const auto cover = [&](int32_t left, int32_t right, int32_t y) {
    if (y < rows.top || y >= rows.bottom) return;
    Run& run = runs[size_t(y - rows.top)];
    run = {std::min(run.left, left), std::max(run.right, right)};
  };
  for (const Rect& end : {from, to}) {
    for (int32_t y = end.top; y < end.bottom; ++y) cover(end.left, end.right, y);
  }
  for (const Point& start : Corners(from)) {
    for (const Point& end : Corners(to)) {
      WalkLine(start, end, rows, [&cover](int32_t x, int32_t y) { cover(x, x + 1, y); });
    }
  }
  for (int32_t y = rows.top; const Run& run : runs) brush.Run(y++, run.left, run.right);
}

// ---- Ellipses ----

// How far the ellipse lies inside of its rectangle in a row: it has the pixels whose middle is in it, and
// touches all four sides. Counted in half pixels from the middle, x² / width² + y² / height² <= 1.
static int32_t EllipseInset(const Rect& rect, int32_t row) {
  const int32_t distance = std::abs(2 * (row - rect.top) + 1 - rect.Height());
  if (distance <= 1) return 0;
  const double width = rect.Width(), y = double(distance) / rect.Height();
  const double reach = width * std::sqrt(1 - y * y);
  return std::min(int32_t(std::ceil((width - 1 - reach) / 2)), (rect.Width() - 1) / 2);
}

void PaintEllipse(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix) {
  if (rect.IsEmpty()) return;
  const Brush brush(canvas, color, mix);
  const Rect visible = rect.CutTo(brush.Area());
  for (int32_t y = visible.top; y < visible.bottom; ++y) {
    const int32_t inset = EllipseInset(rect, y);
    brush.Run(y, rect.left + inset, rect.right - inset);
  }
}

void FrameEllipse(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix) {
  if (rect.IsEmpty()) return;
  const Brush brush(canvas, color, mix);
  const Rect visible = rect.CutTo(brush.Area());
  for (int32_t y = visible.top; y < visible.bottom; ++y) {
    const int32_t left = rect.left + EllipseInset(rect, y), right = rect.right - (left - rect.left);

    // The outline reaches to where the next row outwards begins.
    const int32_t outwards = 2 * (y - rect.top) + 1 < rect.Height() ? y - 1 : y + 1;
    const bool isOutermost = outwards < rect.top || outwards >= rect.bottom;
    const int32_t next = isOutermost ? rect.right : rect.left + EllipseInset(rect, outwards);
    const int32_t length = std::max(1, next - left);
    if (left + length >= right - length) {
      brush.Run(y, left, right);
    } else {
      brush.Run(y, left, left + length);
      brush.Run(y, right - length, right);
    }
  }
}

// ---- Polygons ----

static Coverage PolygonOutline(const Brush& brush, std::span<const Point> corners) {
  Coverage coverage;
  for (size_t i = 0; i < corners.size(); ++i) {
    WalkLine(corners[i], corners[(i + 1) % corners.size()], brush.Area(),
             [&coverage](int32_t x, int32_t y) { coverage.Add(y, x, x + 1); });
  }
  return coverage;
}

void FramePolygon(const Canvas& canvas, std::span<const Point> corners, const FWColor& color, Mix mix) {
  const Brush brush(canvas, color, mix);
  PolygonOutline(brush, corners).Draw(brush);
}

void PaintPolygon(const Canvas& canvas, std::span<const Point> corners, const FWColor& color, Mix mix) {
  const Brush brush(canvas, color, mix);
  Coverage coverage = PolygonOutline(brush, corners);
  std::vector<double> crossings;
  for (int32_t y = brush.Area().top; y < brush.Area().bottom; ++y) {
    crossings.clear();
    for (size_t i = 0; i < corners.size(); ++i) {
      const Point &a = corners[i], &b = corners[(i + 1) % corners.size()];
      if ((a.y <= y) == (b.y <= y)) continue;
      crossings.push_back(a.x + (double(b.x) - a.x) * (double(y) - a.y) / (double(b.y) - a.y));
    }
    std::sort(crossings.begin(), crossings.end());
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      coverage.Add(y, int32_t(std::ceil(crossings[i])), int32_t(std::floor(crossings[i + 1])) + 1);
    }
  }
  coverage.Draw(brush);
}

}  // namespace desktop
