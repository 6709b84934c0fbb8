#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "plugins/sdk/vectors.h"

// Colours of the host are four bytes in memory: alpha, red, green, blue. Here they are numbers up to 1.
namespace plugins {

inline Vector3 ColorOfWord(uint32_t word) {
  constexpr float kShare = 1 / 255.0f;
  const auto bytes = std::bit_cast<std::array<uint8_t, 4>>(word);
  return {float(bytes[1]) * kShare, float(bytes[2]) * kShare, float(bytes[3]) * kShare};
}

inline uint32_t WordOfColor(const Vector3& color) {
  const auto byte = [](float part) { return uint8_t(part * 255); };
  return std::bit_cast<uint32_t>(std::array<uint8_t, 4>{255, byte(color.x), byte(color.y), byte(color.z)});
}

}  // namespace plugins
