#include <array>
#include <bit>
#include <cstring>

#include "framework/desktop/brush.h"
#include "framework/desktop/pixel_rows.h"
#include "framework/foundation/pictures/pixel_math.h"

namespace desktop {

// ---- In the same size ----

// Calls step(y) for each row. Where a picture moves within itself, no row is overwritten before it was read.
template <class Step>
static void ForRows(const Rect& area, bool isDownwards, Step step) {
  for (int32_t i = 0; i < area.Height(); ++i) step(isDownwards ? area.bottom - 1 - i : area.top + i);
}

static void CopyUnscaled(const Canvas& canvas, const ImageBuffer& source, const Rect& from, const Rect& to,
                         const ImageBuffer* mask) {
  const Point way = from.TopLeft() - to.TopLeft();
  const Rect area = Visible(canvas, to).CutTo(BoundsOf(source).MovedBy({-way.x, -way.y}));
  if (area.IsEmpty()) return;
  PixelRow::Room room, sourceRoom;
  ForRows(area, way.y < 0, [&](int32_t y) {
    PixelRow row(canvas.picture, y, area.left, area.Width(), room);
    const std::span<uint32_t> colors = row.Colors();
    const auto added = ReadColors(source, y + way.y, area.left + way.x, area.Width(), sourceRoom);
    const uint8_t* hidden = mask ? mask->Row<uint8_t>(y + way.y) : nullptr;
    if (!hidden) std::memmove(colors.data(), added.data(), added.size_bytes());
    for (int32_t x = 0; hidden && x < area.Width(); ++x) {
      if (!GetPixelBit(hidden, area.left + way.x + x)) colors[size_t(x)] = added[size_t(x)];
    }
    row.Store();
  });
}

void MovePixels(const Canvas& canvas, const Rect& area, const Point& way) {
  const Rect visible = Visible(canvas, area);
  const Rect moved = visible.MovedBy(way).CutTo(visible);
  CopyUnscaled({canvas.picture, moved}, canvas.picture, moved.MovedBy({-way.x, -way.y}), moved, nullptr);
}

// ---- In another size ----

// The source pixels under one pixel of the destination, along one direction. In units in which a pixel of the
// destination is `from` wide, and one of the source `to`.
struct Span {
  Span(int32_t at, int32_t from, int32_t to, int32_t sourceStart, int32_t sourceSize)
      : size(to),
        begin(int64_t(at) * from),
        end(begin + from),
        first(std::max<int64_t>(begin / to, -sourceStart)),
        behind(std::min<int64_t>((end + to - 1) / to, int64_t(sourceSize) - sourceStart)) {}

  uint32_t Weight(int64_t pixel) const {
    return uint32_t(std::min(end, (pixel + 1) * size) - std::max(begin, pixel * size));
  }

  const int64_t size, begin, end;
  const int64_t first, behind;  // pixels, from the start of the copied area
  const bool isOnePixel = behind == first + 1 && Weight(first) == end - begin;
};

struct ColorSum {
  std::array<uint64_t, 4> channels{};
  uint64_t shown = 0;

  void Add(const ColorSum& other, uint64_t weight) {
    for (size_t i = 0; i < 4; ++i) channels[i] += other.channels[i] * weight;
    shown += other.shown * weight;
  }
  void Add(uint32_t color, uint64_t weight) {
    for (size_t i = 0; i < 4; ++i) channels[i] += (color >> 8 * i & 0xFF) * weight;
    shown += weight;
  }
  uint32_t Average() const {
    uint32_t color = 0;
    const double part = 1 / double(shown);
    for (size_t i = 0; i < 4; ++i) color |= uint32_t(double(channels[i]) * part + 0.5) << 8 * i;
    return color;
  }
};

// The source under one row of the destination, added up for each column.
class SourceRow {
 public:
  SourceRow(const ImageBuffer& source, const ImageBuffer* mask, const Rect& from)
      : source(source),
        mask(mask),
        from(from),
        left(std::max(0, from.left)),
        columns(size_t(std::max(0, std::min(source.GetWidth(), from.right) - left))) {}

  bool IsEmpty() const { return columns.empty(); }

