#include "engine/shading/pixel_fragment.h"

#include <algorithm>

#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/random_numbers.h"

namespace engine {

static void MergeChannel(uint8_t& color, uint8_t& transmission, uint8_t fragmentColor,
                         uint8_t fragmentTransmission) {
  color = uint8_t(std::min(255, color + (transmission * (fragmentColor + 1) >> 8)));
  transmission = uint8_t(transmission * (fragmentTransmission + 1) >> 8);
}

void MergePixelFragment(uint32_t& color, uint32_t& transmission, uint32_t fragmentColor,
                        uint32_t fragmentTransmission) {
  ColorARGB front = ColorOfWord(color), passing = ColorOfWord(transmission);
  const ColorARGB behind = ColorOfWord(fragmentColor), behindPassing = ColorOfWord(fragmentTransmission);
  if (behind.alpha == 0) return;
  if (front.alpha == 0) {
    color = fragmentColor;
    transmission = fragmentTransmission;
    return;
  }
  if (front.alpha + behind.alpha < 2 * 255) {
    const int most = std::max({passing.red, passing.green, passing.blue});
    front.alpha = uint8_t(((255 - most) * front.alpha + behind.alpha * (most + 1)) >> 8);
  }
  MergeChannel(front.red, passing.red, behind.red, behindPassing.red);
  MergeChannel(front.green, passing.green, behind.green, behindPassing.green);
  MergeChannel(front.blue, passing.blue, behind.blue, behindPassing.blue);
  color = WordOfColor(front);
  transmission = WordOfColor(passing);
}

uint32_t DrawDither() { return frame.settings.dithering ? RandomNumbers().Draw(4) : 8; }

}  // namespace engine
