#pragma once

#include <bit>
#include <cstdint>

#include "engine/runtime/math_types.h"

// Rows of samples and of pixels hold colours as 32-bit words whose bytes lie in memory as alpha, red, green,
// blue. The word 0 is empty.
namespace engine {

inline uint32_t WordOfColor(ColorARGB color) { return std::bit_cast<uint32_t>(color); }
inline ColorARGB ColorOfWord(uint32_t word) { return std::bit_cast<ColorARGB>(word); }

// The brightness of a picture in greys.
inline uint32_t GreyOfColor(ColorARGB color) {
  return (1225u * color.red + 2404u * color.green + 467u * color.blue) >> 12;
}

inline constexpr ColorARGB kOpaqueBlack{255, 0, 0, 0};
inline constexpr ColorARGB kOpaqueWhite{255, 255, 255, 255};

}  // namespace engine