  void Take(const Span& rows) {
    std::fill(columns.begin(), columns.end(), ColorSum());
    isOneRow = rows.isOnePixel;
    for (int64_t row = rows.first; row < rows.behind; ++row) {
      const int32_t y = int32_t(from.top + row);
      colors = ReadColors(source, y, left, int32_t(columns.size()), room);
      hidden = mask ? mask->Row<uint8_t>(y) : nullptr;
      const uint32_t weight = rows.Weight(row);
      for (size_t i = 0; i < columns.size(); ++i) {
        if (IsShown(i)) columns[i].Add(colors[i], weight);
      }
    }
  }

  // What these pixels make of the colour that was there.
  uint32_t Over(uint32_t before, const Span& pixels) const {
    const int32_t start = from.left - left;
    if (isOneRow && pixels.isOnePixel) {  // nothing to average
      const size_t only = size_t(start + pixels.first);
      return IsShown(only) ? colors[only] : before;
    }
    ColorSum sum;
    for (int64_t x = pixels.first; x < pixels.behind; ++x) {
      sum.Add(columns[size_t(start + x)], pixels.Weight(x));
    }
    const uint64_t whole = uint64_t(from.Width()) * uint64_t(from.Height());
    if (sum.shown < whole) sum.Add(before, whole - sum.shown);
    return sum.Average();
  }

 private:
  bool IsShown(size_t column) const { return !hidden || !GetPixelBit(hidden, left + int32_t(column)); }

  const ImageBuffer& source;
  const ImageBuffer* const mask;
  const Rect from;
  const int32_t left;  // the first column that is there
  std::vector<ColorSum> columns;
  bool isOneRow = false;
  std::span<const uint32_t> colors;  // of the last row
  const uint8_t* hidden = nullptr;
  PixelRow::Room room;
};

static void CopyScaled(const Canvas& canvas, const ImageBuffer& source, const Rect& from, const Rect& to,
                       const ImageBuffer* mask) {
  const Rect area = Visible(canvas, to);
  SourceRow sourceRow(source, mask, from);
  if (area.IsEmpty() || sourceRow.IsEmpty()) return;
  std::vector<Span> spans;
  for (int32_t x = area.left; x < area.right; ++x) {
    spans.emplace_back(x - to.left, from.Width(), to.Width(), from.left, source.GetWidth());
  }
  PixelRow::Room room;
  for (int32_t y = area.top; y < area.bottom; ++y) {
    sourceRow.Take(Span(y - to.top, from.Height(), to.Height(), from.top, source.GetHeight()));
    PixelRow row(canvas.picture, y, area.left, area.Width(), room);
    for (size_t x = 0; x < spans.size(); ++x) row.Colors()[x] = sourceRow.Over(row.Colors()[x], spans[x]);
    row.Store();
  }
}

void CopyPicture(const Canvas& canvas, const ImageBuffer& source, const Rect& from, const Rect& to,
                 const ImageBuffer* mask) {
  if (!source.HasBitmap() || from.IsEmpty() || to.IsEmpty()) return;
  const bool isSameSize = from.Width() == to.Width() && from.Height() == to.Height();
  (isSameSize ? CopyUnscaled : CopyScaled)(canvas, source, from, to, mask);
}

// ---- Colours in place ----

void ChangeColors(const Canvas& canvas, const Rect& rect, const ColorRule& rule) {
  const Rect area = Visible(canvas, rect);
  PixelRow::Room room;
  for (int32_t y = area.top; !area.IsEmpty() && y < area.bottom; ++y) {
    PixelRow row(canvas.picture, y, area.left, area.Width(), room);
    rule(row.Colors());
    row.Store();
  }
}

void BlendColor(const Canvas& canvas, const Rect& rect, const uint8_t* coverage, int32_t rowBytes,
                const FWColor& color) {
  const Rect area = Visible(canvas, rect);
  const uint32_t added = std::bit_cast<uint32_t>(color);
  const uint8_t* weights = coverage + int64_t(area.top - rect.top) * rowBytes + (area.left - rect.left);
  ChangeColors(canvas, area, [&](std::span<uint32_t> colors) {
    for (size_t x = 0; x < colors.size(); ++x) {
      if (weights[x]) colors[x] = MixPixels(added, colors[x], weights[x]) | kAlphaBits;
    }
    weights += rowBytes;
  });
}

}  // namespace desktop
