#include "engine/maps/images/map_storage.h"

#include <Imath/half.h>

#include <algorithm>
#include <cstring>
#include <new>

#include "common/four_char_code.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"

namespace engine {

constexpr uint32_t kModule = FourCC("TRTN");

void AllocMapPages(CachedMapRec& map, int32_t width, int32_t height, int32_t errorNumber,
                   uint32_t moduleTag) {
  const TexelFormat format = TexelFormatOf(map.depthCode);
  const uint64_t across = (uint64_t(width) + format.tileWidth - 1) / format.tileWidth;
  const uint64_t pagesOfFace = across * ((uint64_t(height) + format.tileRows - 1) / format.tileRows);
  const uint64_t pageCount = pagesOfFace * map.faceCount, size = pagesOfFace * sizeof(PageDesc);
  SetRect(map.imageRect, 0, 0, width, height);
  map.tilesAcross = uint32_t(across);
  if (pageCount > UINT32_MAX) return ReportOutOfMemory(moduleTag, errorNumber, size);
  map.pageRun = CacbAllocRun(uint32_t(pageCount));
  for (uint32_t face = 0; face < map.faceCount && !errors.AbortFlag; ++face) {
    map.pages[face] = static_cast<PageDesc*>(CacheAlloc(size));
    if (!map.pages[face]) return ReportOutOfMemory(moduleTag, errorNumber, size);
    std::uninitialized_default_construct_n(map.pages[face], pagesOfFace);
    CacbInitPageRun(map.pages[face], map.pageRun->offset + face * pagesOfFace * kPageSize,
                    uint32_t(pagesOfFace));
  }
}

// ---- StoreMapRows ----

// The alpha of texels of four half floats, from pixels of four bytes.
static void StoreHalfAlpha(PageDesc* pages, const uint8_t* pixels, int32_t width, int32_t rowCount) {
  const TexelFormat format = TexelFormatOf(65);
  constexpr int kAlphaPlace = 6;
  for (int32_t left = 0; left < width; left += int32_t(format.tileWidth), ++pages) {
    uint8_t* page = CacbPageForWrite(*pages);
    const int32_t columns = std::min(width - left, int32_t(format.tileWidth));
    for (int32_t row = 0; row < rowCount; ++row) {
      uint8_t* texel = page + row * format.tileRowBytes + kAlphaPlace;
      const uint8_t* pixel = pixels + (uint64_t(row) * width + left) * 4;
      for (int32_t i = 0; i < columns; ++i, texel += format.bytes, pixel += 4) {
        const uint16_t alpha = half(float(*pixel) / 255).bits();
        std::memcpy(texel, &alpha, sizeof alpha);
      }
    }
  }
}

void StoreMapRows(CachedMapRec& map, uint32_t face, MapPart part, const RowSource& readRows) {
  const TexelFormat format = TexelFormatOf(map.depthCode);
  const auto [width, height] = std::pair(map.imageRect.width, map.imageRect.height);
  const auto bandRows = int32_t(format.tileRows);
  const uint64_t rowBytes = uint64_t(width) * (part == MapPart::matte ? 4 : format.bytes);
  const uint64_t size = rowBytes * format.tileRows;
  auto* rows = static_cast<uint8_t*>(EngineAlloc(size));
  if (!rows) return ReportOutOfMemory(kModule, 20, size);
  PageDesc* pages = map.pages[face];
  for (int32_t top = 0; top < height; top += bandRows, pages += map.tilesAcross) {
    const int32_t rowCount = std::min(height - top, bandRows);
    std::memset(rows, 0, size);
    readRows(rows, rowCount);
    if (errors.AbortFlag) break;
    if (part != MapPart::matte) {
      CacbStoreRows(pages, map.tilesAcross, rows, rowBytes, uint32_t(rowCount), map.depthCode);
    } else if (map.depthCode == 65) {
      StoreHalfAlpha(pages, rows, width, rowCount);
    } else {
      CacbStoreChannelRows(pages, map.tilesAcross, rows, rowBytes, uint32_t(rowCount));
    }
  }
  EngineFree(rows);
}

}  // namespace engine
