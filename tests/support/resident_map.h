#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

#include "engine/maps/map_records.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/media/texel_formats.h"

namespace engine {

// A map image whose pages are all in memory, without a cache. Texels are given as they are stored, rows from
// the top; all faces have the same size.
class ResidentMap {
 public:
  ResidentMap(uint32_t depthCode, int32_t width, int32_t height, uint32_t faceCount = 1) {
    const TexelFormat format = TexelFormatOf(depthCode);
    image.depthCode = depthCode;
    image.faceCount = faceCount;
    image.imageRect = image.cropRect = {0, 0, height, width, width, height};
    image.width = float(width);
    image.height = float(height);
    image.tilesAcross = (width + format.tileWidth - 1) / format.tileWidth;
    const uint32_t pageCount = image.tilesAcross * ((height + format.tileRows - 1) / format.tileRows);
    SetFilterSamples(image, 5);
    frames.resize(pageCount * faceCount);
    pages.resize(pageCount * faceCount);
    for (size_t i = 0; i < pages.size(); ++i) {
      frames[i] = std::make_unique<PageFrame>();
      std::memset(frames[i]->data, 0xEE, kPageSize);
      frames[i]->owner = &pages[i];
      pages[i] = {.frame = frames[i].get(), .stamp = UINT32_MAX};
    }
    for (uint32_t face = 0; face < faceCount; ++face) image.pages[face] = &pages[face * pageCount];
  }

  // Of a column and a row from the top.
  uint8_t* Texel(int32_t column, int32_t row, uint32_t face = 0) {
    const TexelFormat format = TexelFormatOf(image.depthCode);
    const uint32_t tile = row / format.tileRows * image.tilesAcross + column / format.tileWidth;
    return image.pages[face][tile].frame->data + row % format.tileRows * format.tileRowBytes +
           column % format.tileWidth * format.bytes;
  }

  MapImageRec image;

 private:
  std::vector<std::unique_ptr<PageFrame>> frames;
  std::vector<PageDesc> pages;
};

}  // namespace engine
