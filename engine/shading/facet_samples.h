#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Shades every sample of the band that shows its current facet, which PrepareFacetShading and
// ClcsSetupFacetSpans have set up, and takes the facet out of the surface rows. A group shades one sample for
// each block of its shading resolution.
void ShadeFacetSamples(BandRec& band, bool firstPass);

}  // namespace engine
