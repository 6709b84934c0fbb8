#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Draws the facets in the band's colour rows in opaque black and white. The last row and column are only
// looked at.
void SampleLineDrawing(BandRec& band);

}  // namespace engine
