#pragma once

#include "common/pstring.h"
#include "engine/shading/band_record.h"

namespace engine {

// Turns the band's samples into its pixels, which are then in its colour rows from their first word on. The
// suffix goes behind the title of the progress display.
void SamplePixels(BandRec& band, const PString* suffix);

// Neighbouring bands share rows of samples: filters reach a pixel beyond the band on each side, and the
// outlines of line drawings show between two rows.
int32_t SharedRows();

// Gives a band with room for more rows than these its rectangles, from the next rows of the frame on.
void PlaceNextBand(BandRec& band, int32_t& sampleRow, int32_t& pixelRow);

// Of all depths of the frame so far; and the error that line pictures pass on from pixel to pixel.
struct SamplingState {
  float minimumDepth = 0, maximumDepth = 0;
  uint32_t lineAccumulator = 0;
};
inline SamplingState samplingState;

}  // namespace engine
