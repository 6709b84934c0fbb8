#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Puts depths, as floats, in the place of the facets in the band's colour rows. A depth buffer holds stored
// depths and 0 where there is nothing, a depth picture distances and infinity.
void SampleZBuffer(BandRec& band);

}  // namespace engine
