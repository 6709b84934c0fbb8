#pragma once

#include "engine/raytracing/tree/bsp_walk.h"
#include "engine/raytracing/tree/facet_lanes.h"

// Wide lanes go by value only between the functions here, which are all compiled alike. The warning
// comes at the end of the source that uses them, so it stays off.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace engine {

template <class Lanes>
Vectors<Lanes> operator-(const Vectors<Lanes>& a, const Vectors<Lanes>& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}

template <class Lanes>
Lanes Dot(const Vectors<Lanes>& a, const Vectors<Lanes>& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

template <class Lanes>
Vectors<Lanes> Cross(const Vectors<Lanes>& a, const Vectors<Lanes>& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Tells from several facets at a time which ones a ray may hit within a leaf. It looks from where the ray
// enters the leaf: so close, single precision overlooks none. A beam is all rays within `spread` of this one.
template <class Facets, bool isBeam>
class LeafFilter {
 public:
  static constexpr uint32_t kCount = Facets::kCount;

  LeafFilter(const BspLeaf& leaf, const Point& start, const Point& direction, const Point& spread = {})
      : leaf(leaf),
        start(start),
        direction(AllOf(direction)),
        spread(AllOf(spread)),
        length(leaf.exit - leaf.entry) {}

  // A bit for each of those from `first` on.
  uint32_t CloseFacets(uint32_t first) const {
    const auto left = leaf.facets.subspan(first);
    const FacetShape* shapes[kCount];
#pragma GCC unroll 8
    for (uint32_t i = 0; i < kCount; ++i) shapes[i] = &bsp.shapes[left[std::min<size_t>(i, left.size() - 1)]];
    const Triples a = Corners(shapes, 0), b = Corners(shapes, 1), c = Corners(shapes, 2);
    uint32_t close = MeetTriangles(a, b, c);
    if (bsp.hasQuadrangles) close |= MeetTriangles(a, c, Corners(shapes, 3));
    return close & ((1u << std::min<size_t>(left.size(), kCount)) - 1);
  }

 private:
  using Lanes = Facets::Lanes;
  using Bits = decltype(Lanes() < Lanes());
  using Triples = Vectors<Lanes>;

  static Triples AllOf(const Point& v) {
    return {float(v.x) - Lanes(), float(v.y) - Lanes(), float(v.z) - Lanes()};
  }

  Triples Corners(const FacetShape* const* shapes, int corner) const {
    Triples seen;
    Facets::TakeCorners(shapes, corner, start, seen);
    return seen;
  }

  static Lanes Size(const Lanes& value) { return Lanes(Bits(value) & INT32_MAX); }
  static Lanes Larger(const Lanes& a, const Lanes& b) { return a > b ? a : b; }
  static Lanes Largest(const Triples& v) { return Larger(Larger(Size(v.x), Size(v.y)), Size(v.z)); }

  // With the sign that it has when the whole is positive.
  static Lanes ShareOf(const Lanes& whole, const Lanes& value) {
    return Lanes(Bits(value) ^ (Bits(whole) & INT32_MIN));
  }

  // Of the products with all vectors within the spread.
  Lanes Most(const Triples& v) const { return Dot({Size(v.x), Size(v.y), Size(v.z)}, spread); }

  // Cramer's rule without the division: u, v and the distance are shares of the determinant. The tolerance is
  // above the sum of all rounding errors.
  uint32_t MeetTriangles(const Triples& corner, const Triples& second, const Triples& last) const {
    const Triples a = second - corner, b = last - corner;
    const Triples normal = Cross(a, b), across = Cross(corner, direction);
    const Lanes slope = Dot(normal, direction);
    const Lanes whole = ShareOf(slope, slope), u = ShareOf(slope, Dot(across, b)),
                v = ShareOf(slope, -Dot(across, a)), distance = ShareOf(slope, Dot(normal, corner));

    const Lanes reach = Larger(Larger(Largest(corner), Largest(second)), Largest(last));
    const Lanes tolerance = reach * reach * 4e-5f;
    Lanes besideU = tolerance, besideV = tolerance, beyond = tolerance, before = tolerance * reach;
    if constexpr (isBeam) {
      const Triples shiftU = Cross(b, direction), shiftV = Cross(a, direction);
      besideU += Most(shiftU);
      besideV += Most(shiftV);
      beyond += Most(shiftU - shiftV);
      before += Most(normal);
    }
    const Bits isClose = (u >= -besideU) & (v >= -besideV) & (u + v <= whole + beyond) &
                         (distance >= -before) & (distance <= whole * length + before + tolerance * length);
    return Facets::SignsOf(Lanes(isClose));
  }

  const BspLeaf& leaf;
  const Point start;
  const Triples direction, spread;
  const float length;
};

}  // namespace engine
