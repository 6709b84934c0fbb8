#pragma once

#include "engine/lighting/indirect_light/grid_places.h"

namespace engine {

// Evens out the noise of the samples on the edges of a refined block, and on those that go on from its
// corners. `corner` is the upper left one.
void GillSmoothEdges(const GiPlace& corner, LookAround lookAround);

}  // namespace engine
