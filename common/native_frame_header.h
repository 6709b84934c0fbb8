#pragma once

#include <string>

#include "common/byte_reader.h"
#include "common/rect16.h"

// Stands before each frame of the engine's own picture and animation files. The palette follows, 3 bytes an
// entry, and then the rows. Apart from the order of bytes the record lies in memory as it is stored.
struct ImageInfoRec {
  float frameTime = 0;  // seconds
  Rect16 imageRect = {};
  uint8_t depth = 0;      // bits of a pixel without its alpha
  uint8_t colorKind = 0;  // 0 direct colour, 1 palette indexes, 2 depths
  Rect16 frameRect = {};  // of the pixels that follow
  uint8_t runLengthCoded = 0;
  uint8_t alphaBits = 0;
  uint32_t bodyLength = 0;  // of the rows
  uint16_t paletteCount = 0;
  uint16_t backgroundIndex = 0;
};
static_assert(sizeof(ImageInfoRec) == 32);

ImageInfoRec DecodeImageInfo(Bytes stored);
std::string EncodeImageInfo(const ImageInfoRec& info);
