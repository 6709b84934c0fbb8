#pragma once

#include "common/byte_reader.h"
#include "engine/media/pict_canvas.h"

namespace engine {

enum class PictResult {
  done,
  unknown,  // sound as far as one can tell, but drawn in a way that is not understood here
  damaged,
};

Rect ReadPictRect(ByteReader& in);

// Regions are understood when they are rectangles.
PictResult ReadPictRegion(ByteReader& in, Rect& region);

// The instructions that draw a grid of pixels:
//   0x90   bits or palette indexes   0x98   the same, packed   0x9A   colours
// and each plus 1 when a region follows that masks it.
constexpr bool IsPictBitmap(uint32_t opcode) { return (opcode & ~1u) == 0x90 || (opcode & ~3u) == 0x98; }
PictResult DrawPictBitmap(uint32_t opcode, ByteReader& in, PictCanvas& canvas);

}  // namespace engine
