#pragma once

#include "engine/maps/map_records.h"
#include "engine/scene/shading_sample.h"

// Layers at a sample. Callers make the layer the sample's current one, and put the sample's position in the
// layer's frame into the layer's point; `left` and `up` say that they did so for the neighbours too.
namespace engine {

// With axes the surface's tangents are found as well, for bump maps.
void SampleTextureMap(ShadingSampleRec& sample, bool left, bool up, const Matrix3f* axes);
void SampleTextureMapAtHit(ShadingSampleRec& sample, int32_t projection, const Matrix3f* axes);
void SampleBumpMap(ShadingSampleRec& sample, Vec3& normal);
float SampleDisplacementMap(const MapLayerRec& layer);

void ProjectMapLayer(MapLayerRec& layer, bool left, bool up);
void MapLayerFootprint(MapLayerRec& layer);
bool MapClipTest(const MapLayerRec& layer);  // false: nothing is there

}  // namespace engine
