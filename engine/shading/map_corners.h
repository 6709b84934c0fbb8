#pragma once

#include "engine/maps/map_records.h"

// How a facet lies to the maps of its group.
namespace engine {

struct Corners {
  Vec3 at[4];
};

int CornerCount(const FacetRec& facet);  // 4 for half a quadrangle too

// Maps lie on the surface by its texture coordinates, or in the object.
inline bool FollowsTexture(const GroupRec& group, const MapLayerRec& layer) {
  return group.flags & kGroupHasTextures && !(layer.target & kTargetObjectSpace);
}

Vec3 PointInObject(const GroupRec& group, Point point);  // from camera space
Corners TextureCorners(const FacetRec& facet);

// `flipped`: the corners run the other way round, as when seen from behind or in a mirror.
bool FacesMap(const MapLayerRec& layer, const Corners& corners, bool flipped);
int32_t ProjectionOnFacet(const MapLayerRec& layer, const Corners& corners, bool flipped);

// The axes of a layer that follows the texture coordinates, in camera space.
Matrix3f AxesOnTexture(const MapLayerRec& layer, const Matrix3f& textureAxes);

}  // namespace engine
