#pragma once

#include "engine/maps/map_coordinates.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// Adds what the surface mirrors. `left` and `up`: the neighbours have points and normals of their own.
void SampleReflectionMap(ShadingSampleRec& sample, bool left, bool up);
void SampleReflectionMapAtHit(ShadingSampleRec& sample);
void EvaluateReflectionLayer(ShadingSampleRec& sample);
void SampleMapFootprint(const MapLayerRec& layer, const MapFootprint& footprint, AlphaColor& result);

}  // namespace engine
