#pragma once

#include "engine/scene/light_record.h"

// Lights that show in the space that they shine through.
namespace engine {

enum VolumeFlag : uint32_t {
  kVolumeAdds = 1u << 31,  // to the other lights of a view ray, which otherwise show their maximum
};

struct LightVolumeRec {
  uint32_t flags = 0;  // VolumeFlag
};

enum class VolumeRay : uint32_t { view, traced };

// What the volume adds to a ray between two points. False, and the results unchanged, when it adds nothing.
bool VolumeLightAlongRay(const LightRec& light, const LightVolumeRec& volume, VolumeRay ray, float& opacity,
                         Color3& color, const Point& start, const Point& end);

}  // namespace engine
