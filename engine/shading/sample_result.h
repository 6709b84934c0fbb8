#pragma once

#include <algorithm>

#include "engine/shading/band_record.h"

namespace engine {

// Lights the sample whose surface is set up, unless a shader has done it, and leaves its colour and
// transmission in the band. The position is the sample's own.
void FinishSample(BandRec& band, const SurfacePosition& at, bool needsLight);

}  // namespace engine
