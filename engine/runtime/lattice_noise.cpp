#include "engine/runtime/lattice_noise.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/four_floats.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/shared_tables.h"

namespace engine {

// ---- One octave ----

// How many steps along z change the hash as much as one step along another axis does.
consteval uint32_t StepsAlongZ(uint32_t hash) {
  uint32_t steps = 0;
  while ((steps * kLatticeHashZ - hash) & kLatticeHashMask) ++steps;
  return steps;
}
constexpr uint32_t kStepX = StepsAlongZ(kLatticeHashX), kStepY = StepsAlongZ(kLatticeHashY);

struct LatticePlace {
  uint32_t corner;   // of its cell, in the table along z
  Floats fractions;  // x, y and z
};

static LatticePlace PlaceOf(double x, double y, double z) {
  const int32_t i = LenientFloorToInt(x), j = LenientFloorToInt(y), k = LenientFloorToInt(z);
  const Floats fractions = {float(x - i), float(y - j), float(z - k)};
  return {uint32_t(i) * kStepX + uint32_t(j) * kStepY + uint32_t(k),
          Smaller(Larger(fractions, Floats{}), FourOf(1))};
}

// The weights of each corner hold its shares along x, y and z. All planes along z are summed side by side.
template <uint32_t corners>
static float WeighCorners(uint32_t origin, const Floats (&weights)[corners]) {
  Floats planes = {};
#pragma GCC unroll 3
  for (uint32_t j = 0; j < corners; ++j) {
    Floats rows = {};
#pragma GCC unroll 3
    for (uint32_t i = 0; i < corners; ++i) {
      const uint32_t corner = (origin + j * kStepY + i * kStepX) & kLatticeHashMask;
      rows += _mm_loadu_ps(tables.latticeAlongZ + corner) * weights[i][0];
    }
    planes += rows * weights[j][1];
  }
  float sum = 0;
#pragma GCC unroll 3
  for (uint32_t k = 0; k < corners; ++k) sum += planes[k] * weights[k][2];
  return sum;
}

// A quadratic spline.
[[gnu::flatten]] float LatticeNoise(double x, double y, double z) {
  const auto [corner, f] = PlaceOf(x, y, z);
  return WeighCorners(corner, {0.5f * (1 - f) * (1 - f), 0.5f + f - f * f, 0.5f * f * f});
}

[[gnu::flatten]] float LatticeNoiseLinear(double x, double y, double z) {
  const auto [corner, f] = PlaceOf(x, y, z);
  return WeighCorners(corner, {1 - f, f});
}

// ---- Sums of octaves ----

// `mean` is what an octave leaves out of its noise.
static float SumOctaves(double x, double y, double z, float gain, float amplitude, float mean,
                        int32_t smoothOctaves, int32_t octaves) {
  // The cells of finer ones are more than the lattice can number.
  constexpr int32_t kFinestOctave = 32;
  const int32_t count = std::min(std::max(smoothOctaves, octaves), kFinestOctave);
  float sum = 0;
  for (int32_t octave = 0; octave < count; ++octave) {
    const float noise = octave < smoothOctaves ? LatticeNoise(x, y, z) : LatticeNoiseLinear(x, y, z);
    sum += amplitude * (noise - mean);
    amplitude *= gain;
    x *= 2, y *= 2, z *= 2;
  }
  return sum;
}

float Turbulence(double x, double y, double z, float gain, float amplitude, int32_t smoothOctaves,
                 int32_t octaves) {
  if (octaves > 0) smoothOctaves = std::min(smoothOctaves, octaves);
  return 0.5f + SumOctaves(x, y, z, gain, amplitude, 0.5f, smoothOctaves, octaves);
}

float TurbulenceSine(double x, double y, double z, float gain, float base, float amplitude, float frequency,
                     int32_t smoothOctaves, int32_t octaves) {
  const float range = 6 * amplitude;
  const float sum = base - range + SumOctaves(x, y, z, gain, range, 0, smoothOctaves, octaves);
  return std::fabs(std::sin(sum * frequency));
}

}  // namespace engine
