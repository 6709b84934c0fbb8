#include "engine/runtime/lattice_noise.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/color_math.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/shared_tables.h"

namespace engine {

// ---- One octave ----

// Each point of the lattice hashes to an entry of the table.
constexpr uint32_t kHashX = 74809041, kHashY = 113448903, kHashZ = 184734183;
constexpr uint32_t kHashMask = 4095;

struct LatticePlace {
  uint32_t cell;
  float fraction;
};

static LatticePlace PlaceOf(double coordinate) {
  const int32_t cell = LenientFloorToInt(coordinate);
  return {uint32_t(cell), LimitFraction(float(coordinate - cell))};
}

// The cells' corners along one axis, and their shares at a place between them.
template <int corners>
struct LatticeAxis {
  uint32_t hash;
  float weights[corners];
};

// A quadratic spline.
static LatticeAxis<3> SmoothAxis(double coordinate, uint32_t hash) {
  const auto [cell, f] = PlaceOf(coordinate);
  return {cell * hash, {0.5f * (1 - f) * (1 - f), 0.5f + f - f * f, 0.5f * f * f}};
}

static LatticeAxis<2> LinearAxis(double coordinate, uint32_t hash) {
  const auto [cell, f] = PlaceOf(coordinate);
  return {cell * hash, {1 - f, f}};
}

template <int corners>
static float WeighCorners(const LatticeAxis<corners>& x, const LatticeAxis<corners>& y,
                          const LatticeAxis<corners>& z) {
  const float* values = tables.latticeNoise;
  const uint32_t origin = x.hash + y.hash + z.hash;
  float sum = 0;
  for (uint32_t k = 0; k < corners; ++k) {
    float plane = 0;
    for (uint32_t j = 0; j < corners; ++j) {
      const uint32_t hash = origin + k * kHashZ + j * kHashY;
      float row = 0;
      for (uint32_t i = 0; i < corners; ++i) row += values[(hash + i * kHashX) & kHashMask] * x.weights[i];
      plane += row * y.weights[j];
    }
    sum += plane * z.weights[k];
  }
  return sum;
}

float LatticeNoise(double x, double y, double z) {
  return WeighCorners(SmoothAxis(x, kHashX), SmoothAxis(y, kHashY), SmoothAxis(z, kHashZ));
}

float LatticeNoiseLinear(double x, double y, double z) {
  return WeighCorners(LinearAxis(x, kHashX), LinearAxis(y, kHashY), LinearAxis(z, kHashZ));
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
