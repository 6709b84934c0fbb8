#include "engine/lighting/indirect_light/refined_window.h"

#include "engine/lighting/indirect_light/block_refinement.h"
#include "engine/lighting/indirect_light/edge_smoothing.h"

namespace engine {

constexpr int32_t kBlocks = 3;  // on the window's side

static void LookAroundEvery(int32_t distance, const GiPlace& window, LookAround lookAround) {
  const int32_t size = kBlocks * gi.grid.spacing;
  for (int32_t row = 0; row <= size; row += distance) {
    for (int32_t column = 0; column <= size; column += distance) {
      if (GiSample* sample = SampleAt(window + GiPlace{column, row})) lookAround(*sample);
    }
  }
}

template <class Visit>
static void ForEachRawBlock(const GiPlace& window, Visit visit) {
  const int32_t spacing = gi.grid.spacing;
  for (int32_t row = 0; row < kBlocks; ++row) {
    for (int32_t column = 0; column < kBlocks; ++column) {
      const GiPlace corner = window + GiPlace{column, row} * spacing;
      GiCell& cell = gi.grid.At(corner.column, corner.row);
      if (!cell.isRefined) visit(corner, cell);
    }
  }
}

void GillPrepareWindow(const GiPlace& cell, LookAround lookAround) {
  const int32_t spacing = gi.grid.spacing;  // a power of two
  const GiPlace block{cell.column & -spacing, cell.row & -spacing};
  GiCell& corner = gi.grid.At(block.column, block.row);
  if (corner.isFinished) return;

  const GiPlace window = block + GiPlace{-spacing, -spacing};
  if (gi.grid.looksEverywhere) {
    LookAroundEvery(1, window, lookAround);
  } else {
    LookAroundEvery(spacing, window, lookAround);
    ForEachRawBlock(window, [&](const GiPlace& corner, GiCell&) { GillRefineEdges(corner, lookAround); });
    ForEachRawBlock(window, [&](const GiPlace& corner, GiCell& raw) {
      GillRefineBlock(corner, spacing, lookAround);
      raw.isRefined = true;
    });
  }
  GillSmoothEdges(block, lookAround);
  corner.isFinished = true;
}

}  // namespace engine
