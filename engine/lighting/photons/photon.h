#pragma once

#include <array>
#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// A photon that has landed, in the order of its fields in a file. Directions are two bytes: the upper one
// of the upper half is the angle from the z axis, the other one the angle around it.
struct Photon {
  static constexpr uint32_t kLight = (1u << 13) - 1;  // bits of `path`: place in the frame's photon lights
  static constexpr uint32_t kIsDirect = 1u << 13;     // it has come from the light straight away
  static constexpr uint32_t kAxis = 3u << 14;         // set by the search tree
  static constexpr uint32_t kDirection = 0xFFFF0000u;

  Vec3 place;
  uint32_t path = 0;    // the direction of travel, and how it came
  uint32_t normal = 0;  // of the surface; nothing reads the lower half
  uint32_t power = 0;   // mantissas of red, green and blue, then an exponent
};
static_assert(sizeof(Photon) == 24);

uint32_t PackDirection(const Vec3& direction);  // in the upper half
Vec3 UnpackDirection(uint32_t packed);
uint32_t PackPower(const Color3& power);

// Mantissas' units by the exponent. 0 stands for darkness.
struct PowerUnits {
  std::array<float, 256> of{};
  PowerUnits();
};
extern const PowerUnits powerUnits;

inline Color3 UnpackPower(uint32_t packed) {
  const float unit = powerUnits.of[packed & 255];
  return {float(packed >> 24) * unit, float(packed >> 16 & 255) * unit, float(packed >> 8 & 255) * unit};
}

}  // namespace engine
