#pragma once

#include <cstdint>

#include "engine/output/switcher/effect_sink.h"

// The effect data of one line, plane by plane. Planes that the run's effect does not have are null.
namespace engine {

struct EffectPlanes {
  struct Warp {
    uint8_t* mask = nullptr;
    double *u = nullptr, *v = nullptr;
  };
  uint8_t *keyA = nullptr, *keyB = nullptr;
  uint8_t* fill = nullptr;  // blue, green and red
  Warp warps[3];
  bool coloredMasks = false;  // three bytes a pixel as well
  EffectLine line;            // the same planes as a sink sees them
};
inline EffectPlanes effectPlanes;

// For the lines of a frame.
void AllocEffectPlanes();
void FreeEffectPlanes();

// Takes a row of the picture, and what the surfaces of its band show in the same row.
void FillEffectPlanes(const uint32_t* row, int32_t width, int32_t bandRow);

}  // namespace engine
