#pragma once

#include "engine/lighting/indirect_light/grid_places.h"

// Decides which places of a block look around by themselves. All others get their light from these.
namespace engine {

// Along outlines, bends and steps of the surfaces, both sides do. `corner` is the upper left one.
void GillRefineEdges(const GiPlace& corner, LookAround lookAround);

// Wherever the light changes, more and more places do. The corners of the block have light already.
void GillRefineBlock(const GiPlace& corner, int32_t size, LookAround lookAround);

}  // namespace engine
