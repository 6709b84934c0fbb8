#pragma once

#include "engine/scene/light_answers.h"

namespace engine {

// Whether the light reaches the sample. The colour of its answer, which the caller has set, is dimmed by what
// the light passes through.
bool RaytShadowTest(ShadingSampleRec& sample, const LightRec& light);

}  // namespace engine
