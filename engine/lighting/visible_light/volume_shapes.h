#pragma once

#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/lighting/visible_light/volume_geometry.h"

// How a light shows on a ray, each with its opacity as alpha. False when it does not.
namespace engine {

// On the surface where the ray ends.
bool VolumeRing(const LightRec& light, const LightVolumeRec& volume, const Point& end, AlphaColor& result);
bool VolumeSpill(const LightRec& light, const LightVolumeRec& volume, const Point& end, AlphaColor& result);

// In the air on the ray's way.
bool VolumeLineGlow(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& ray,
                    AlphaColor& result);
bool VolumeCone(const LightRec& light, const LightVolumeRec& volume, VolumeRay kind, const VolumeSegment& ray,
                AlphaColor& result);
bool VolumeSphere(const LightRec& light, const LightVolumeRec& volume, VolumeRay kind,
                  const VolumeSegment& ray, AlphaColor& result);

}  // namespace engine
