#include "engine/maps/pages/paged_rectangle.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "common/four_char_code.h"
#include "engine/maps/map_records.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

using Bytes = std::unique_ptr<uint8_t[], decltype(&EngineFree)>;

Bytes NewBytes(uint64_t size) { return {static_cast<uint8_t*>(EngineAlloc(size)), EngineFree}; }

void ReportNoMemory(uint64_t size) { ReportOutOfMemory(FourCC("TCNV"), 20, size); }

// Visits what a rectangle shares with a row of tiles, in pieces of texels that are neighbours both among the
// rectangle's pixels and in a page. Pages are counted from the rectangle's first column of tiles.
template <class Visit>
void VisitPieces(const Rect& rect, const TexelFormat& format, int64_t tileRow, Visit visit) {
  const int64_t tileRows = format.tileRows, tileWidth = format.tileWidth;
  const int64_t firstTile = rect.left / tileWidth;
  const int64_t top = std::max<int64_t>(rect.top, tileRow * tileRows);
  const int64_t bottom = std::min<int64_t>(rect.bottom, (tileRow + 1) * tileRows);
  for (int64_t y = top; y < bottom; ++y) {
    for (int64_t x = rect.left, end; x < rect.right; x = end) {
      end = std::min<int64_t>(rect.right, (x / tileWidth + 1) * tileWidth);
      const int64_t pixel = (y - rect.top) * (rect.right - rect.left) + (x - rect.left);
      const int64_t page = x / tileWidth - firstTile;
      visit(pixel * format.bytes,
            page * kPageSize + y % tileRows * format.tileRowBytes + x % tileWidth * format.bytes,
            (end - x) * format.bytes);
    }
  }
}

// Pages that are not in memory come with as few reads as possible.
bool CopyPages(const PageDesc* pages, uint32_t count, uint8_t* to) {
  const auto isInFile = [](const PageDesc& page) {
    return !page.frame && !(page.offset & PageDesc::kNeverWritten);
  };
  for (const PageDesc *page = pages, *end = pages + count, *next; page != end; page = next) {
    next = std::find_if_not(page, end, isInFile);
    if (next != page) {
      if (!CacbReadPages(page->FileOffset(), to, uint32_t(next - page))) return false;
    } else if (++next; page->frame) {
      std::memcpy(to, page->frame->data, kPageSize);
    } else {
      std::memset(to, 0, kPageSize);
    }
    to += (next - page) * kPageSize;
  }
  return true;
}

}  // namespace

uint8_t* TcnvReadRect(const MapImageRec& image, uint32_t face, const Rect* part) {
  const CachedMapRec& map = *image.cachedMap;
  if (errors.AbortFlag || !map.pages[face]) return nullptr;
  const Rect rect = part ? *part : map.imageRect;
  const TexelFormat format = TexelFormatOf(map.depthCode);
  const uint32_t firstTile = rect.left / format.tileWidth;
  const uint32_t tileCount = (rect.right - 1) / format.tileWidth + 1 - firstTile;
  const uint64_t pixelBytes =
      uint64_t(rect.right - rect.left) * uint64_t(rect.bottom - rect.top) * format.bytes;
  const uint64_t tileBytes = uint64_t{tileCount} * kPageSize;

  Bytes pixels = NewBytes(pixelBytes);
  const Bytes tiles = NewBytes(tileBytes);
  if (!pixels || !tiles) {
    ReportNoMemory(std::max(pixelBytes, tileBytes));
    return nullptr;
  }
  const uint32_t lastRow = (rect.bottom - 1) / format.tileRows;
  for (uint32_t row = rect.top / format.tileRows; row <= lastRow; ++row) {
    const PageDesc* pages = map.pages[face] + uint64_t{row} * map.tilesAcross + firstTile;
    if (!CopyPages(pages, tileCount, tiles.get())) return nullptr;
    VisitPieces(rect, format, row, [&](int64_t inPixels, int64_t inTiles, int64_t count) {
      std::memcpy(pixels.get() + inPixels, tiles.get() + inTiles, size_t(count));
    });
  }
  return pixels.release();
}

bool TcnvWriteRect(const MapImageRec& image, uint32_t face, const uint8_t* pixels) {
  const CachedMapRec& map = *image.cachedMap;
  const TexelFormat format = TexelFormatOf(map.depthCode);
  const uint64_t tileBytes = uint64_t{map.tilesAcross} * kPageSize;
  const Bytes tiles = NewBytes(tileBytes);
  if (!tiles) {
    ReportNoMemory(tileBytes);
    return false;
  }
  std::memset(tiles.get(), 0, tileBytes);
  PageDesc* pages = map.pages[face];
  for (uint32_t row = 0; row * format.tileRows < uint32_t(map.imageRect.bottom); ++row) {
    VisitPieces(map.imageRect, format, row, [&](int64_t inPixels, int64_t inTiles, int64_t count) {
      std::memcpy(tiles.get() + inTiles, pixels + inPixels, size_t(count));
    });
    if (!CheckHostCallback()) return false;
    if (!CacbWritePages(pages->FileOffset(), tiles.get(), map.tilesAcross)) return false;
    for (const PageDesc* end = pages + map.tilesAcross; pages != end; ++pages) {
      if (pages->frame) CacbDropFrame(pages->frame);
      pages->offset = pages->FileOffset();
    }
  }
  return true;
}

}  // namespace engine
