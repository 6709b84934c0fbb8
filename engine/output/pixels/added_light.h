#pragma once

#include <algorithm>

#include "engine/runtime/color_word.h"

namespace engine {

// Light of glows and flares shines over a pixel, whose alpha grows where the light is brighter than what
// covers there. The light's own alpha does not count.
inline void AddLightToPixel(ColorARGB& pixel, ColorARGB light) {
  constexpr uint32_t kWhole = 255;
  const uint32_t brightest = BrightestChannel(light);
  if (brightest == 0) return;

  const uint32_t alpha = pixel.alpha;
  const auto covered = [=](uint8_t old, uint8_t added) {  // in 255ths
    return std::min(added * kWhole + old * alpha, kWhole * kWhole);
  };
  const uint32_t red = covered(pixel.red, light.red), green = covered(pixel.green, light.green),
                 blue = covered(pixel.blue, light.blue);
  const uint32_t needed = std::max({red, green, blue});
  const bool isCovered = needed / kWhole < alpha;
  const auto color = [=](uint32_t value) {
    return uint8_t(isCovered ? value / alpha : value * kWhole / needed);
  };
  pixel = {isCovered ? pixel.alpha : uint8_t(needed / kWhole), color(red), color(green), color(blue)};
}

}  // namespace engine
