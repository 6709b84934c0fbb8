#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Sets the band up for shading its current facet: the group's surface, and everything that varies from vertex
// to vertex as interpolants, in this order:
//   normal (3, when the facet is lit), vertex colour (4, or 3 when it is light), projected light maps, the
//   group's maps and shaders, the position in the previous frame (3)
void PrepareFacetShading(BandRec& band);

void ResetWorkingMaterial(BandRec& band);  // to the group's surface and the facet's colour

}  // namespace engine
