#pragma once

#include "engine/shading/interpolants.h"

namespace engine {

// The samples one shading block to the left of a sample and above it tell maps how fast their coordinates
// change. What a sample has worked out stays in the cell of its column, for the samples to its right and
// below on the same facet; for others it is worked out again.
struct SampleNeighbors {
  struct Neighbor {
    const NeighborCell* cell = nullptr;  // none: its values are interpolated at its place on the facet
    SurfacePosition at;
    bool normalIsNew = true;  // not in the cell, so that bump maps have yet to bend it
  };
  Neighbor left, up;
  NeighborCell* current = nullptr;
  int slot = 0;  // of the next place in the cells

  // The next place of a neighbour, which `values` would give for the sample.
  Vec3 Take(const Neighbor& neighbor, const InterpolantReader& values) const {
    return neighbor.cell ? neighbor.cell->Places()[slot] : values.Peek(neighbor.at);
  }
  void Keep(const Vec3& place) { current->Places()[slot++] = place; }
};

// Rays leave each sample of a block, and their normals follow from the block's and its neighbours'.
inline bool RaysNeedNeighbors(const GroupRec& group) {
  constexpr uint32_t kTraced = kFeatureReflectsRays | kFeatureReflectsRays2 | kFeatureRefractsRays;
  return group.shadingResolution > 1 && group.featureFlags & kTraced;
}

// Maps see a whole block from its first sample: `at` becomes its place.
SampleNeighbors FindNeighbors(BandRec& band, SurfacePosition& at);
void SetNeighborNormals(BandRec& band, const InterpolantReader& normal, SampleNeighbors& neighbors);

}  // namespace engine
