#pragma once

#include "engine/raytracing/ray_context.h"

// Maps where a ray has hit a surface whose sample is set up.
namespace engine {

void SampleLightMapsAtHit(RayContextRec& ray);       // those that lights project
void SampleTextureMapsAtHit(RayContextRec& ray);     // of the group
void SampleReflectionMapsAtHit(RayContextRec& ray);  // of the group, once its textures have bent the normal

}  // namespace engine
