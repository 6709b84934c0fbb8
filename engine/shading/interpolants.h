#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// In doubles where the value is a position.
template <class Real = float>
Real Interpolate(const FacetInterpolant& value, const SurfacePosition& at, bool affine) {
  if (!value.varies) return value.a;
  const Real u = at.u, v = at.v;
  if (affine) return value.a + value.b * u + value.c * v;
  return value.a + value.b * u + (value.c * u + value.d) * v;
}

// Takes the facet's interpolants one after the other, in the order in which they were prepared.
class InterpolantReader {
 public:
  explicit InterpolantReader(const BandRec& band)
      : next(sampleTables.interpolants), affine((band.facetSample.flags & FacetSampleRec::kAffine) != 0) {}

  void Skip(uint32_t count) { next += count; }
  void SkipVectors(uint32_t count) { Skip(count * kVectorInterpolants); }
  float Next(const SurfacePosition& at) { return Interpolate(*next++, at, affine); }
  Vec3 NextVector(const SurfacePosition& at) {
    const Vec3 vector = Peek(at);
    SkipVectors(1);
    return vector;
  }
  Matrix3f NextMatrix(const SurfacePosition& at) {
    Matrix3f matrix;
    for (float(&row)[3] : matrix.m) {
      for (float& value : row) value = Next(at);
    }
    return matrix;
  }
  Vec3 Peek(const SurfacePosition& at) const {
    return {Interpolate(next[0], at, affine), Interpolate(next[1], at, affine),
            Interpolate(next[2], at, affine)};
  }

 private:
  const FacetInterpolant* next;
  bool affine;
};

}  // namespace engine
