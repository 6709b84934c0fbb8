#include "engine/raytracing/tree/split_choice.h"

#include <bit>

namespace engine {

static double Point::*LongestAxis(const SpaceBox& box) {
  const Point size = box.Size();
  if (size.x >= size.y && size.x >= size.z) return &Point::x;
  return size.y >= size.z ? &Point::y : &Point::z;
}

// Just beside what is used, where that leaves more than a quarter of the cell empty.
static bool CutBeside(const SpaceBox& used, const SpaceBox& cell, Split& split) {
#pragma GCC unroll 3
  for (const auto axis : kCoordinates) {
    const double low = cell.minimum.*axis, high = cell.maximum.*axis;
    const double quarter = (high - low) / 4;
    if (used.minimum.*axis - low > quarter) {
      split = {axis, used.minimum.*axis - kCellMargin, 1};
      return true;
    }
    if (high - used.maximum.*axis > quarter) {
      split = {axis, used.maximum.*axis + kCellMargin, 0};
      return true;
    }
  }
  return false;
}

static bool CutEmptySpace(FacetNumbers facets, const SpaceBox* boxes, const SpaceBox& cell, Split& split) {
  SpaceBox used;
  bool isCut = false;
  ForEachBatch(facets, [&](FacetNumbers batch) {
    for (const uint32_t facet : batch) used.Include(boxes[facet]);
    return isCut = CutBeside(used, cell, split);
  });
  return isCut;
}

// The middle, but in long cells the median of the facets' upper ends, or the edge of a dense cluster.
static double ChoosePosition(FacetNumbers facets, const SpaceBox* boxes, const SpaceBox& cell,
                             double Point::*axis) {
  constexpr uint32_t kBins = 63;
  const Point size = cell.Size();
  const double low = cell.minimum.*axis, middle = (low + cell.maximum.*axis) / 2;
  if (2 * std::min({size.x, size.y, size.z}) > size.*axis) return middle;

  const double width = size.*axis / kBins;
  uint32_t bins[kBins + 1] = {};  // the last one for the facets that end elsewhere
  uint64_t filled = 0;            // a bit for each bin
  ForEachBatch(facets, [&](FacetNumbers batch) {
    for (const uint32_t facet : batch) {
      const double place = (boxes[facet].maximum.*axis - low) / width;
      const uint32_t bin = place > 0 ? uint32_t(std::min<double>(place, kBins)) : kBins;
      ++bins[bin];
      filled |= uint64_t{1} << bin;
    }
    return true;
  });
  const size_t counted = facets.size() - bins[kBins];
  if (2 * counted < facets.size()) return middle;

  for (uint32_t before = 0;; filled &= filled - 1) {
    const auto i = uint32_t(std::countr_zero(filled));
    if (i > kBins / 3 && bins[i] > before) return low + (i - 0.001) * width;
    before += bins[i];
    if (before > counted / 2) return low + (i + 0.5) * width;
  }
}

Split ChooseSplit(FacetNumbers facets, const SpaceBox* boxes, const SpaceBox& cell) {
  if (Split split; CutEmptySpace(facets, boxes, cell, split)) return split;
  const auto axis = LongestAxis(cell);
  return {axis, ChoosePosition(facets, boxes, cell, axis)};
}

}  // namespace engine
