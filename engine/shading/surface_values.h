#pragma once

#include <limits>

#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/shading_sample.h"

// What facets and vertices say of a surface, for what the eye sees and for what rays hit.
namespace engine {

inline AlphaColor DecodedColor(ColorARGB color) {
  const float* decode = gammaTables.mapDecode;
  return {decode[color.alpha], {decode[color.red], decode[color.green], decode[color.blue]}};
}

// A vertex normal on the side of the reference, which stands in for one that is missing.
inline Vec3 TurnedNormal(const Vec3& normal, const Vec3& reference) {
  if (normal.x == 0 && normal.y == 0 && normal.z == 0) return reference;
  if (Vec3Dot(normal, reference) < 0) return {-normal.x, -normal.y, -normal.z};
  return normal;
}

// From a mean of vertex normals. Between vertices whose normals are opposed there is none.
inline void SetSmoothNormal(ShadingSampleRec& sample, Vec3 normal) {
  if (!Vec3Normalize(normal, std::numeric_limits<float>::min())) normal = sample.facetNormal;
  sample.normal = sample.baseNormal = normal;
}

}  // namespace engine
