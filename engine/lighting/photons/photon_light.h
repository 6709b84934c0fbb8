#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

// What photons, and the light baked from them, give to a sample.
namespace engine {

void AddPhotonLight(ShadingSampleRec& sample);  // once, however often it is asked for

// Whether that stands for all that the light gives to the sample, or the light shines in other samples only.
bool PhmpLightContribution(const ShadingSampleRec& sample, const LightRec& light);

}  // namespace engine
