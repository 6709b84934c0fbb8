#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// What is left of light with a range that comes from one point, however large the light is. The parts of
// lights with a surface have distances of their own.
float ShdwDistanceFalloff(const LightRec& light, double distance);

float ShdwSpotCone(const LightRec& light,
                   const Vec3& direction);  // a unit vector from the sample to the light
float ShdwSpotConeAt(const LightRec& light, float cosine);

// How much of the light at a sample is kept away by shadows, from 0 to 1. For surfaces that show nothing
// else: their lights are not shadowed themselves.
float ShdwShadowFraction(ShadingSampleRec& sample);

}  // namespace engine
