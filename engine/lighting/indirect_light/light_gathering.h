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

// What a place in the picture sees.
SeenLight GillLookAround(const GiSpot& spot);

// The same for one that a ray has hit, seen from `eye`.
SeenLight GillLookAroundAtHit(const GiSpot& spot, const Vec3& eye);

// Lets a place of the buffer look around, and keeps what it sees. False when it has already.
bool GillEvaluateSample(GiSample& sample);

}  // namespace engine
