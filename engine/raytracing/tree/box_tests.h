#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cmath>

#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/lanes.h"

// Which of eight boxes does a ray meet? There is one answer in two kinds: for every processor, and for those
// with wider registers. They compute the same, to the bit.
namespace engine {

// A ray as the planes around boxes see it.
struct RayPlanes {
  // The ray starts a little later for the planes where it enters, and a little earlier for those where it
  // leaves. With the margin around all boxes that covers every rounding.
  float nearStart[3], farStart[3], slopes[3];
  uint32_t nearRow[3], farRow[3];  // of a node's bounds
  float limit;                     // what lies beyond is not met

  void SetAxis(uint32_t axis, double start, double slope) {
    constexpr double kSteepest = 1e30;
    slope = std::max(-kSteepest, std::min(kSteepest, slope));
    const double margin = std::copysign(start * kBspRounding, slope);
    nearStart[axis] = float(start + margin);
    farStart[axis] = float(start - margin);
    slopes[axis] = float(slope);
    nearRow[axis] = axis + std::signbit(slope) * 3;
    farRow[axis] = 2 * axis + 3 - nearRow[axis];
  }

  float ExitOf(const LeafSpace& leaf) const {
    const auto wayTo = [&](int axis) {
      const float border = leaf.middle[axis] + std::copysign(leaf.half[axis], slopes[axis]);
      return (border - farStart[axis]) * slopes[axis];
    };
    return std::min({limit, wayTo(0), wayTo(1), wayTo(2)});
  }
};

struct FourAndFour {
  using Planes = RayPlanes;
  using Lanes = FourLanes;

  // A bit for each part, and where the ray enters it.
  static uint32_t MeetParts(const RayPlanes& ray, const BspNode& node, float* entry) {
    return MeetFourParts(ray, node, 0, entry) | MeetFourParts(ray, node, 4, entry) << 4;
  }

 private:
  static uint32_t MeetFourParts(const RayPlanes& ray, const BspNode& node, uint32_t first, float* entry) {
    Floats in{}, out = _mm_set1_ps(ray.limit);
#pragma GCC unroll 3
    for (int axis = 0; axis < 3; ++axis) {
      const auto wayTo = [&](uint32_t row, float start) -> Floats {
        return (_mm_load_ps(node.bounds[row] + first) - _mm_set1_ps(start)) * _mm_set1_ps(ray.slopes[axis]);
      };
      in = _mm_max_ps(wayTo(ray.nearRow[axis], ray.nearStart[axis]), in);
      out = _mm_min_ps(wayTo(ray.farRow[axis], ray.farStart[axis]), out);
    }
    _mm_store_ps(entry + first, in);
    return uint32_t(_mm_movemask_ps(_mm_cmple_ps(in, out)));
  }
};

struct EightAtOnce {
  using Planes = RayPlanes;
  using Lanes = EightLanes;

  [[gnu::target("avx2")]] static inline uint32_t MeetParts(const RayPlanes& ray, const BspNode& node,
                                                           float* entry) {
    __m256 in = _mm256_setzero_ps(), out = _mm256_set1_ps(ray.limit);
#pragma GCC unroll 3
    for (int axis = 0; axis < 3; ++axis) {
      const __m256 slope = _mm256_set1_ps(ray.slopes[axis]);
      const __m256 fromNear =
          _mm256_sub_ps(_mm256_load_ps(node.bounds[ray.nearRow[axis]]), _mm256_set1_ps(ray.nearStart[axis]));
      const __m256 fromFar =
          _mm256_sub_ps(_mm256_load_ps(node.bounds[ray.farRow[axis]]), _mm256_set1_ps(ray.farStart[axis]));
      in = _mm256_max_ps(_mm256_mul_ps(fromNear, slope), in);
      out = _mm256_min_ps(_mm256_mul_ps(fromFar, slope), out);
    }
    _mm256_store_ps(entry, in);
    return uint32_t(_mm256_movemask_ps(_mm256_cmp_ps(in, out, _CMP_LE_OQ)));
  }
};

}  // namespace engine
