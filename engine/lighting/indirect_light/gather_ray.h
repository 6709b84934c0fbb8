#pragma once

#include "engine/scene/shading_sample.h"

// Rays that look for light.
namespace engine {

// From a place. Adds what surfaces send back, and returns how much of the surroundings shows behind them.
Color3 GillTraceGatherRay(ShadingSampleRec& place, const Vec3& towards, Color3& surfaces);

// While such a ray's hit is shaded: light that comes to it over further surfaces. The hit gets it as ambient
// light.
void GillGatherRay(ShadingSampleRec& sample);

}  // namespace engine
