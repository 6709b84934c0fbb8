#pragma once

#include <cstdint>

#include "engine/lighting/shadow_buffers/shadow_settings.h"

namespace engine {

// The part of a buffer that a sample's shadow is averaged over, in texels. A large one is cut into cells with
// a random position in each; one without cells is taken texel by texel, each weighted by the part that it
// covers.
struct BufferRegion {
  float left, top, right, bottom;
  float outsideShare = 0;  // of the footprint, beyond the buffer's edges
  uint32_t columns = 0, rows = 0;
};

// How much of the light reaches the point, from 0 to 1.
using ShadowKernel = float(const ShadowSettingsRec& settings, const BufferPoint& point,
                           const BufferRegion& region);

// With the facet's plane the sample's depth differs from texel to texel. Near texels are those that are not
// far behind the sample; when only they count, others leave no trace in the average.
ShadowKernel* ChooseShadowKernel(bool hasCells, bool nearOnly, bool facetPlane);

}  // namespace engine
