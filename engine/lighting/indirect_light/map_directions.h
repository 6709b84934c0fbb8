#pragma once

#include "engine/maps/map_records.h"

namespace engine {

// Where a map of surroundings shows its texels: the reverse of LookUpSurroundings. Places on a face are
// counted in texels from its upper left corner.
class MapDirections {
 public:
  explicit MapDirections(const MapLayerRec& layer);

  Vec3 At(int32_t face, double x, double y) const;  // in camera space, of length 1

  // The room in space that a texel takes, next to the others of the map; 0 where nobody sees it.
  float RoomInRow(double y) const;
  // Of cubes; below that of other maps, rows have no room.
  bool IsBelowHorizon(int32_t face, double x, double y) const {
    return hasCubeHorizon && HeightOf(InLayer(face, x, y)) < layer.offset.z;
  }

 private:
  static float HeightOf(const Vec3& direction);  // as a unit vector
  Vec3 InLayer(int32_t face, double x, double y) const;

  const MapLayerRec& layer;
  const bool hasCubeHorizon;
  Matrix4f toCamera;
};

}  // namespace engine
