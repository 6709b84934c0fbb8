#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// How light is stored on the surfaces of a frame, and shown there.
struct PhotonDisplay {
  float leastDistance = 10;  // between stored places
  int32_t edgeParts = 100;   // into which the longest edge is divided, if the distance allows it
  bool showsEdges = false;   // of the stored places
  Color3 edgeColor{1, 0, 0};
};
inline PhotonDisplay photonDisplay;

}  // namespace engine
