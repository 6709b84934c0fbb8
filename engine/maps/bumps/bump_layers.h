#pragma once

#include "engine/maps/map_records.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/shading_sample.h"

// Layers that change a sample's normal.
namespace engine {

// Where a map reads the right way round, bright is towards the eye. The cross product of its axes tells that
// side in a camera space whose y points down; one whose y points up mirrors it.
inline float ReliefSide() { return frame.camera.projection.aspect < 0 ? -1.0f : 1.0f; }

void SampleBumpMap(ShadingSampleRec& sample, Vec3& normal);

// Turns the normal into the direction that the map's colour gives.
void ApplyNormalMap(const ShadingSampleRec& sample, Vec3& normal);

void BumpByHeights(ShadingSampleRec& sample);

// Over the alpha of a matte, of which `alpha` was found at the sample itself.
void BumpByMatte(ShadingSampleRec& sample, float alpha, Vec3& normal);

// A step for differences of heights, of one texel or the whole footprint.
struct BumpStep {
  float u, v;
};
BumpStep BumpStepOf(const MapLayerRec& layer);

}  // namespace engine
