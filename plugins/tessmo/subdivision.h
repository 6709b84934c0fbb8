#pragma once

#include "plugins/tessmo/mesh.h"
#include "plugins/tessmo/settings.h"

namespace plugins {

// Cuts facets until no edge is longer than the segment length divided by its weight, or the steps are used
// up. False when the person cancels.
bool TessmoSubdivide(TessmoMesh& mesh, const TessmoInstance& settings, TessmoInstance::Weighting weighting);

// From 0 to 1: the mean of the colour (1), its red (3), green (5) or blue (7), or what lacks to 1 (2, 4, 6,
// 8).
float TessmoChannelWeight(const Vector3& color, int32_t channel);

}  // namespace plugins
