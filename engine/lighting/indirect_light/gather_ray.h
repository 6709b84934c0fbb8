#pragma once

#include "engine/scene/shading_sample.h"

// Rays that look for light.
namespace engine {

struct GiDirection;

// From a place in one of its directions. What stands there hides the surroundings, whose light the caller has
// put in, and adds its own.
void GillTraceGatherRay(ShadingSampleRec& place, GiDirection& direction);

// While such a ray's hit is shaded: light that comes to it over further surfaces. The hit gets it as ambient
// light.
void GillGatherRay(ShadingSampleRec& sample);

}  // namespace engine
