#pragma once

#include "engine/runtime/math_types.h"

// Moving surfaces smear along their way: once the whole frame is there, each moving pixel is spread over the
// pixels that it passes. Errors carry the tag 'MBLR'.
namespace engine {

// Sums of what moving pixels have left in this one. The colours are weighted with their coverage.
struct alignas(16) BlurredPixel {
  float coverage = 0, red = 0, green = 0, blue = 0;
};

void RfrmAllocBlurBuffer();  // when the frame's settings ask for it
void MblrStoreImage(uint32_t** rows, const Rect& band, bool hasPixels);

// Gives the rows of the whole frame as colour words; null when the run stops.
uint32_t** MblrRenderMotionBlur();

}  // namespace engine
