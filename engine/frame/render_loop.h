#pragma once

#include "engine/shading/band_record.h"

// Renders the prepared frame into its output file, band by band: as many rows at once as fit in memory.
namespace engine {

struct FileSpec;

void RlopRenderFrame(FileSpec* output);

void RlopAllocBandBuffers(BandRec& band);
void RlopFreeBandBuffers(BandRec& band);
void RlopRenderNextBand(BandRec& band, int32_t& sampleRow, int32_t& pixelRow);

}  // namespace engine
