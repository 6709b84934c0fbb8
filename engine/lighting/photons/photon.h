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

// Of both angles, by their bytes.
struct AngleTables {
  struct Angle {
    float cosine, sine;
  };
  std::array<Angle, 256> polar, azimuth;
  AngleTables();
};
extern const AngleTables angleTables;

struct FourDirections {
  Floats x, y, z;
};

// Of four words, the next one always so many bytes behind the last.
inline FourDirections UnpackDirections(const uint32_t* words, size_t distance) {
  using Table = std::array<AngleTables::Angle, 256>;
  const auto* const packed = reinterpret_cast<const uint8_t*>(words);
  const auto two = [=](const Table& table, size_t byte) {
    const auto angle = [&](size_t at) { return reinterpret_cast<const __m64*>(&table[packed[at]]); };
    return _mm_loadh_pi(_mm_loadl_pi(_mm_setzero_ps(), angle(byte)), angle(byte + distance));
  };
  const __m128 polar[] = {two(angleTables.polar, 3), two(angleTables.polar, 3 + 2 * distance)};
  const __m128 azimuth[] = {two(angleTables.azimuth, 2), two(angleTables.azimuth, 2 + 2 * distance)};
  constexpr int kCosines = _MM_SHUFFLE(2, 0, 2, 0), kSines = _MM_SHUFFLE(3, 1, 3, 1);
  const Floats width = _mm_shuffle_ps(polar[0], polar[1], kSines);
  return {_mm_shuffle_ps(azimuth[0], azimuth[1], kCosines) * width,
          _mm_shuffle_ps(azimuth[0], azimuth[1], kSines) * width,
          _mm_shuffle_ps(polar[0], polar[1], kCosines)};
}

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
