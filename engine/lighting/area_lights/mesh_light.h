#pragma once

#include "engine/lighting/area_lights/mesh_facet.h"
#include "engine/lighting/area_lights/part_sampling.h"

namespace engine {

struct AreaLightQuery;
struct LightRec;

// The facet as a place sees it, with white light and for a surface that faces it. No light on places behind
// it or too far away.
SeenPart MeshLightWeighFacet(const LightRec& light, const MeshLightFacet& facet, const Point& place);

// What the whole light gives to a place. Fills the question's sums; false when no light arrives.
bool MeshLightEvaluate(AreaLightQuery& query);

// The same, about, for the thousands of places that gathering rays hit.
bool MeshLightEvaluateFromAfar(AreaLightQuery& query, bool castsRay);

}  // namespace engine
