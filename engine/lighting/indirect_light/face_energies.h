#pragma once

#include <array>

#include "engine/lighting/energy_regions.h"
#include "engine/lighting/indirect_light/map_directions.h"
#include "engine/maps/texels/hdr_texel.h"

namespace engine {

// How bright the texels of a map of surroundings are, for each face of its cube.
class FaceEnergies {
 public:
  using Shares = std::array<int64_t, CachedMapRec::kMaximumFaces>;

  explicit FaceEnergies(const MapLayerRec& layer) : image(layer.image), directions(layer) {}
  ~FaceEnergies();
  FaceEnergies(const FaceEnergies&) = delete;

  bool Measure();                                     // first of all; false without memory
  Shares ShareLightsAmongFaces(int64_t count) const;  // by energy

  // Into as many lights at most. False without memory.
  bool Split(int32_t face, int64_t lights, GrowArray<SplitRegion>& regions) const;

  // All light from a region. Its alpha is the room that the region takes in space.
  AlphaColor SumOf(int32_t face, const SplitRegion& region);

 private:
  void ReadRow(const MapImageRec& image, int32_t face, int32_t row, int32_t left, int32_t right);

  const MapImageRec& image;
  const MapDirections directions;
  GrowArray<float> texels[CachedMapRec::kMaximumFaces];
  std::array<double, CachedMapRec::kMaximumFaces> energies = {};
  GrowArray<AlphaColor> row;  // at hand
};

}  // namespace engine
