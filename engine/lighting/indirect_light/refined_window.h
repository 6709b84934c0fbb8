#pragma once

#include "engine/lighting/indirect_light/grid_places.h"
#include "engine/lighting/indirect_light/light_gathering.h"

namespace engine {

// Lets enough places look around for all of the cell's block, and for the blocks around it. The cell lies at
// least a block away from the grid's border.
void GillPrepareWindow(const GiPlace& cell, LookAround lookAround = GillEvaluateSample);

}  // namespace engine
