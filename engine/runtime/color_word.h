#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "engine/runtime/math_types.h"

// Rows of samples and of pixels hold colours as 32-bit words whose bytes lie in memory as alpha, red, green,
// blue. The word 0 is empty.
namespace engine {

inline uint32_t WordOfColor(ColorARGB color) { return std::bit_cast<uint32_t>(color); }
inline ColorARGB ColorOfWord(uint32_t word) { return std::bit_cast<ColorARGB>(word); }

inline uint32_t BrightestChannel(ColorARGB color) { return std::max({color.red, color.green, color.blue}); }

// The brightness of a picture in greys.
inline uint32_t GreyOfColor(ColorARGB color) {
  return (1225u * color.red + 2404u * color.green + 467u * color.blue) >> 12;
}

// Shares are counted in 256ths.
inline uint8_t MixBytes(uint32_t front, uint32_t back, uint32_t frontShare) {
  return uint8_t((front * frontShare + back * (256 - frontShare)) >> 8);
}

inline ColorARGB PutOverBackground(ColorARGB pixel, ColorARGB background) {
  if (pixel.alpha == 255) return pixel;
  if (pixel.alpha == 0) return background;
  return {255, MixBytes(pixel.red, background.red, pixel.alpha),
          MixBytes(pixel.green, background.green, pixel.alpha),
          MixBytes(pixel.blue, background.blue, pixel.alpha)};
}

inline constexpr ColorARGB kOpaqueBlack{255, 0, 0, 0};
inline constexpr ColorARGB kOpaqueWhite{255, 255, 255, 255};

}  // namespace engine
