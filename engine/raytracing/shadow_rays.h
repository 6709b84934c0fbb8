#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// Whether the light reaches the sample. Its colour there, which the caller has set, is dimmed by what the
// light passes through.
bool RaytShadowTest(ShadingSampleRec& sample, LightRec& light);

}  // namespace engine
