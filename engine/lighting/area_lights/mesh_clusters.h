#pragma once

#include "engine/lighting/area_lights/mesh_facet.h"
#include "engine/runtime/growable_array.h"

namespace engine {

// Neighbouring facets of a mesh light that face about the same way, as what lies far away sees them.
struct MeshLightCluster {
  MeshLightFacet shape;  // a single facet, or a square that shines like all of them together
  int64_t facet = 0;     // in their middle, where their shadow rays go
  double radius = 0;     // of what the square stands for
};

// A few of them for all facets. False without memory, or when the run stops.
bool MeshLightFindClusters(const GrowArray<MeshLightFacet>& facets, GrowArray<MeshLightCluster>& clusters);

}  // namespace engine
