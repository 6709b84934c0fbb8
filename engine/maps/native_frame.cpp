#include "engine/maps/native_frame.h"

#include <algorithm>

#include "engine/runtime/color_word.h"
#include "engine/runtime/run_coding.h"

namespace engine {

// ---- Headers ----

ColorARGB NativeFrame::Background() const {
  const bool exists = info.backgroundIndex < std::min<size_t>(info.paletteCount, std::size(palette));
  return exists ? palette[info.backgroundIndex] : ColorARGB{};
}

// Only the first entries can be of use.
static void ReadPalette(FileSpec* file, NativeFrame& frame) {
  constexpr int64_t kColorSize = 3;
  const int32_t kept = std::min<int32_t>(frame.info.paletteCount, std::size(frame.palette));
  for (int32_t i = 0; i < kept; ++i) {
    ColorARGB& color = frame.palette[i];
    color.alpha = 255;
    for (uint8_t* channel : {&color.red, &color.green, &color.blue}) *channel = BfioReadByte(file);
  }
  BfioSkip(file, (frame.info.paletteCount - kept) * kColorSize);
}

NativeFrame ReadNativeFrame(FileSpec* file) {
  NativeFrame frame;
  frame.info = ReadImageInfo(file);
  const Rect16& rect = frame.info.frameRect;
  frame.width = rect.right - rect.left;
  frame.height = rect.bottom - rect.top;
  ReadPalette(file, frame);
  if (errors.AbortFlag) return frame;
  frame.end = BfioTell(file) + frame.info.bodyLength;
  file->buffer->run.count = frame.info.runLengthCoded ? 0 : INT32_MAX;
  return frame;
}

// ---- Rows ----

// Each row begins with a new byte, from its high bits on.
void ReadNativeIndexes(FileSpec* file, const NativeFrame& frame, uint32_t* row) {
  const int32_t bits = frame.info.depth, perByte = 8 / bits,
                byteCount = (frame.width + perByte - 1) / perByte;
  ReadRuns8(file, row, byteCount);
  if (bits == 8) return;
  const uint32_t mask = (1u << bits) - 1;
  for (int32_t i = frame.width - 1; i >= 0; --i) {  // from the end, since the bytes lie at the row's start
    row[i] = row[i / perByte] >> (8 - bits * (i % perByte + 1)) & mask;
  }
}

// The high bits of a channel fill up its low ones, all three at once.
static uint32_t Widen16(uint32_t value) {
  const uint32_t channels = (value >> 10 & 31) << 8 | (value >> 5 & 31) << 16 | (value & 31) << 24;
  return 255 | channels << 3 | (channels >> 2 & 0x07070700);
}

void ReadNativeRow(FileSpec* file, const NativeFrame& frame, bool overBackground, uint32_t* row) {
  const auto convert = [=, end = row + frame.width](auto wordOf) { std::transform(row, end, row, wordOf); };
  if (frame.IsIndexed()) {
    ReadNativeIndexes(file, frame, row);
    convert([&](uint32_t index) { return WordOfColor(frame.palette[index]); });
  } else if (frame.BitsPerPixel() == 16) {
    ReadRuns16(file, row, frame.width);
    convert(Widen16);
  } else if (frame.BitsPerPixel() == 24) {
    ReadRuns24(file, row, frame.width);
  } else {
    ReadRuns32(file, row, frame.width);
    if (!overBackground) return;
    convert([background = frame.Background()](uint32_t word) {
      return WordOfColor(PutOverBackground(ColorOfWord(word), background));
    });
  }
}

}  // namespace engine
