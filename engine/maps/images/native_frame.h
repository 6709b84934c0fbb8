#pragma once

#include <span>

#include "engine/scene/record_codecs.h"

// Reads pictures in the engine's own format, row by row. Its readers differ in what they accept, so they
// check the header themselves.
namespace engine {

struct NativeFrame {
  ImageInfoRec info;
  int64_t end = 0;  // in the file
  int32_t width = 0, height = 0;
  ColorARGB palette[256] = {};

  int32_t BitsPerPixel() const { return info.depth + info.alphaBits; }
  bool IsIndexed() const { return info.depth <= 8; }
  ColorARGB Background() const;  // opaque; nothing where the palette has no such entry
};

// How many frames a file has. Reports a wrong version, and with the next number that there are none.
uint32_t ReadFrameCount(FileSpec* file, uint32_t moduleTag, int32_t errorNumber);

NativeFrame ReadNativeFrame(FileSpec* file);  // up to its rows

// What a reader asks of a header; the first thing that is wrong stops the run.
struct HeaderCheck {
  bool isSound;
  int32_t errorNumber, value;
};
void ReportUnsound(FileSpec* file, uint32_t moduleTag, std::span<const HeaderCheck> checks);

// The next row of a palette's indexes.
void ReadNativeIndexes(FileSpec* file, const NativeFrame& picture, uint32_t* row);

// The next row as colour words, opaque except those of 32 bits; these go over the frame's background when the
// caller wants that.
void ReadNativeRow(FileSpec* file, const NativeFrame& picture, bool overBackground, uint32_t* row);

}  // namespace engine
