#pragma once

#include <algorithm>
#include <span>

#include "engine/raytracing/tree/space_box.h"
#include "engine/runtime/error_state.h"

namespace engine {

constexpr double kCellMargin = 1e-10;  // by which cells reach beyond their planes

using FacetNumbers = std::span<const uint32_t>;
constexpr size_t kFacetBatch = 64;

// Until visit(batch) returns false. The host gets its turn on the way, since the first cells hold all facets
// of the scene.
template <class Visit>
void ForEachBatch(FacetNumbers facets, Visit visit) {
  for (size_t first = 0; first < facets.size(); first += kFacetBatch) {
    CheckHostCallback();
    if (!visit(facets.subspan(first, std::min(kFacetBatch, facets.size() - first)))) return;
  }
}

// Where a plane divides a cell.
struct Split {
  double Point::*axis;
  double position;
  int fullSide = -1;  // that takes all facets, since the other one is empty
};

// The boxes are those of all facets, by number.
Split ChooseSplit(FacetNumbers facets, const SpaceBox* boxes, const SpaceBox& cell);

}  // namespace engine
