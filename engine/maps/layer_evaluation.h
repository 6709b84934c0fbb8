#pragma once

#include "engine/maps/map_records.h"
#include "engine/scene/shading_sample.h"

// Layers at a sample. Callers make the layer the sample's current one, and put the sample's position in the
// layer's frame into the layer's point; `left` and `up` say that they did so for the neighbours too.
namespace engine {

// With axes the surface's tangents are found as well, for bump maps.
void SampleTextureMap(ShadingSampleRec& sample, bool left, bool up, const Matrix3f* axes);
void SampleTextureMapAtHit(ShadingSampleRec& sample, int32_t projection, const Matrix3f* axes);
float SampleDisplacementMap(const MapLayerRec& layer);

void ProjectMapLayer(MapLayerRec& layer, bool left, bool up);
void MapLayerFootprint(MapLayerRec& layer);

// ---- For other kinds of layers ----

// The colour or the alpha of the map, as its target wants it, with the amount times the coverage as alpha.
AlphaColor LookUpLayer(const MapLayerRec& layer, float amount);

// Adds to the live picture that the layer stands for, and to the place that the sample shows of it. Gives the
// share of the sample that the layer covers.
float AddVideoSource(ShadingSampleRec& sample, const MapLayerRec& layer, float amount);

// Puts the layer's amount back to its own, less what the layer's box takes; false outside the box.
bool ResetAmount(MapLayerRec& layer, const ShadingSampleRec& sample);

}  // namespace engine
