#pragma once

#include "engine/lighting/caustics/caustic_map.h"
#include "engine/raytracing/ray_context.h"

// Light that has met a surface, which the ray's sample shows, goes on. What it falls on then keeps it.
namespace engine {

// Through all the glass on its way, or to where the surface mirrors it, as the map's kind is.
void CausticTracePhoton(RayContextRec& ray, const Color3& light, CausticMap& map);

}  // namespace engine
