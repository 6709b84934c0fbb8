#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// For the frame's settings. False without memory.
bool GillBuildFalloffTables();

// False when the place has looked around and is to be marked.
bool GillLookupIrradiance(ShadingSampleRec& sample, GatheredLight& light);

// How far b's light may stand for a's, from 0 to 1.
float GillSampleWeight(const GiSample& a, const GiSample& b);

}  // namespace engine
