#include "engine/maps/frame_memory.h"

#include <algorithm>

#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

uint64_t MostMemoryOfPages() { return std::max(HeapFreeBudget() / 2, HeapGetStats().budget / 10); }

// Two rows of so many are rendered twice.
static constexpr int32_t kRowsOfBand = 16;

uint64_t MemoryOfBands(uint64_t pixelRowSize) {
  const auto rows = uint64_t(std::min(frame.settings.raster.imageRect.height, kRowsOfBand));
  constexpr uint64_t kAllElse = 262144;  // that shading takes
  return std::min(HeapFreeBudget() / 2, rows * pixelRowSize + kAllElse);
}

// What prepares lights still needs some.
uint64_t MostMemoryOfSketches() { return HeapFreeBudget() / 4 * 3; }

// Higher bands would leave nothing to others, and facets would be drawn all over a memory that no cache
// holds.
void* AllocBandRows(uint64_t pixelRowSize, int32_t leastRows, int32_t& rowCount) {
  const uint64_t half = HeapFreeBudget() / 2 / pixelRowSize;
  const uint64_t least = uint64_t(leastRows) * pixelRowSize;
  uint64_t size = std::min<uint64_t>(rowCount, std::max<uint64_t>(half, kRowsOfBand)) * pixelRowSize;
  CacbSetPurgeLock(true);
  void* rows = AllocLargestBlock(least, &size);
  CacbSetPurgeLock(false);
  if (!rows) rows = EngineAlloc(size = least);
  rowCount = int32_t(size / pixelRowSize);
  return rows;
}

// ---- Whenever there is no room ----

bool CacbPurgeHook(uint64_t) {
  if (control.pool) {
    CtrlReleaseDataPool();
    return true;
  }
  return CacbGiveMemory();
}

}  // namespace engine
