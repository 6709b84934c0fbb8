#pragma once

#include "engine/shading/sample_neighbors.h"

// Maps at a sample of the band's facet, in the order of the interpolants that tell where they lie on it.
namespace engine {

void SampleLightMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors);
// Whether the lights have still to light the sample; else a shader has done it.
bool SampleGroupMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors);

// For pictures of depths: whether any map has a hole at the sample.
bool MapsKeepSample(BandRec& band, int32_t column, int32_t row);

}  // namespace engine
