#pragma once

#include "engine/runtime/math_types.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// What a channel from 1 to 16 has for the sample that was just shaded, as four floats. False when it has
// nothing.
bool EvaluateLayerChannel(int32_t channel, const ShadingSampleRec& sample, AlphaColor& value);

}  // namespace engine
