#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cmath>

#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/lanes.h"

// Many rays side by side, taken for one that is as wide as they are apart.
namespace engine {

// How far the rays may be from the one in the middle, where they start and where they end.
struct BeamWidth {
  Point start, end;

  Point At(double share) const {
    const auto between = [share](double from, double to) { return from + (to - from) * share; };
    return {between(start.x, end.x), between(start.y, end.y), between(start.z, end.z)};
  }
};

// A beam as the planes around boxes see it. On each axis its two borders are lines. The upper one has to be
// above the lower side of a box, and the lower one below the upper side.
struct BeamPlanes {
  struct Side {
    float start, slope;
    bool isEntry;  // the border comes closer; else it leaves
  };
  Side sides[6];  // like a node's bounds
  float limit;    // what lies beyond is not met

  // The slopes are those of the borders.
  void SetAxis(uint32_t axis, double start, double halfWidth, double upperSlope, double lowerSlope) {
    static constexpr double kSteepest = 1e30;
    const double reach = halfWidth + std::fabs(start) * kBspRounding;
    const auto inverse = [](double slope) { return float(std::clamp(1 / slope, -kSteepest, kSteepest)); };
    sides[axis] = {float(start + reach), inverse(upperSlope), !std::signbit(upperSlope)};
    sides[axis + 3] = {float(start - reach), inverse(lowerSlope), std::signbit(lowerSlope)};
  }

  // Where the last ray has left the leaf.
  float ExitOf(const LeafSpace& leaf) const {
    float exit = limit;
#pragma GCC unroll 6
    for (int row = 0; row < 6; ++row) {
      const auto& [start, slope, isEntry] = sides[row];
      const float half = leaf.half[row % 3], border = leaf.middle[row % 3] + (row < 3 ? -half : half);
      if (!isEntry) exit = std::min(exit, (border - start) * slope);
    }
    return exit;
  }
};

struct BeamFourAndFour {
  using Planes = BeamPlanes;
  using Lanes = FourLanes;

  static uint32_t MeetParts(const BeamPlanes& beam, const BspNode& node, float* entry) {
    return MeetFourParts(beam, node, 0, entry) | MeetFourParts(beam, node, 4, entry) << 4;
  }

 private:
  static uint32_t MeetFourParts(const BeamPlanes& beam, const BspNode& node, uint32_t first, float* entry) {
    Floats in{}, out = _mm_set1_ps(beam.limit);
#pragma GCC unroll 6
    for (int row = 0; row < 6; ++row) {
      const auto& [start, slope, isEntry] = beam.sides[row];
      const Floats way = (_mm_load_ps(node.bounds[row] + first) - _mm_set1_ps(start)) * _mm_set1_ps(slope);
      if (isEntry) {
        in = _mm_max_ps(way, in);
      } else {
        out = _mm_min_ps(way, out);
      }
    }
    _mm_store_ps(entry + first, in);
    return uint32_t(_mm_movemask_ps(_mm_cmple_ps(in, out)));
  }
};

struct BeamEightAtOnce {
  using Planes = BeamPlanes;
  using Lanes = EightLanes;

  [[gnu::target("avx2")]] static inline uint32_t MeetParts(const BeamPlanes& beam, const BspNode& node,
                                                           float* entry) {
    __m256 in = _mm256_setzero_ps(), out = _mm256_set1_ps(beam.limit);
#pragma GCC unroll 6
    for (int row = 0; row < 6; ++row) {
      const auto& [start, slope, isEntry] = beam.sides[row];
      const __m256 way = _mm256_mul_ps(_mm256_sub_ps(_mm256_load_ps(node.bounds[row]), _mm256_set1_ps(start)),
                                       _mm256_set1_ps(slope));
      if (isEntry) {
        in = _mm256_max_ps(way, in);
      } else {
        out = _mm256_min_ps(way, out);
      }
    }
    _mm256_store_ps(entry, in);
    return uint32_t(_mm256_movemask_ps(_mm256_cmp_ps(in, out, _CMP_LE_OQ)));
  }
};

}  // namespace engine
