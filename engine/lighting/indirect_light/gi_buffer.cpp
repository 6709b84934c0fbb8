#include "engine/lighting/indirect_light/gi_buffer.h"

#include <algorithm>
#include <memory>

#include "common/four_char_code.h"
#include "engine/lighting/indirect_light/light_gathering.h"
#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"

namespace engine {

void GillReportNoMemory(uint64_t size) { ReportOutOfMemory(FourCC("GILL"), 1, size); }

// ---- The grid ----

static int32_t CornerBefore(int32_t pixel) { return pixel & -gi.grid.spacing; }

// Columns or rows of pixels.
struct PixelSpan {
  int32_t first, end;
};

// The blocks that samples lie in, with one more on each side. Behind the last one comes a line of corners.
static PixelSpan BlocksAround(int32_t firstSample, int32_t endSample) {
  const RasterSettings& raster = frame.settings.raster;
  const int32_t spacing = gi.grid.spacing;
  const int32_t first = CornerBefore(firstSample >> raster.oversamplingShift) - spacing;
  const int32_t endPixel = (endSample + raster.sampleMask) >> raster.oversamplingShift;
  return {first, CornerBefore(endPixel) + 2 * spacing + 1};
}

static void LayOutGrid() {
  GiGrid& grid = gi.grid;
  grid.looksEverywhere = gi.settings.gridLevel == 0;
  grid.spacing = 1 << std::max(gi.settings.gridLevel, 1);

  const Rect& samples = frame.settings.raster.sampleRect;
  const PixelSpan columns = BlocksAround(samples.left, samples.right);
  const PixelSpan rows = BlocksAround(samples.top, samples.bottom);
  SetRect(grid.rect, columns.first, rows.first, columns.end, rows.end);
  const uint32_t shift = frame.settings.raster.oversamplingShift;
  grid.offsetX = float((samples.left >> shift) - columns.first);
  grid.offsetY = float((samples.top >> shift) - rows.first);
}

static bool AllocateCells() {
  GiGrid& grid = gi.grid;
  const uint64_t count = uint64_t(grid.rect.width) * uint64_t(grid.rect.height);
  grid.cells = static_cast<GiCell*>(EngineAlloc(count * sizeof(GiCell)));
  if (grid.cells) std::uninitialized_value_construct_n(grid.cells, count);
  return grid.cells;
}

bool GillBuildState() {
  const GiSettings& settings = gi.settings;
  AccumulationSetParameters(settings.diffuseFactor, settings.luminousFactor, settings.saturationFactor);
  LayOutGrid();
  return GillBuildDirections() && GillBuildFalloffTables() && AllocateCells() && gi.samples.Begin() &&
         gi.lights.Begin();
}

// ---- Samples ----

void GillStoreSample(const ShadingSampleRec& sample) {
  const Rect& rect = gi.grid.rect;
  GiCell& cell = gi.grid.At(sample.sampleColumn - rect.left, sample.sampleRow - rect.top);
  GiSample* last = nullptr;
  for (uint32_t number = cell.first; number != 0; number = last->next) {
    last = &gi.samples[number];
    if (last->facet == sample.facet) return;
  }
  const uint32_t added = gi.samples.Add();
  if (added == 0) return GillReportNoMemory(HeapLastRefused());
  if (last) {
    last->next = added;
  } else {
    cell.first = added;
  }
  gi.samples[added] = {{sample.facet, sample.surfacePoint, GillNormalOf(sample)}, 0, uint32_t(gi.layer)};
}

GiLight& GillLightRecordOf(GiSample& sample) {
  if (sample.light == 0) sample.light = gi.lights.Add();
  if (sample.light == 0) GillReportNoMemory(HeapLastRefused());
  return gi.lights[sample.light];
}

void GillSetReferenceSample(const ShadingSampleRec& sample) {
  gi.reference = {sample.facet, sample.sampleColumn, sample.sampleRow, sample.normal};
}

Vec3 GillNormalOf(const ShadingSampleRec& sample) {
  const GiState::Reference& reference = gi.reference;
  const bool isReference = reference.facet == sample.facet && reference.column == sample.sampleColumn &&
                           reference.row == sample.sampleRow;
  return isReference ? reference.normal : sample.baseNormal;
}

// ---- Layers ----

// The sample of a layer, or else the last one before it. False when it was the first already.
static bool BringToFront(GiCell& cell, int32_t layer) {
  const auto rank = [layer](const GiSample& sample) {
    const auto own = int32_t(sample.layer);
    return own <= layer ? own : -own;
  };
  GiSample *best = &gi.samples[cell.first], *beforeBest = nullptr;
  if (int32_t(best->layer) == layer) return false;
  for (GiSample* sample = best; sample->next != 0;) {
    GiSample* const next = &gi.samples[sample->next];
    if (rank(*next) > rank(*best)) {
      best = next;
      beforeBest = sample;
    }
    sample = next;
  }
  if (!beforeBest) return false;
  const uint32_t number = beforeBest->next;
  beforeBest->next = best->next;
  best->next = cell.first;
  cell.first = number;
  return true;
}

void GillBeginBand(const Rect& samples, int32_t layer) {
  gi.layer = layer;
  if (frame.pass.indirectLight) return;
  const GiGrid& grid = gi.grid;
  const PixelSpan rows = BlocksAround(samples.top, samples.bottom);
  const int32_t end = std::min(rows.end - grid.rect.top, grid.rect.height);
  for (int32_t row = std::max(rows.first - grid.rect.top, 0); row < end; ++row) {
    for (int32_t column = 0; column < grid.rect.width; ++column) {
      if (!BringToFront(grid.At(column, row), layer)) continue;
      GiCell& corner = grid.At(CornerBefore(column), CornerBefore(row));
      corner.isRefined = corner.isFinished = false;
    }
  }
}

}  // namespace engine
