#include "engine/runtime/hsv_color.h"

#include <algorithm>

#include "engine/runtime/rounding.h"

namespace engine {

Color3 HsvToRgb(const HsvColor& color) {
  const auto [hue, saturation, value] = color;
  if (value == 0) return {};
  if (saturation == 0) return {value, value, value};
  const int32_t sixth = LenientFloorToInt(hue);
  if (sixth < 0 || sixth >= 12) return {hue, saturation, value};
  const float fraction = hue - float(sixth);
  const float low = value * (1 - saturation);
  const float falling = value * (1 - saturation * fraction);
  const float rising = value * (1 - saturation * (1 - fraction));
  switch (sixth % 6) {
    case 0:
      return {value, rising, low};
    case 1:
      return {falling, value, low};
    case 2:
      return {low, value, rising};
    case 3:
      return {low, falling, value};
    case 4:
      return {rising, low, value};
    default:
      return {value, low, falling};
  }
}

HsvColor RgbToHsv(const Color3& color) {
  const auto [red, green, blue] = color;
  const float highest = std::max({red, green, blue}), lowest = std::min({red, green, blue});
  if (highest == 0) return {};
  if (highest == lowest) return {0, 0, highest};
  const float range = highest - lowest, scale = 1 / range;
  float hue;
  if (red == highest) {
    hue = scale * (green - blue) + (blue < green ? 0 : 6);
  } else if (green == highest) {
    hue = scale * (blue - red) + 2;
  } else {
    hue = scale * (red - green) + 4;
  }
  return {hue, range / highest, highest};
}

}  // namespace engine
