#pragma once

#include "engine/runtime/math_types.h"

namespace engine {

// The hue goes around in six steps: 0 red, 1 yellow, 2 green, 3 cyan, 4 blue, 5 magenta, 6 red again.
struct HsvColor {
  float hue = 0, saturation = 0, value = 0;
};

// Hues go up to 12, so that sums of two need no care. For any other hue the three numbers come back as they
// are.
Color3 HsvToRgb(const HsvColor& color);
HsvColor RgbToHsv(const Color3& color);  // greys have hue 0, reds between 5 and 6 or 0 and 1

}  // namespace engine
