#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cstdint>
#include <utility>

// For code that is written once, for four numbers side by side and for eight, and gives the same bits either
// way. Vectors travel by reference or in a struct: as values, eight are passed differently with AVX2.
namespace engine {

template <class Number, int count>
using SideBySide [[gnu::vector_size(sizeof(Number) * count)]] = Number;

template <int count>
struct LaneTypes {
  static constexpr int32_t kCount = count;
  using Floats = SideBySide<float, count>;
  using Ints = SideBySide<int32_t, count>;
  using HalfOfDoubles = SideBySide<double, count / 2>;
  struct Doubles {
    HalfOfDoubles low, high;

    // start + number × way
    Doubles Along(double start, double way) const { return {start + low * way, start + high * way}; }
  };

  // A bit for each of the first lanes.
  static uint32_t First(int32_t wanted) { return (1u << std::min(wanted, kCount)) - 1; }

  // Each lane with numberOf(lane), from the first to the last.
  template <class Vector, class NumberOf>
  static void Fill(Vector& numbers, NumberOf numberOf) {
    [&]<int... lane>(std::integer_sequence<int, lane...>) { numbers = Vector{numberOf(lane)...}; }
    (std::make_integer_sequence<int, count>());
  }
};

struct FourLanes : LaneTypes<4> {
  static constexpr Ints kNumbers = {0, 1, 2, 3};
  static constexpr Doubles kNumbersAsDoubles = {{0, 1}, {2, 3}};

  // A bit for each lane in which a comparison holds.
  static uint32_t Bits(const Ints& truths) { return uint32_t(_mm_movemask_ps(__m128(truths))); }

  static Doubles Widen(const Floats& value) {
    return {_mm_cvtps_pd(value), _mm_cvtps_pd(_mm_movehl_ps(value, value))};
  }
  static void Round(Floats& rounded, const Doubles& value) {
    rounded = _mm_movelh_ps(_mm_cvtpd_ps(value.low), _mm_cvtpd_ps(value.high));
  }
  // From 0 to `most`; 0 for what is no number.
  static void Truncate(Ints& whole, const Floats& value, float most) {
    whole = Ints(_mm_cvttps_epi32(_mm_min_ps(_mm_max_ps(value, Floats{}), _mm_set1_ps(most))));
  }

  // Words hold two numbers of 16 bits: low × low + high × high.
  static void MultiplyPairs(Ints& sums, const Ints& a, const Ints& b) {
    sums = Ints(_mm_madd_epi16(__m128i(a), __m128i(b)));
  }
  static void TakeSizesOfPairs(Ints& sizes, const Ints& pairs) {
    sizes = Ints(_mm_max_epi16(__m128i(pairs), _mm_sub_epi16(__m128i(), __m128i(pairs))));
  }

  // Of records that are four words long, each word in a vector of its own.
  static void GatherRecords(Ints (&words)[4], const void* table, const Ints& places) {
    const auto at = [&](int lane) { return static_cast<const __m128*>(table)[uint32_t(places[lane])]; };
    __m128 a = at(0), b = at(1), c = at(2), d = at(3);
    _MM_TRANSPOSE4_PS(a, b, c, d);
    words[0] = Ints(a), words[1] = Ints(b), words[2] = Ints(c), words[3] = Ints(d);
  }
};

struct EightLanes : LaneTypes<8> {
  static constexpr Ints kNumbers = {0, 1, 2, 3, 4, 5, 6, 7};
  static constexpr Doubles kNumbersAsDoubles = {{0, 1, 2, 3}, {4, 5, 6, 7}};

  [[gnu::target("avx2")]] static uint32_t Bits(const Ints& truths) {
    return uint32_t(_mm256_movemask_ps(__m256(truths)));
  }

  [[gnu::target("avx2")]] static Doubles Widen(const Floats& value) {
    return {_mm256_cvtps_pd(_mm256_castps256_ps128(value)), _mm256_cvtps_pd(_mm256_extractf128_ps(value, 1))};
  }
  [[gnu::target("avx2")]] static void Round(Floats& rounded, const Doubles& value) {
    rounded = _mm256_set_m128(_mm256_cvtpd_ps(value.high), _mm256_cvtpd_ps(value.low));
  }
  [[gnu::target("avx2")]] static void Truncate(Ints& whole, const Floats& value, float most) {
    whole = Ints(_mm256_cvttps_epi32(_mm256_min_ps(_mm256_max_ps(value, Floats{}), _mm256_set1_ps(most))));
  }

  [[gnu::target("avx2")]] static void MultiplyPairs(Ints& sums, const Ints& a, const Ints& b) {
    sums = Ints(_mm256_madd_epi16(__m256i(a), __m256i(b)));
  }
  [[gnu::target("avx2")]] static void TakeSizesOfPairs(Ints& sizes, const Ints& pairs) {
    sizes = Ints(_mm256_abs_epi16(__m256i(pairs)));
  }

  [[gnu::target("avx2")]] static void GatherRecords(Ints (&words)[4], const void* table, const Ints& places) {
    const auto at = [&](int lane) { return static_cast<const __m128i*>(table)[uint32_t(places[lane])]; };
    const __m256i a = _mm256_set_m128i(at(4), at(0)), b = _mm256_set_m128i(at(5), at(1));
    const __m256i c = _mm256_set_m128i(at(6), at(2)), d = _mm256_set_m128i(at(7), at(3));
    const __m256i abFront = _mm256_unpacklo_epi32(a, b), abBack = _mm256_unpackhi_epi32(a, b);
    const __m256i cdFront = _mm256_unpacklo_epi32(c, d), cdBack = _mm256_unpackhi_epi32(c, d);
    words[0] = Ints(_mm256_unpacklo_epi64(abFront, cdFront));
    words[1] = Ints(_mm256_unpackhi_epi64(abFront, cdFront));
    words[2] = Ints(_mm256_unpacklo_epi64(abBack, cdBack));
    words[3] = Ints(_mm256_unpackhi_epi64(abBack, cdBack));
  }
};

// Whether this processor may run what is compiled for AVX2. Tests take it away, to see what other processors
// do.
inline bool hasEightLanes = __builtin_cpu_supports("avx2");

template <class Work>
[[gnu::target("avx2"), gnu::flatten]] auto WithEightLanes(const Work& work) {
  return work(EightLanes());
}
template <class Work>
[[gnu::noinline, gnu::flatten]] auto WithFourLanes(const Work& work) {
  return work(FourLanes());
}

// Calls work(lanes) with as many as this processor has.
template <class Work>
auto WithLanes(const Work& work) {
  return hasEightLanes ? WithEightLanes(work) : WithFourLanes(work);
}

}  // namespace engine
