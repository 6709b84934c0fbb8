#pragma once

#include <cmath>

#include "engine/maps/texels/map_coordinates.h"

// What the evaluation of texture, reflection and light maps shares.
namespace engine {

inline int32_t ProjectionOf(const MapLayerRec& layer) {
  return layer.flags & kLayerCubeFaces ? layer.faceProjection : layer.projection;
}

inline MapFootprint FootprintOf(const MapLayerRec& layer) {
  return {layer.point.x, layer.point.y, layer.footprint[0], layer.footprint[1]};
}

// How far rounding may move the depth of the layer's point, projected.
inline float DepthRounding(const MapLayerRec& layer) {
  return 5e-6f * (1 + std::fabs(layer.point.x) + std::fabs(layer.point.y));
}

// The layer's point, projected, lies on the far side of where the projection starts.
inline bool LiesBehindProjection(const MapLayerRec& layer) {
  if (layer.flags & kLayerNoDepthFade) return false;
  return layer.point.z < -DepthRounding(layer);
}

}  // namespace engine
