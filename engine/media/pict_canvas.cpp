#include "engine/media/pict_canvas.h"

#include <algorithm>

#include "engine/runtime/rectangles.h"

namespace engine {

PictCanvas::PictCanvas(const PictureInfo& size, const Rect& area, uint8_t* bytes)
    : info(size), frame(area), pixels(reinterpret_cast<ColorARGB*>(bytes)) {
  constexpr int64_t kMostLayers = 256;  // a few bytes of a file could fill the picture again and again
  workLeft = kMostLayers * info.width * info.height;
  SetRect(clip, 0, 0, info.width, info.height);
}

Rect PictCanvas::PixelsOf(const Rect& area) const {
  const auto x = [&](int64_t units) { return int32_t((units - frame.left) * info.width / frame.width); };
  const auto y = [&](int64_t units) { return int32_t((units - frame.top) * info.height / frame.height); };
  Rect rect;
  SetRect(rect, x(area.left), y(area.top), x(area.right), y(area.bottom));
  return rect;
}

bool PictCanvas::DrawRow(const Rect& source, const Rect& target, int32_t row,
                         std::span<const ColorARGB> colors) {
  hasAlpha = hasAlpha || std::ranges::any_of(colors, [](ColorARGB color) { return color.alpha != 0; });
  const Rect to = PixelsOf(target);
  if (IsLooking() || row < source.top || row >= source.bottom || source.width < 1 || to.width < 1)
    return true;

  const auto firstRowOf = [&](int64_t sourceRow) {
    return int32_t(to.top + ((sourceRow - source.top) * to.height + source.height - 1) / source.height);
  };
  const int32_t top = std::max({firstRowOf(row), clip.top, 0});
  const int32_t bottom = std::min({firstRowOf(row + 1), clip.bottom, info.height});
  const int32_t left = std::max({to.left, clip.left, 0});
  const int32_t right = std::min({to.right, clip.right, info.width});
  for (int32_t y = top; y < bottom; ++y) {
    ColorARGB* pixel = pixels + int64_t(y) * info.width;
    for (int32_t x = left; x < right; ++x) {
      const int64_t column = source.left + (int64_t(x) - to.left) * source.width / to.width;
      if (column >= 0 && column < int64_t(colors.size())) pixel[x] = colors[column];
    }
    workLeft -= info.width;
  }
  return workLeft >= 0;
}

void PictCanvas::MakeOpaque() {
  for (ColorARGB& color : std::span(pixels, size_t(info.width) * info.height)) color.alpha = 255;
}

}  // namespace engine
