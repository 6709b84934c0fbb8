#pragma once

#include <limits>

#include "engine/maps/bumps/bump_frames.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/shading_sample.h"

// What facets and vertices say of a surface, for what the eye sees and for what rays hit.
namespace engine {

inline AlphaColor DecodedColor(ColorARGB color) {
  const float* decode = gammaTables.mapDecode;
  return {decode[color.alpha], {decode[color.red], decode[color.green], decode[color.blue]}};
}

inline Vec3 PlaneNormal(const FacetRec& facet) {
  return {float(facet.plane[0]), float(facet.plane[1]), float(facet.plane[2])};
}

// To which side the vertex normals of a facet turn: that of its plane which shows. Those of a displaced group
// still stand on the plane that the facet had before. `flipped`: the corners run the other way round.
inline Vec3 ShownSide(FacetRec& facet, const Vec3& facetNormal, bool flipped) {
  if (!(facet.group->mapFlags & kMapsDisplace) || facet.VertexCount() < 3) return facetNormal;
  const Vec3& old = UndisplacedPlane(facet).normal;
  if (old == Vec3()) return facetNormal;
  return flipped ? Opposite(old) : old;
}

// A vertex normal on the side of the reference, which stands in for one that is missing.
inline Vec3 TurnedNormal(const Vec3& normal, const Vec3& reference) {
  if (normal.x == 0 && normal.y == 0 && normal.z == 0) return reference;
  if (Vec3Dot(normal, reference) < 0) return Opposite(normal);
  return normal;
}

// From a mean of vertex normals. Between vertices whose normals are opposed there is none.
inline void SetSmoothNormal(ShadingSampleRec& sample, Vec3 normal) {
  if (!Vec3Normalize(normal, std::numeric_limits<float>::min())) normal = sample.facetNormal;
  sample.normal = sample.baseNormal = normal;
}

}  // namespace engine
