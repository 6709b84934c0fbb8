#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Where the maps of lights and of the group lie on the band's facet: appends the `MapVectors` of each.
void PrepareFacetMaps(BandRec& band);

// From the preparation of facets: one interpolant for each coordinate.
void AppendVectors(BandRec& band, int cornerCount, const Vec3* corners);

}  // namespace engine
