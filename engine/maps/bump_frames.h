#pragma once

#include "engine/maps/map_records.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// For each vertex the directions in which texture coordinates grow, and for the facets of a displaced group
// their planes before it is displaced.
void BuildBumpFrames(GroupRec& group);
bool GroupHasBumpMaps(const GroupRec& group);  // that follow its texture coordinates

// normal · p + distance = 0
struct FacetPlane {
  Vec3 normal;
  float distance = 0;
};
inline FacetPlane& UndisplacedPlane(FacetRec& facet) {
  return *reinterpret_cast<FacetPlane*>(reinterpret_cast<uint8_t*>(&facet) + facet.group->facetBumpPlace);
}

// Vertices at the same place, which displacement must leave at the same place: found before it, and brought
// together again behind it. Finding them fails for want of memory only.
bool SortCoincidentVertices(GroupRec& group);
void AverageCoincidentVertices(GroupRec& group);

// Tilts the normal by the heights that the sample's current layer gains over du texels against u, and over
// dv texels along v.
void PerturbBumpNormal(ShadingSampleRec& sample, float du, float dv, float gu, float gv, Vec3& normal);

}  // namespace engine
