#pragma once

#include <vector>

#include "examples/scene_writer/map.h"
#include "examples/textures.h"

// Marble tiles on a floor.
constexpr Texture kPaving = {"paving.tga", textures::kSlabSize, textures::kSlabSize, textures::Slab};
constexpr Texture kJoints = {"joints.tga", textures::kTileSize, textures::kTileSize, textures::TileHeights};

// The picture of the stone repeats after one length, the four tiles after another.
inline std::vector<scene_writer::Map> Paving(double stone, double tiles, double depthOfJoints) {
  constexpr scene_writer::Placement kLying = {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};
  return {{.picture = kPaving.Picture(),
           .blend = scene_writer::Map::multiply,
           .placement = kLying,
           .sizeX = stone,
           .sizeY = stone},
          {.picture = kJoints.Picture(),
           .purpose = scene_writer::Map::height,
           .placement = kLying,
           .sizeX = tiles,
           .sizeY = tiles,
           .bumpHeight = depthOfJoints}};
}
