#pragma once

#include "engine/raytracing/ray_context.h"

// Maps where a ray has hit a surface whose sample is set up.
namespace engine {

void SampleLightMapsAtHit(RayContextRec& ray);  // those that lights project

// Those of the group, and its shaders. Whether the lights have still to light the sample.
bool SampleGroupMapsAtHit(RayContextRec& ray);
void SampleMapsForPassingLight(RayContextRec& ray);  // what changes its transparency

}  // namespace engine
