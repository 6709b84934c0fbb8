#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// The light goes on through the sample's body.
inline bool LightsThroughBody(const ShadingSampleRec& sample, const LightRec& light) {
  return sample.flags & kFeatureVolume && light.flags & kLightRayTracedShadows &&
         light.flags2 & kLightTranslucency && !light.map;
}

// What becomes there of light that falls on it with that cosine.
struct BodyLight {
  float scattered = 0;  // leaves the surface evenly
  float direct = 1;     // lights it as it does others
};
BodyLight LightThroughBody(const ShadingSampleRec& sample, const ShadingSampleRec::Translucency& way,
                           float cosine);

// The shadows of a light that casts them by rays, for a sample on a volume's surface. Some of the light
// scatters in the volume and leaves the surface evenly: that part goes to the sample's ambient light. The
// threshold is the least cosine at which the rest counts.
bool TraceLightShadow(ShadingSampleRec& sample, const LightRec& light, float threshold);

}  // namespace engine
