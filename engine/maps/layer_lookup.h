#pragma once

#include <cmath>

#include "engine/maps/map_sampling.h"
#include "engine/scene/shading_sample.h"

// What the evaluation of texture, reflection and light maps shares.
namespace engine {

inline int32_t ProjectionOf(const MapLayerRec& layer) {
  return layer.flags & kLayerCubeFaces ? layer.faceProjection : layer.projection;
}

inline MapFootprint FootprintOf(const MapLayerRec& layer) {
  return {layer.point.x, layer.point.y, layer.footprint[0], layer.footprint[1]};
}

// The layer's point, projected, lies on the far side of where the projection starts.
inline bool LiesBehindProjection(const MapLayerRec& layer) {
  if (layer.flags & kLayerNoDepthFade) return false;
  return layer.point.z < -5e-6f * (std::fabs(layer.point.x) + std::fabs(layer.point.y));
}

// The colour or the alpha of the map, as its target wants it, with the amount times the coverage as alpha.
AlphaColor LookUpLayer(const MapLayerRec& layer, float amount);

// Adds to the live picture that the layer stands for, and to the place that the sample shows of it. Gives the
// share of the sample that the layer covers.
float AddVideoSource(ShadingSampleRec& sample, const MapLayerRec& layer, float amount);

// Puts the layer's amount back to its own, less what the layer's box takes; false outside the box.
bool ResetAmount(MapLayerRec& layer, const ShadingSampleRec& sample);

}  // namespace engine
