#pragma once

#include <cstdint>

#include "engine/runtime/growable_array.h"

namespace engine {

// A part of an image that shines.
struct SplitRegion {
  int32_t left = 0, top = 0, right = 0, bottom = 0;  // right and bottom are exclusive
  int64_t lights = 1;                                // that it is worth
  double energy = 0;

  int32_t Width() const { return right - left; }
  int32_t Height() const { return bottom - top; }
};

// Cuts the image, whose rows hold how bright each pixel is, into regions of about the same energy, one for
// each light. What is too small to be cut stands for several. False without memory.
bool SplitIntoRegions(const float* image, int32_t width, int32_t height, int64_t lightCount,
                      GrowArray<SplitRegion>& regions);

}  // namespace engine
