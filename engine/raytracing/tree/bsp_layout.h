#pragma once

#include "engine/raytracing/tree/bsp_cells.h"

namespace engine {

// Puts the finished tree where rays find it. False without memory.
bool LayOutBsp(CellTree& tree);

}  // namespace engine
