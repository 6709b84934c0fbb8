#pragma once

#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/lighting/visible_light/volume_geometry.h"

// What a light's shadow buffer leaves of its volume, from 0 to 1. Outside the buffer it is dark.
namespace engine {

float VolumePointLit(const LightRec& light, const Point& point);

// The share of the volume's shadow steps along the segment that are lit, and the mean of noise times light.
float VolumeSegmentLit(const LightRec& light, const LightVolumeRec& volume, const VolumeSegment& segment);
float VolumeSegmentLitNoise(const LightRec& light, const LightVolumeRec& volume,
                            const VolumeSegment& segment);

}  // namespace engine
