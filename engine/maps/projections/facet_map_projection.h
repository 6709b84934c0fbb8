#pragma once

#include "engine/maps/projections/map_projection.h"

namespace engine {

int32_t CubeSideTowards(const Vec3& direction);  // in the layer's frame
int32_t TrtnCubeFace(const MapLayerRec& layer, const Vec3& normal);
Vec3 TrtnFacetNormal(const Vec3* corners, bool flip);
bool TrtnFacetFacesMap(const Matrix3f& frameRotation, const Vec3* corners, bool flip);

// Projects the three or four corners of a facet, given in group space, when its samples may interpolate the
// result; tells by the layer's flags whether it did, and whether the map touches the facet at all.
void TrtnProjectFacetVertices(MapLayerRec& layer, int32_t projection, int cornerCount, Vec3* corners);
void TrtnProjectFacetFootprints(MapLayerRec& layer, int32_t projection, int cornerCount,
                                const Matrix3f* frames, Vec3* corners, TangentFrame* tangents);

}  // namespace engine
