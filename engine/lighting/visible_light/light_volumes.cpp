#include "engine/lighting/visible_light/light_volumes.h"

#include "engine/lighting/visible_light/volume_shapes.h"

namespace engine {

static bool ShowLight(const LightRec& light, const LightVolumeRec& volume, VolumeRay kind,
                      const VolumeSegment& ray, AlphaColor& result) {
  if (volume.flags & kVolumeRing) return VolumeRing(light, volume, ray.to, result);
  if (volume.flags & kVolumeSpill) return VolumeSpill(light, volume, ray.to, result);
  if (light.flags & kLightLine) return VolumeLineGlow(light, volume, ray, result);
  if (light.flags & kLightSpot) return VolumeCone(light, volume, kind, ray, result);
  return VolumeSphere(light, volume, kind, ray, result);
}

bool VolumeLightAlongRay(const LightRec& light, const LightVolumeRec& volume, VolumeRay ray, float& opacity,
                         Color3& color, const Point& start, const Point& end) {
  AlphaColor result;
  if (!ShowLight(light, volume, ray, {start, end}, result)) return false;
  opacity = result.alpha;
  color = result.color;
  return true;
}

}  // namespace engine
