#pragma once

#include <algorithm>

#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/rectangles.h"

// The records that the samples of a band have in the layers. They lie in pages of the cache, so that memory
// does not limit them; a page holds those of a small rectangle of samples.
namespace engine {

struct LayerPages {
  Rect band;                      // in samples
  int32_t rows = 0, columns = 0;  // of samples in a page
  int32_t across = 0, down = 0;   // pages of the band
  PageRun* run = nullptr;
  PageDesc* pages = nullptr;
  uint8_t* blankPage = nullptr;  // stands for pages that nobody has written to

  // The page of the record asked for last: samples come by the neighbourhood.
  int32_t page = 0, left = 0, top = 0;
};
inline LayerPages layerPages;

// For a new band, all of whose samples are blank. False when the run stops.
bool BeginLayerPages(const Rect& band);
void FreeLayerPages();
inline bool HasLayerPages() { return layerPages.run; }

// Bytes of a page are good until the next page is asked for.
const uint8_t* LayerPageBytes(int32_t page);
uint8_t* LayerPageForWrite(int32_t page);

const uint8_t* LayerRecordAt(int32_t column, int32_t row);
uint8_t* LayerRecordForWrite(int32_t column, int32_t row);

// Calls visit(samples, page) for the part of each page that belongs to a rectangle of the band, with the
// page's number. PlaceInLayerPage tells where the part's rows begin in its bytes. False when the run stops.
template <class Visit>
bool ForEachLayerPage(const Rect& part, Visit visit) {
  const LayerPages& grid = layerPages;
  const auto first = [](int32_t from, int32_t start, int32_t step) { return (from - start) / step; };
  for (int32_t y = first(part.top, grid.band.top, grid.rows);; ++y) {
    const int32_t top = grid.band.top + y * grid.rows;
    if (top >= part.bottom) return true;
    for (int32_t x = first(part.left, grid.band.left, grid.columns);; ++x) {
      const int32_t left = grid.band.left + x * grid.columns;
      if (left >= part.right) break;
      Rect samples;
      SetRect(samples, std::max(left, part.left), std::max(top, part.top),
              std::min(left + grid.columns, part.right), std::min(top + grid.rows, part.bottom));
      visit(samples, y * grid.across + x);
    }
    if (!CheckHostCallback()) return false;
  }
}

// Of the record at a sample, in the bytes of its page.
int64_t PlaceInLayerPage(int32_t column, int32_t row);

}  // namespace engine
