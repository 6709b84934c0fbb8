#pragma once

#include "engine/maps/texels/map_coordinates.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// Adds what the surface mirrors. `left` and `up`: the neighbours have points and normals of their own.
void SampleReflectionMap(ShadingSampleRec& sample, bool left, bool up);
void SampleReflectionMapAtHit(ShadingSampleRec& sample);

// What a map of surroundings shows in a direction of camera space, of any length, with its coverage as alpha.
// The map is made for mirrors: who looks at the surroundings themselves sees it as in a mirror across the z
// axis of its frame.
AlphaColor LookUpSurroundings(MapLayerRec& layer, const Vec3& direction);

void EvaluateReflectionLayer(ShadingSampleRec& sample);
void SampleMapFootprint(const MapLayerRec& layer, const MapFootprint& footprint, AlphaColor& result);

}  // namespace engine
