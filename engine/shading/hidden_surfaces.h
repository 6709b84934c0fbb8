#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Finds the facet that every sample of the band shows: the nearest, or after the first pass the nearest
// behind the previous layer. Whether another layer lies behind.
bool HideSurfaces(BandRec& band, bool firstPass);

}  // namespace engine
