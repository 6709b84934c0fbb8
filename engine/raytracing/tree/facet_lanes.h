#pragma once

#include <immintrin.h>

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/lanes.h"

// The corners of several facets side by side in single precision, as seen from a point: four on every
// processor, eight on those with wider registers. Both compute the same, to the bit.
namespace engine {

template <class Lanes>
struct Vectors {
  Lanes x, y, z;
};

struct FourFacets {
  static constexpr uint32_t kCount = 4;
  using Lanes = Floats;

  static void TakeCorners(const FacetShape* const* shapes, int corner, const Point& start,
                          Vectors<Lanes>& seen) {
    const Point &p0 = shapes[0]->corners[corner], &p1 = shapes[1]->corners[corner],
                &p2 = shapes[2]->corners[corner], &p3 = shapes[3]->corners[corner];
    const auto fromStart = [&](double Point::*axis) -> Floats {
      const __m128d origin = _mm_set1_pd(start.*axis);
      return _mm_movelh_ps(_mm_cvtpd_ps(_mm_set_pd(p1.*axis, p0.*axis) - origin),
                           _mm_cvtpd_ps(_mm_set_pd(p3.*axis, p2.*axis) - origin));
    };
    seen = {fromStart(&Point::x), fromStart(&Point::y), fromStart(&Point::z)};
  }

  static uint32_t SignsOf(const Lanes& lanes) { return uint32_t(_mm_movemask_ps(lanes)); }
};

struct EightFacets {
  static constexpr uint32_t kCount = 8;
  using Lanes = EightLanes::Floats;

  [[gnu::target("avx2")]] static inline void TakeCorners(const FacetShape* const* shapes, int corner,
                                                         const Point& start, Vectors<Lanes>& seen) {
    // The fourth number is whatever follows the corner. Less 1 it is not so tiny that it slows the processor.
    const __m256d origin = _mm256_setr_pd(start.x, start.y, start.z, 1);
    __m256 pairs[4];  // the corner of one of the first four facets, and that of one of the last four
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
      pairs[i] =
          _mm256_setr_m128(_mm256_cvtpd_ps(_mm256_loadu_pd(&shapes[i]->corners[corner].x) - origin),
                           _mm256_cvtpd_ps(_mm256_loadu_pd(&shapes[i + 4]->corners[corner].x) - origin));
    }
    const __m256 xy01 = _mm256_unpacklo_ps(pairs[0], pairs[1]), xy23 = _mm256_unpacklo_ps(pairs[2], pairs[3]),
                 z01 = _mm256_unpackhi_ps(pairs[0], pairs[1]), z23 = _mm256_unpackhi_ps(pairs[2], pairs[3]);
    constexpr int kLowHalves = _MM_SHUFFLE(1, 0, 1, 0), kHighHalves = _MM_SHUFFLE(3, 2, 3, 2);
    seen = {_mm256_shuffle_ps(xy01, xy23, kLowHalves), _mm256_shuffle_ps(xy01, xy23, kHighHalves),
            _mm256_shuffle_ps(z01, z23, kLowHalves)};
  }

  [[gnu::target("avx2")]] static inline uint32_t SignsOf(const Lanes& lanes) {
    return uint32_t(_mm256_movemask_ps(lanes));
  }
};

}  // namespace engine
