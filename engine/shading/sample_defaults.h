#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

void SetSampleDefaults(ShadingSampleRec& sample);  // what all samples of the frame have in common
void ResetSample(ShadingSampleRec& sample);        // for a new point of its group: no light, nothing behind

}  // namespace engine
