#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// The map that a light projects: looked up once for a sample, then applied each time the light reaches it.
void SampleLightMap(ShadingSampleRec& sample, const LightRec& light);
void ApplyLightMap(ShadingSampleRec& sample, const LightRec& light);

}  // namespace engine
