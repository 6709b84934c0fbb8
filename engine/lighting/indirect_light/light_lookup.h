#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// What global illumination gives to a sample. False when its place has looked around and is to be marked.
bool GillLookupIrradiance(ShadingSampleRec& sample, GatheredLight& light);

}  // namespace engine
