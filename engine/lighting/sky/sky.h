#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// What the picture shows behind the scene, and over all of it.
namespace engine {

struct Sky {
  uint32_t samplesOnASide = 1;     // of a pixel
  GroupRec* background = nullptr;  // null when they have nothing to show
  GroupRec* foreground = nullptr;
};
inline Sky sky;

void SkyReadChunk();  // only there when the frame's settings say so

}  // namespace engine
