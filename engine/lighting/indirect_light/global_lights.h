#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

// Lights with a surface that shine on the places of the buffer only: all samples in between share what a few
// of them have asked.
namespace engine {

// Takes a light over, which is in no list any more.
void GillAddGILight(LightRec& light);

// Adds what they give to a place that has looked around.
void GillAddGILightsAtSample(SeenLight& seen, ShadingSampleRec& place, uint32_t seed);

}  // namespace engine
