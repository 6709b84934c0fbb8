#include "engine/output/pixels/pixel_alpha.h"

#include <algorithm>

#include "engine/runtime/color_word.h"

namespace engine {

static uint32_t Brightest(const ColorARGB& color) { return std::max({color.red, color.green, color.blue}); }

uint32_t AdjustPixelAlpha(uint32_t colorWord, uint32_t transmissionWord) {
  ColorARGB color = ColorOfWord(colorWord);
  const ColorARGB transmission = ColorOfWord(transmissionWord);
  uint32_t weight = transmission.alpha;
  const uint32_t brightest = Brightest(color), passing = Brightest(transmission);
  if (brightest < 255 && passing != 0) {
    // The colour may not end up brighter than full, so the pixel stays as opaque as its brightest channel.
    const uint32_t opacity = std::max(255 - passing, brightest);
    weight = weight * (opacity + 1) >> 8;
    if (brightest != 0) {
      const uint32_t gain = 65280 / opacity;
      for (uint8_t* channel : {&color.red, &color.green, &color.blue}) {
        *channel = uint8_t(std::min(*channel * gain >> 8, 255u));
      }
    }
  }
  if (weight != 255) color.alpha = uint8_t(color.alpha * (weight + 1) >> 8);
  return color.alpha == 0 ? 0 : WordOfColor(color);
}

}  // namespace engine
