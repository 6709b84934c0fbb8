#pragma once

#include "engine/scene/group_records.h"

namespace engine {

// For each vertex the directions in which texture coordinates grow, and for the facets of a displaced group
// their planes before it is displaced. Its vertices are still in camera space.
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

}  // namespace engine
