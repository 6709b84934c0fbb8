#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "engine/runtime/heaps.h"
#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"
#include "engine/scene/shading_sample.h"

// The samples of a shading block share their light, but not their rays. These start from the last sample of
// each cell of the block, and from the others only where neighbouring cells don't agree.
namespace engine {

struct RayCell {
  const ShadingSampleRec& sample;
  int32_t size;                 // samples on its side
  int32_t lastColumn, lastRow;  // of the picture's samples

  // Whether the facet shows at a sample, counted back from the last one.
  bool Covers(int32_t left, int32_t up) const {
    const auto side = int32_t(sample.group->shadingResolution);
    const int32_t bit = (lastRow - up - sample.pixelRow) * side + lastColumn - left - sample.pixelColumn;
    return sample.coverageMask[bit / 8] >> bit % 8 & 1;
  }

  // Calls visit(column, row) for every sample that shows the facet, but for the last one.
  template <class Visit>
  void ForEachOther(Visit visit) const {
    for (int32_t up = size - 1; up >= 0; --up) {
      for (int32_t left = size - 1; left >= 0; --left) {
        const bool isLast = left == 0 && up == 0;
        if (!isLast && Covers(left, up)) visit(lastColumn - left, lastRow - up);
      }
    }
  }
};

inline bool HasCells(const ShadingSampleRec& sample) {
  return !sample.parent && sample.group->shadingResolution > 1;
}

template <class Visit>
void ForEachCell(const ShadingSampleRec& sample, Visit visit) {
  const auto side = int32_t(sample.group->shadingResolution);
  const int32_t size = side < 4 ? 2 : side / 2;
  for (int32_t row = size - 1; row < side; row += size) {
    for (int32_t column = size - 1; column < side; column += size) {
      visit(RayCell{sample, size, sample.pixelColumn + column, sample.pixelRow + row});
    }
  }
}

// What the last samples of cells gave, for the cells to the right and below. A block has at most two cells on
// a side, so that four rows of them reach from each cell to the one above. They only save rays: without room
// for a layer, its cells never agree.
template <class Result>
class CellTable {
 public:
  // For a picture of that many samples, and for as many layers as there is room.
  void Allocate(int32_t sampleCount, uint32_t layers) {
    width = sampleCount / 2;
    const uint64_t layerSize = uint64_t(width) * kRows * sizeof(Cell);
    layerCount = uint32_t(std::min<uint64_t>(layers, HeapFreeBudget() / std::max<uint64_t>(layerSize, 1)));
    cells = static_cast<Cell*>(EngineAlloc(layerCount * layerSize));
    if (!cells) layerCount = 0;
    std::fill_n(cells, layerCount * layerSize / sizeof(Cell), Cell());
  }

  void Keep(const RayCell& place, uint32_t layer, const Result& result) {
    if (layer < layerCount)
      At(Column(place), Row(place), layer) = {place.sample.facet, place.lastRow, result};
  }

  // Whether agree(a, b, c, d) holds for the cell and those to its left, above and between the two, which have
  // to show the same facet.
  template <class Agree>
  bool Agrees(const RayCell& place, uint32_t layer, Agree agree) {
    const int32_t column = Column(place), row = Row(place);
    if (column == 0 || layer >= layerCount) return false;
    const Cell &own = At(column, row, layer), &left = At(column - 1, row, layer),
               &above = At(column, row - 1, layer), &corner = At(column - 1, row - 1, layer);
    const auto fits = [&](const Cell& cell, int32_t cellRow) {
      return cell.facet == place.sample.facet && cell.row == cellRow;
    };
    return fits(left, place.lastRow) && fits(above, place.lastRow - place.size) &&
           fits(corner, place.lastRow - place.size) &&
           agree(own.result, left.result, above.result, corner.result);
  }

 private:
  static constexpr int32_t kRows = 4;
  struct Cell {
    const FacetRec* facet = nullptr;
    int32_t row = 0;  // of its last sample
    Result result;
  };

  static int32_t Column(const RayCell& place) {
    return (place.lastColumn - place.sample.rasterRect.left) / place.size;
  }
  static int32_t Row(const RayCell& place) {
    return (place.lastRow - place.sample.rasterRect.top) / place.size;
  }
  Cell& At(int32_t column, int32_t row, uint32_t layer) {
    return cells[(uint64_t(row & (kRows - 1)) * uint64_t(width) + uint64_t(column)) * layerCount + layer];
  }

  Cell* cells = nullptr;
  int32_t width = 0;
  uint32_t layerCount = 0;
};

// Whether in each channel the least of four colours is at least that share of the greatest.
inline bool AreAlike(float share, const Color3& a, const Color3& b, const Color3& c, const Color3& d) {
  const auto alike = [&](float Color3::*channel) {
    const auto [least, most] = std::minmax(
        {std::fabs(a.*channel), std::fabs(b.*channel), std::fabs(c.*channel), std::fabs(d.*channel)});
    return least >= share * most;
  };
  return alike(&Color3::red) && alike(&Color3::green) && alike(&Color3::blue);
}

}  // namespace engine
