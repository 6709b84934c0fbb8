#include <cmath>
#include <cstdlib>

#include "framework/application/drawing/draw_target.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"

using desktop::Point;
using desktop::Rect;

static Rect PixelsOf(const ImageBuffer& image, const FWRect& rect) {
  const FWRect& bounds = image.GetBounds();
  return Rect{rect.left, rect.top, rect.right, rect.bottom}.MovedBy({-bounds.left, -bounds.top});
}

// ---- Into the context ----

void FWDrawContext::DrawImage(const ImageBuffer* source, const FWRect& from, const FWRect& to,
                              int32_t /*transferMode*/) {
  if (!source) return;
  const DrawTarget target(*this);
  const Rect pixels = target.Pixels(to);
  CopyPicture(target.canvas, *source, PixelsOf(*source, from), pixels);
  target.Changed(pixels);
}

void FWDrawContext::DrawImageAt(const ImageBuffer* source, const FWRect& to, int32_t transferMode) {
  if (source) DrawImage(source, source->GetBounds(), to, transferMode);
}

static int32_t Modulo(int32_t value, int32_t size) { return (value % size + size) % size; }

void FWDrawContext::TileImage(const ImageBuffer* source, int32_t phaseH, int32_t phaseV, const FWRect& to) {
  if (!source || source->GetBounds().IsEmpty() || to.IsEmpty()) return;
  const FWRect& image = source->GetBounds();
  const int32_t width = image.Width(), height = image.Height();
  for (int32_t v = to.top, y = Modulo(phaseV, height); v < to.bottom; v += height - y, y = 0) {
    const int32_t bottom = std::min<int32_t>(to.bottom, v + height - y);
    for (int32_t h = to.left, x = Modulo(phaseH, width); h < to.right; h += width - x, x = 0) {
      const FWRect piece(h, v, std::min<int32_t>(to.right, h + width - x), bottom);
      FWRect part = piece;
      part.Offset(image.left + x - h, image.top + y - v);
      DrawImage(source, part, piece);
    }
  }
}

// ---- Out of the context ----

void FWDrawContext::CaptureImage(ImageBuffer& out, const FWRect& from, const FWRect* to) {
  const FWRect& area = to ? *to : from;
  const DrawTarget target(*this);
  CopyPicture({out, CWin32DCStuff::kEverywhere}, target.canvas.picture, target.Pixels(from),
              {area.left, area.top, area.right, area.bottom}, nullptr);
}

// ---- Scrolling ----

// What waited for an update moves along, and waits there too.
void FWDrawContext::Scroll(const Rect& area, const Point& way) {
  const DrawTarget target(*this);
  MovePixels(target.canvas, area, way);
  target.Changed(area);
  desktop::WindowTree& windows = desktop::Get().windows;
  const Rect waiting = windows.TakeInvalid(target.window);
  if (waiting.IsEmpty()) return;
  windows.Invalidate(target.window, waiting.JoinedWith(waiting.CutTo(area).MovedBy(way).CutTo(area)));
}

struct UncoveredStrips {
  // Along the top or bottom, then along the left or right between that and the far edge.
  UncoveredStrips(const Rect& area, const Point& way) : row(area), column(area) {
    (way.y > 0 ? row.bottom : row.top) = way.y > 0 ? area.top + way.y : area.bottom + way.y;
    (way.y > 0 ? column.top : column.bottom) = way.y > 0 ? row.bottom : row.top;
    (way.x > 0 ? column.right : column.left) = way.x > 0 ? area.left + way.x : area.right + way.x;
  }

  Rect row, column;
};

void FWDrawContext::ScrollRect(const FWRect& rect, FWRect* uncovered, int32_t dh, int32_t dv) {
  if ((dh == 0 && dv == 0) || !window) return;
  const DrawTarget target(*this);
  const Rect area = Visible(target.canvas, target.Pixels(rect));
  if (area.IsEmpty()) {
    *uncovered = {};
    return;
  }
  const Point way{target.Scaled(dh), target.Scaled(dv)};
  Scroll(area, way);
  const UncoveredStrips strips(area, way);
  const FWColor background = desktop::Get().windows.Background(target.window);
  FillRect(target.canvas, strips.row.CutTo(area), background);
  FillRect(target.canvas, strips.column.CutTo(area), background);

  // Whole units, so that nothing of the area is left out.
  const Rect box = strips.row.CutTo(area).JoinedWith(strips.column.CutTo(area));
  *uncovered = FWRect(int32_t(float(box.left) / target.scale), int32_t(float(box.top) / target.scale),
                      int32_t(std::ceil(float(box.right) / target.scale)),
                      int32_t(std::ceil(float(box.bottom) / target.scale)));
  uncovered->Offset(-target.offset.x, -target.offset.y);
}

void FWDrawContext::ScrollAndUpdate(const FWRect& rect, int32_t dh, int32_t dv) {
  if (!window) return;
  const DrawTarget target(*this);
  const Rect area = Visible(target.canvas, target.Pixels(rect));
  const Point way{target.Scaled(dh), target.Scaled(dv)};
  desktop::WindowTree& windows = desktop::Get().windows;
  if (area.IsEmpty() || way == Point()) return window->Update();
  if (std::abs(way.x) >= area.Width() || std::abs(way.y) >= area.Height()) {
    windows.Invalidate(target.window, area.JoinedWith(area.MovedBy(way)));
  } else {
    Scroll(area, way);
    const UncoveredStrips strips(area, way);
    windows.Invalidate(target.window, strips.row);
    windows.Invalidate(target.window, strips.column);
  }
  window->Update();
}
