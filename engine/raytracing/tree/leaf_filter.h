#pragma once

#include "engine/raytracing/tree/bsp_walk.h"

namespace engine {

// Four vectors.
struct Vectors {
  Floats x, y, z;
};

inline Vectors operator-(const Vectors& a, const Vectors& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }

inline Floats Dot(const Vectors& a, const Vectors& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

inline Vectors Cross(const Vectors& a, const Vectors& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Tells from four facets at a time which ones a ray may hit within a leaf. It looks from where the ray enters
// the leaf: so close, single precision overlooks none. A beam is all rays within `spread` of this one.
template <bool isBeam>
class LeafFilter {
 public:
  LeafFilter(const BspLeaf& leaf, const Point& start, const Vectors& direction,
             const Vectors& spread = Vectors())
      : leaf(leaf),
        direction(direction),
        start(start),
        length(FourOf(leaf.exit - leaf.entry)),
        spread(spread) {}

  // A bit for each of the four from `first` on.
  uint32_t CloseFacets(uint32_t first) const {
    const FacetShape* shapes[4];
    for (uint32_t i = 0; i < 4; ++i) shapes[i] = &bsp.shapes[leaf.facets[first + i]];
    const Vectors a = Corners(shapes, 0), b = Corners(shapes, 1), c = Corners(shapes, 2);
    uint32_t close = MeetTriangles(a, b, c);
    if (bsp.hasQuadrangles) close |= MeetTriangles(a, c, Corners(shapes, 3));
    return close & ((1u << std::min(leaf.count - first, 4u)) - 1);
  }

 private:
  static constexpr Floats kSign = {-0.0f, -0.0f, -0.0f, -0.0f};

  Vectors Corners(const FacetShape* const (&shapes)[4], int corner) const {
    const Point &p0 = shapes[0]->corners[corner], &p1 = shapes[1]->corners[corner],
                &p2 = shapes[2]->corners[corner], &p3 = shapes[3]->corners[corner];
    const auto fromStart = [&](double Point::*axis) -> Floats {
      const __m128d origin = _mm_set1_pd(start.*axis);
      return _mm_movelh_ps(_mm_cvtpd_ps(_mm_set_pd(p1.*axis, p0.*axis) - origin),
                           _mm_cvtpd_ps(_mm_set_pd(p3.*axis, p2.*axis) - origin));
    };
    return {fromStart(&Point::x), fromStart(&Point::y), fromStart(&Point::z)};
  }

  static Floats Largest(const Vectors& v) {
    return Larger(Larger(_mm_andnot_ps(kSign, v.x), _mm_andnot_ps(kSign, v.y)), _mm_andnot_ps(kSign, v.z));
  }

  // Of the products with all vectors within the spread.
  Floats Most(const Vectors& v) const {
    return Dot({_mm_andnot_ps(kSign, v.x), _mm_andnot_ps(kSign, v.y), _mm_andnot_ps(kSign, v.z)}, spread);
  }

  // Cramer's rule without the division: u, v and the distance are shares of the determinant. The tolerance is
  // above the sum of all rounding errors.
  uint32_t MeetTriangles(const Vectors& corner, const Vectors& second, const Vectors& last) const {
    const Vectors a = second - corner, b = last - corner;
    const Vectors normal = Cross(a, b), across = Cross(corner, direction);
    const Floats slope = Dot(normal, direction), sign = _mm_and_ps(slope, kSign);
    const auto share = [sign](Floats value) -> Floats { return _mm_xor_ps(value, sign); };
    const Floats whole = share(slope), u = share(Dot(across, b)), v = share(-Dot(across, a)),
                 distance = share(Dot(normal, corner));

    const Floats reach = Larger(Larger(Largest(corner), Largest(second)), Largest(last));
    const Floats tolerance = reach * reach * 4e-5f;
    Floats besideU = tolerance, besideV = tolerance, beyond = tolerance, before = tolerance * reach;
    if constexpr (isBeam) {
      const Vectors shiftU = Cross(b, direction), shiftV = Cross(a, direction);
      besideU += Most(shiftU);
      besideV += Most(shiftV);
      beyond += Most(shiftU - shiftV);
      before += Most(normal);
    }
    const auto isClose = (u >= -besideU) & (v >= -besideV) & (u + v <= whole + beyond) &
                         (distance >= -before) & (distance <= whole * length + before + tolerance * length);
    return uint32_t(_mm_movemask_ps(Floats(isClose)));
  }

  const BspLeaf& leaf;
  const Vectors& direction;
  const Point start;
  const Floats length;
  const Vectors spread;
};

}  // namespace engine
