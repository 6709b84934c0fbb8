#pragma once

#include <array>
#include <cstdint>

namespace engine {

// A colour byte times the entry of its exponent byte is the channel's value: byte / 255 × 2^(exponent - 128),
// and black for the exponent 0.
inline constexpr std::array<float, 256> RgbeTable = [] {
  std::array<float, 256> table = {};
  double scale = 0x1p-127 / 255;
  for (int exponent = 1; exponent < 256; ++exponent, scale *= 2) table[exponent] = float(scale);
  return table;
}();

}  // namespace engine
