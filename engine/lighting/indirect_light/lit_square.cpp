#include "engine/lighting/indirect_light/lit_square.h"

#include <utility>

namespace engine {

static void FindExtent(LitSquare& square, const GiPlace& cell) {
  int32_t size = gi.grid.spacing;
  GiPlace corner{cell.column & -size, cell.row & -size};
  for (; size > 1; size /= 2) {
    const int32_t half = size / 2;
    const GiPlace center = corner + GiPlace{half, half};
    if (IsPlain(SampleAt(center))) break;
    if (cell.column >= center.column) corner.column = center.column;
    if (cell.row >= center.row) corner.row = center.row;
  }
  square.corner = corner;
  square.size = size;
}

// The number of a neighbour, which may stand on two sides.
static int32_t NumberOf(LitSquare& square, const GiSample* sample, const GiPlace& place) {
  for (int32_t i = 0; i < square.count; ++i) {
    if (square.neighbors[i].sample == sample) return i;
  }
  square.neighbors[square.count] = {sample, place};
  return square.count++;
}

// Looks along an edge for an end of the side, from one distance to another.
static bool FindEnd(LitSquare& square, LitSquare::Side& side, int end, const GiPlace& start,
                    const GiPlace& step, int32_t from, int32_t to) {
  for (int32_t distance = from; distance <= to; ++distance) {
    const GiPlace place = start + step * distance;
    const GiSample* const sample = SampleAt(place);
    if (!HasLight(sample)) continue;
    side.neighbors[end] = NumberOf(square, sample, place);
    side.distances[end] = distance;
    return true;
  }
  return false;
}

static void FindNeighbors(LitSquare& square, const GiPlace& cell) {
  const auto [corner, size] = std::pair(square.corner, square.size);
  const auto findSide = [&](LitSquare::Side& side, const GiPlace& start, const GiPlace& step,
                            int32_t before) {
    square.isClosed &= FindEnd(square, side, 0, start, step * -1, 0, before);
    square.isClosed &= FindEnd(square, side, 1, start, step, 1, size - before);
  };
  square.count = 0;
  square.isClosed = true;
  for (int i = 0; i < 2; ++i) {
    findSide(square.sides[i], {cell.column, corner.row + i * size}, {1, 0}, cell.column - corner.column);
    findSide(square.sides[i + 2], {corner.column + i * size, cell.row}, {0, 1}, cell.row - corner.row);
  }
}

const LitSquare& FindLitSquare(const GiPlace& cell) {
  LastLitSquare& last = lastLitSquare;
  if (last.cell != cell || last.layer != gi.layer) {
    last.cell = cell;
    last.layer = gi.layer;
    FindExtent(last.square, cell);
    FindNeighbors(last.square, cell);
  }
  return last.square;
}

}  // namespace engine
