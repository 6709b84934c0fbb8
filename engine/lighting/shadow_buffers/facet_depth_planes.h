#pragma once

#include "engine/runtime/math_types.h"

namespace engine {

// For each light, how the facet of three or four vertices lies in its buffer: its own samples are then
// compared with its plane. With the test, a facet that turns its dark side to the eye counts from its nearest
// corner.
void ShdoFacetDepthPlanes(int vertexCount, const Point* vertices, bool facingTest);

}  // namespace engine
