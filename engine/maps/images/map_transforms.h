#pragma once

#include <optional>

#include "engine/maps/images/map_cache.h"

// Two projections keep their images in a form that nothing can sample: the angular map, a picture of a mirror
// ball, becomes one of longitudes and latitudes, and the vertical cross is cut into the faces of a cube. The
// result is a cached map of its own.
namespace engine {

// Under which the map is kept that the layer's projection needs in place of this one; none when it takes
// images as they are.
std::optional<MapKey> TcnvConvertedKey(const MapLayerRec& layer, const MapKey& key);

// Once the layer's image is loaded: gives it the converted one where its projection needs that.
bool TcnvConvertPending(MapLayerRec& layer);

}  // namespace engine
