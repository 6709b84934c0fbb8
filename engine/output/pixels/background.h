#pragma once

#include "engine/shading/band_record.h"

namespace engine {

void CompositeBackground(BandRec& band);  // what lies behind its pixels, and the sky in front of them

}  // namespace engine
