#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

float ShdwDistanceFalloff(const LightRec& light, double distance);
float ShdwSpotCone(const LightRec& light,
                   const Vec3& direction);  // a unit vector from the sample to the light
float ShdwSpotConeAt(const LightRec& light, float cosine);

// How much of the light at a sample is kept away by shadows, from 0 to 1. For surfaces that show nothing
// else: their lights are not shadowed themselves.
float ShdwShadowFraction(ShadingSampleRec& sample);

}  // namespace engine
