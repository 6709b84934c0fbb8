#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Turns the facets in the band's surface rows into colours.
void ShadeSurfaces(BandRec& band, bool firstPass);

}  // namespace engine
