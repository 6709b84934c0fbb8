#pragma once

#include <algorithm>
#include <cstring>

#include "engine/raytracing/tree/bsp_leaf.h"
#include "engine/runtime/lanes.h"

// Vectors go by value only between the functions here, which are all compiled alike. The warning comes at the
// end of the source that uses them, so it stays off.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace engine {

// Tells from several facets at a time which ones a ray may hit within a leaf, by their sketches. A beam is
// all rays within `spread` of this one.
template <class Lanes, bool isBeam>
class LeafFilter {
 public:
  static constexpr uint32_t kCount = Lanes::kCount;

  LeafFilter(BspLeaf& leaf, const Point& start, const Point& direction, float length,
             const Point& spread = {})
      : leaf(leaf), facetCount(leaf.facetCount) {
    if (!leaf.hasSketches) return;
    const LeafSpace& space = leaf.space;
    const auto shorten = [&](double x, double y, double z) {
      return _mm_setr_ps(float(x), float(y), float(z), 0) * _mm_set1_ps(space.scale);
    };
    const __m128 from =
        shorten(start.x - space.middle[0], start.y - space.middle[1], start.z - space.middle[2]);
    const __m128 width = shorten(spread.x, spread.y, spread.z);

    // Usually the ray starts at the border of the leaf.
    float unit = kUnit, farthest = kFarthest;
    if (IsFar(from) || (isBeam && IsFar(width))) {
      farthest = std::max(Longest(from), Longest(width));
      unit *= kFarthest / farthest;
      if (!(unit > 0)) return;  // no numbers
    }
    sketches = leaf.Sketches();
    Pack(place, from, unit, unit);
    Pack(way, _mm_setr_ps(float(direction.x), float(direction.y), float(direction.z), 0), kUnit, 0);
    if constexpr (isBeam) Pack(beam, width, unit, 0);
    one = float(_mm_cvtss_si32(_mm_set_ss(unit)));
    this->length = length * space.scale * one / kUnit;
  }

  // A bit for each of those from `first` on.
  uint32_t CloseFacets(uint32_t first) const {
    const uint32_t all = Lanes::First(int32_t(facetCount - first));
    if (!sketches) return all;
    uint32_t close = MeetTriangles(sketches + first);
    if (leaf.hasQuadrangles) close |= MeetTriangles(sketches + first + FacetSketch::kRows * facetCount);
    return close & all;
  }

 private:
  using Floats = Lanes::Floats;
  using Ints = Lanes::Ints;

  // Two words like those of a function: their products with these are its value.
  struct Words {
    Ints xy, zw;
  };

  static constexpr float kUnit = 16384, kFarthest = 1.25f;
  // Above the sum of what the words of a function and of a ray may be off by, times the others.
  static constexpr float kRounding = 1e5f;

  static __m128 Sizes(__m128 v) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), v); }
  static bool IsFar(__m128 v) {
    return _mm_movemask_ps(_mm_cmpnle_ps(Sizes(v), _mm_set1_ps(kFarthest))) != 0;
  }
  static float Longest(__m128 v) {
    const __m128 sizes = Sizes(v);
    return std::max({sizes[0], sizes[1], sizes[2]});
  }

  static void Pack(Words& words, __m128 v, float unit, float last) {
    const __m128i whole = _mm_cvtps_epi32(v * _mm_set1_ps(unit) + _mm_setr_ps(0, 0, 0, last));
    const __m128i pairs = _mm_packs_epi32(whole, whole);
    words = {_mm_cvtsi128_si32(pairs) + Ints(), _mm_cvtsi128_si32(_mm_srli_si128(pairs, 4)) + Ints()};
  }

  Words FunctionAt(const int32_t* sketch, uint32_t row) const {
    Words words;
    std::memcpy(&words.xy, sketch + row * facetCount, sizeof(Ints));
    std::memcpy(&words.zw, sketch + (row + 1) * facetCount, sizeof(Ints));
    return words;
  }

  static Floats ValueOf(const Words& function, const Words& at) {
    Ints first, second;
    Lanes::MultiplyPairs(first, function.xy, at.xy);
    Lanes::MultiplyPairs(second, function.zw, at.zw);
    return __builtin_convertvector(first + second, Floats);
  }

  // What the function changes by within the beam.
  Floats ChangeOf(const Words& function) const {
    Words sizes;
    Lanes::TakeSizesOfPairs(sizes.xy, function.xy);
    Lanes::TakeSizesOfPairs(sizes.zw, function.zw);
    return ValueOf(sizes, beam) + kRounding;
  }

  static Floats Size(const Floats& value) { return Floats(Ints(value) & INT32_MAX); }

  // All is multiplied by the slope, that at which the ray falls towards the facet, which spares divisions.
  uint32_t MeetTriangles(const int32_t* sketch) const {
    const Words height = FunctionAt(sketch, FacetSketch::kHeight);
    const Floats start = ValueOf(height, place), slope = ValueOf(height, way), steepness = Size(slope);
    const Ints sign = Ints(slope) & INT32_MIN;
    Floats margin = Floats() + kRounding;
    if constexpr (isBeam) margin += ChangeOf(height);

    const auto shareOf = [&](const Words& function, Floats& tolerance) {
      const Floats atStart = ValueOf(function, place), along = ValueOf(function, way);
      tolerance =
          (Size(atStart) + Size(along) + Size(start) + steepness) * kRounding + 2 * kRounding * kRounding;
      if constexpr (isBeam) tolerance += ChangeOf(function) * steepness + margin * Size(along);
      return Floats(Ints(atStart * slope - start * along) ^ sign);
    };
    Floats besideU, besideV;
    const Floats u = shareOf(FunctionAt(sketch, FacetSketch::kU), besideU),
                 v = shareOf(FunctionAt(sketch, FacetSketch::kV), besideV);
    Ints ones;
    std::memcpy(&ones, sketch + FacetSketch::kOne * facetCount, sizeof ones);
    const Floats whole = __builtin_convertvector(ones, Floats) * one * steepness;
    const Floats distance = -Floats(Ints(start) ^ sign);

    const Ints isClose = (u >= -besideU) & (v >= -besideV) & (u + v <= whole + besideU + besideV) &
                         (distance >= -margin) &
                         (distance <= steepness * length + margin + length * kRounding);
    return Lanes::Bits(isClose);
  }

  const BspLeaf& leaf;
  const size_t facetCount;
  const int32_t* sketches = nullptr;  // null when all facets count as close
  Words place, way, beam;
  float one, length;
};

}  // namespace engine
