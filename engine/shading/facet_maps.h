#pragma once

#include "engine/shading/band_record.h"

namespace engine {

// Where the maps of lights and of the group lie on the band's facet: three interpolants for each map that
// shows there, and for bump maps the directions of their axes.
void PrepareFacetMaps(BandRec& band);

// From the preparation of facets: one interpolant for each coordinate.
void AppendVectors(BandRec& band, int cornerCount, const Vec3* corners);

}  // namespace engine
