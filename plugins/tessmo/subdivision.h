#pragma once

#include "plugins/tessmo/mesh.h"
#include "plugins/tessmo/settings.h"

namespace plugins {

// Cuts facets until no edge is longer than the segment length divided by its weight, or the steps are used
// up. False when the person cancels.
bool TessmoSubdivide(TessmoMesh& mesh, const TessmoInstance& settings, TessmoInstance::Weighting weighting);

// With the mean of the parts as brightness.
float TessmoChannelWeight(const Vector3& color, int32_t channel);

}  // namespace plugins
