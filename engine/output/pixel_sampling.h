#pragma once

#include "common/pstring.h"
#include "engine/shading/band_record.h"

namespace engine {

// Turns the band's samples into its pixels, which are then in its colour rows from their first word on. The
// suffix goes behind the title of the progress display.
void SamplePixels(BandRec& band, const PString* suffix);

// Of all depths of the frame so far; and the error that line pictures pass on from pixel to pixel.
struct SamplingState {
  float minimumDepth = 0, maximumDepth = 0;
  uint32_t lineAccumulator = 0;
};
inline SamplingState samplingState;

}  // namespace engine
