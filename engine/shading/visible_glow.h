#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Adds what shows of the lights themselves in front of the surfaces that the band's samples show: from the
// eye on, or after the first pass from the layer before.
void ShadeVisibleGlow(BandRec& band, bool firstPass);

}  // namespace engine
