#pragma once

#include "engine/lighting/indirect_light/grid_places.h"

namespace engine {

// The largest square around a cell in which no sample has light of its own, and what the cell meets on its
// edges.
struct LitSquare {
  static constexpr int kMostNeighbors = 8;  // two on each side
  struct Neighbor {
    const GiSample* sample;
    GiPlace place;
  };
  // The next samples with light, to the left and right of the cell or above and below it.
  struct Side {
    int32_t neighbors[2];
    int32_t distances[2];
  };

  GiPlace corner;
  int32_t size = 0;
  Neighbor neighbors[kMostNeighbors];
  int32_t count = 0;
  Side sides[4];          // top, bottom, left, right
  bool isClosed = false;  // each side has both neighbours
};

// Many samples in a row ask from the same cell.
struct LastLitSquare {
  GiPlace cell{-1, -1};
  int32_t layer = 0;
  LitSquare square;
};
inline LastLitSquare lastLitSquare;

// The blocks around the cell have to be refined.
const LitSquare& FindLitSquare(const GiPlace& cell);

}  // namespace engine
