#include "engine/output/layers/layer_pages.h"

#include <cmath>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/heaps.h"

namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

// About as high as they are wide.
static void SetGrid(LayerPages& grid, const Rect& band) {
  const auto recordSize = int32_t(layerStore.recordSize);
  const auto count = [](int32_t length, int32_t step) { return (length + step - 1) / step; };
  grid.band = band;
  grid.rows = int32_t(std::sqrt(double(int32_t(kPageSize) / recordSize)));
  grid.columns = int32_t(kPageSize) / grid.rows / recordSize;
  grid.across = count(band.width, grid.columns);
  grid.down = count(band.height, grid.rows);
  grid.left = band.left;
  grid.top = band.top;
}

static bool MakeBlankPage(LayerPages& grid) {
  grid.blankPage = static_cast<uint8_t*>(EngineAlloc(kPageSize));
  if (!grid.blankPage) return false;
  for (int32_t i = 0; i < grid.rows * grid.columns; ++i)
    std::memcpy(grid.blankPage + int64_t(i) * layerStore.recordSize, layerStore.blankRecord,
                layerStore.recordSize);
  return true;
}

bool BeginLayerPages(const Rect& band) {
  FreeLayerPages();
  LayerPages& grid = layerPages;
  SetGrid(grid, band);
  const auto pageCount = uint64_t(grid.across) * uint64_t(grid.down);
  const uint64_t size = pageCount * sizeof(PageDesc);
  if (pageCount <= INT32_MAX) grid.pages = static_cast<PageDesc*>(EngineAlloc(size));
  if (!grid.pages || !MakeBlankPage(grid)) {
    ReportOutOfMemory(kTag, 1, size);
    return false;
  }
  grid.run = CacbAllocRun(uint32_t(pageCount));
  if (!grid.run) return false;
  CacbInitPageRun(grid.pages, grid.run->offset, uint32_t(pageCount));
  return true;
}

void FreeLayerPages() {
  LayerPages& grid = layerPages;
  if (grid.run) {
    for (int32_t i = 0; i < grid.across * grid.down; ++i) {
      if (grid.pages[i].frame) CacbDropFrame(grid.pages[i].frame);
    }
    CacbFreeRun(grid.run);
  }
  EngineFree(grid.pages);
  EngineFree(grid.blankPage);
  grid = LayerPages();
}

const uint8_t* LayerPageBytes(int32_t page) {
  PageDesc& desc = layerPages.pages[page];
  return desc.offset & PageDesc::kNeverWritten ? layerPages.blankPage : CacbPageBytes(desc);
}

uint8_t* LayerPageForWrite(int32_t page) {
  PageDesc& desc = layerPages.pages[page];
  if (desc.offset & PageDesc::kNeverWritten) {
    CacbMapFrame(desc);
    std::memcpy(desc.frame->data, layerPages.blankPage, kPageSize);
  }
  return CacbPageForWrite(desc);
}

static int64_t PlaceOf(int32_t columnInPage, int32_t rowInPage) {
  return (int64_t(rowInPage) * layerPages.columns + columnInPage) * layerStore.recordSize;
}

int64_t PlaceInLayerPage(int32_t column, int32_t row) {
  const LayerPages& grid = layerPages;
  return PlaceOf((column - grid.band.left) % grid.columns, (row - grid.band.top) % grid.rows);
}

static void TurnToPageOf(int32_t column, int32_t row) {
  LayerPages& grid = layerPages;
  const int32_t x = (column - grid.band.left) / grid.columns, y = (row - grid.band.top) / grid.rows;
  grid.page = y * grid.across + x;
  grid.left = grid.band.left + x * grid.columns;
  grid.top = grid.band.top + y * grid.rows;
}

// In its page, which becomes the current one.
static int64_t FindRecord(int32_t column, int32_t row) {
  const LayerPages& grid = layerPages;
  const auto isIn = [](int32_t place, int32_t start, int32_t count) {
    return uint32_t(place - start) < uint32_t(count);
  };
  if (!isIn(column, grid.left, grid.columns) || !isIn(row, grid.top, grid.rows)) TurnToPageOf(column, row);
  return PlaceOf(column - grid.left, row - grid.top);
}

const uint8_t* LayerRecordAt(int32_t column, int32_t row) {
  const int64_t place = FindRecord(column, row);
  return LayerPageBytes(layerPages.page) + place;
}

uint8_t* LayerRecordForWrite(int32_t column, int32_t row) {
  const int64_t place = FindRecord(column, row);
  return LayerPageForWrite(layerPages.page) + place;
}

}  // namespace engine
