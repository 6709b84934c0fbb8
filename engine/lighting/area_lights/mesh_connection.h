#pragma once

#include "engine/lighting/area_lights/mesh_facet.h"
#include "engine/runtime/growable_array.h"

namespace engine {

// Finds out which of the facets from the first one on hang together, gives each such part the next number and
// sorts by it. Pairs of triangles in one plane become quadrangles. False without memory, or when the run
// stops.
bool MeshLightConnect(GrowArray<MeshLightFacet>& facets, int64_t first, int32_t& nextComponent);

}  // namespace engine
