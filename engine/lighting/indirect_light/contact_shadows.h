#pragma once

#include "engine/lighting/indirect_light/grid_places.h"

namespace engine {

// Where two surfaces touch, a sample can lie so close to the other one that it sees nothing else, and darkens
// all of its pixel. Of two neighbours, moves a dark one half way to the next pixel and lets it look again.
void GillRelocateSample(const GiPlace& place, const GiPlace& next, LookAround lookAround);

}  // namespace engine
