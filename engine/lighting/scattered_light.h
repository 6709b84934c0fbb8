#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// The shadows of a light that casts them by rays, for a sample on a volume's surface. Some of the light
// scatters in the volume and leaves the surface evenly: that part goes to the sample's ambient light. The
// threshold is the least cosine at which the rest counts.
bool TraceLightShadow(ShadingSampleRec& sample, const LightRec& light, float threshold);

}  // namespace engine
