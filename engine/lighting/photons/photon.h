#pragma once

#include <array>
#include <cstdint>

#include "engine/runtime/four_floats.h"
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

// The channels stand in the lanes as in the word, red in the last one. The first one has no meaning.
inline Floats PowerLanes(uint32_t packed) {
  const __m128i zero = _mm_setzero_si128(), bytes = _mm_cvtsi32_si128(int(packed));
  const __m128i numbers = _mm_unpacklo_epi16(_mm_unpacklo_epi8(bytes, zero), zero);
  return _mm_cvtepi32_ps(numbers) * powerUnits.of[packed & 255];
}
inline Color3 ColorOfLanes(const Floats& lanes) { return {lanes[3], lanes[2], lanes[1]}; }
inline Color3 UnpackPower(uint32_t packed) { return ColorOfLanes(PowerLanes(packed)); }

}  // namespace engine
