#pragma once

#include <cstdint>

#include "engine/media/texel_formats.h"

namespace engine {

// What a reader of a foreign format finds out before it reads the pixels. Each reader comes as two functions:
// one that tells whether a file is of its kind and describes it, without a size when the file is too short
// for its pixels, and one that fills a cleared buffer of height rows, each width × BytesPerPixel(depthCode)
// bytes, the top row first.
struct PictureInfo {
  int32_t width = 0, height = 0;
  uint32_t depthCode = 32;
  bool hasAlpha = true;  // depth 32: without it readers set every alpha to 255
  bool isMovie = false;  // another picture at each time

  // Pictures of no size, and those whose bytes could not be counted, are refused.
  bool IsValid() const {
    return width > 0 && height > 0 && BytesPerPixel(depthCode) != 0 &&
           RowBytes() <= UINT64_MAX / uint32_t(height);
  }
  uint64_t RowBytes() const { return uint64_t(width) * BytesPerPixel(depthCode); }
  uint64_t Size() const { return RowBytes() * uint64_t(height); }
};

// Gives every pixel its brightest channel as alpha. Depth 32.
void AlphaFromMaxRGB(const PictureInfo& info, uint8_t* pixels);

}  // namespace engine
