#pragma once

#include "engine/maps/map_sampling.h"
#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// Adds what the surface mirrors. `left` and `up`: the neighbours have points and normals of their own.
void SampleReflectionMap(ShadingSampleRec& sample, bool left, bool up);
void SampleReflectionMapAtHit(ShadingSampleRec& sample);
void EvaluateReflectionLayer(ShadingSampleRec& sample);
void SampleMapFootprint(const MapLayerRec& layer, const MapFootprint& footprint, AlphaColor& result);

// The map that a light projects: looked up once for a sample, then applied each time the light reaches it.
void SampleLightMap(ShadingSampleRec& sample, const LightRec& light);
void ApplyLightMap(ShadingSampleRec& sample, const LightRec& light);

}  // namespace engine
