#pragma once

#include "engine/lighting/indirect_light/direction_set.h"
#include "engine/lighting/luminous_shaders.h"

// How places look around for light.
namespace engine {

struct GiGathering {
  GiDirectionSet directions, hitDirections;
  SurfacePointRec* place = nullptr;  // that looks around; one after the other
  bool hasVolumes = false;           // in the scene, which dim the light on its way
};
inline GiGathering giGathering;

// The directions in which places look, for the frame's settings. False without memory.
bool GillBuildDirections();

// Lets a place of the buffer look around. False when it has already, or when the run stops.
bool GillEvaluateSample(GiSample& sample);

// The same for a place that a ray has hit, seen from `eye`.
void GillEvaluateAtHit(GiSample& sample, const Vec3& eye);

}  // namespace engine
