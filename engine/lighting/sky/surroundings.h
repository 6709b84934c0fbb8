#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// What light and rays find all around the scene, in place of the background that the camera sees.
namespace engine {

struct Surroundings {
  GroupRec* illumination = nullptr;  // null when they have nothing to show
  GroupRec* refraction = nullptr;
  GroupRec* reflection = nullptr;
};
inline Surroundings surroundings;

void ReadSurroundings();

// For a ray of this kind that leaves the scene. What its surroundings leave open, they do not cover.
AlphaColor GillEnvironmentForRay(uint32_t rayKind, const Vec3& direction);

}  // namespace engine
