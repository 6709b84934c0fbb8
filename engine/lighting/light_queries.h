#pragma once

#include "engine/scene/light_record.h"

namespace engine {

float ShdwDistanceFalloff(const LightRec& light, double distance);
float ShdwSpotCone(const LightRec& light,
                   const Vec3& direction);  // a unit vector from the sample to the light
float ShdwSpotConeAt(const LightRec& light, float cosine);

}  // namespace engine
