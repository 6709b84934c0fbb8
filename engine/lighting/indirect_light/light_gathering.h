#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/scene/shading_sample.h"

// Rays that look around for light.
namespace engine {

// The directions in which places look, for the frame's settings. False without memory.
bool GillBuildDirections();

// Lets a place of the buffer look around. False when it has already.
bool GillEvaluateSample(GiSample& sample);

// The same for a place that a ray has hit, seen from `eye`.
void GillEvaluateAtHit(GiSample& sample, const Vec3& eye);

// While a gathering ray's hit is shaded: light that comes to it over further surfaces. They are added to what
// the ray brings back.
void GillGatherRay(ShadingSampleRec& sample);

}  // namespace engine
