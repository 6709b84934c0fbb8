#pragma once

#include <cstdint>

#include "engine/lighting/photons/photon_map.h"

namespace engine {

// What a photon file begins with: the light that it was made for, in the world.
struct PhotonFileHead {
  enum Kind : uint32_t { point, parallel, projector, area };
  uint32_t kind = point;
  Matrix4d transform;
  int32_t count = 0;   // of photons sent
  uint32_t flags = 0;  // PhotonFlag, and kTellsCone
  int32_t mostBounces = 0;
  float survival = 0;

  // Parts that only some lights have; all zero for others.
  struct Cone {
    float innerCosine = 0, outerCosine = 0;
    bool operator==(const Cone&) const = default;
  } cone;
  struct Area {
    float width = 0, height = 0, exponentX = 0, exponentY = 0;
  } shape;
  float radius = 0;  // of a ball
  struct Baking {
    float leastDistance = 0;
    int32_t edgeParts = 0;
    float directRadius = 0, otherRadius = 0;
    bool operator==(const Baking&) const = default;
  } baking;

  // Older files keep the cone of a projector only: without this flag nothing is known of that of others.
  static constexpr uint32_t kTellsCone = 1u << 31;
};

PhotonFileHead PhotonFileHeadOf(const LightPhotonSettings& settings);

// Whether photons of the stored light serve the other one.
bool IsSameLight(const PhotonFileHead& stored, const PhotonFileHead& wanted);

bool ReadPhotonFileHead(FileSpec* file, PhotonFileHead& head);  // false when the file holds something else
void PhmpWriteFile(FileSpec* file, const LightPhotonSettings& settings);  // the head that the light has now

}  // namespace engine
