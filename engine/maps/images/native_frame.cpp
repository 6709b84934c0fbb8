#include "engine/maps/images/native_frame.h"

#include <algorithm>

#include "engine/runtime/color_word.h"
#include "engine/runtime/run_coding.h"

namespace engine {

// ---- Headers ----

uint32_t ReadFrameCount(FileSpec* file, uint32_t moduleTag, int32_t errorNumber) {
  constexpr uint16_t kVersion = 5;
  const auto [version, frameCount] = ReadShortLong(file);
  if (version != kVersion) ReportInternalError(moduleTag, errorNumber, version, file);
  if (frameCount == 0) ReportInternalError(moduleTag, errorNumber + 1, 0, file);
  return frameCount;
}

void ReportUnsound(FileSpec* file, uint32_t moduleTag, std::span<const HeaderCheck> checks) {
  for (const auto& [isSound, errorNumber, value] : checks) {
    if (!isSound) return ReportInternalError(moduleTag, errorNumber, value, file);
  }
}

ColorARGB NativeFrame::Background() const {
  const bool exists = info.backgroundIndex < std::min<size_t>(info.paletteCount, std::size(palette));
  return exists ? palette[info.backgroundIndex] : ColorARGB{};
}

// Only the first entries can be of use.
static void ReadPalette(FileSpec* file, NativeFrame& picture) {
  constexpr int64_t kColorSize = 3;
  const int32_t kept = std::min<int32_t>(picture.info.paletteCount, std::size(picture.palette));
  for (int32_t i = 0; i < kept; ++i) {
    ColorARGB& color = picture.palette[i];
    color.alpha = 255;
    for (uint8_t* channel : {&color.red, &color.green, &color.blue}) *channel = BfioReadByte(file);
  }
  BfioSkip(file, (picture.info.paletteCount - kept) * kColorSize);
}

NativeFrame ReadNativeFrame(FileSpec* file) {
  NativeFrame picture;
  picture.info = ReadImageInfo(file);
  const Rect16& rect = picture.info.frameRect;
  picture.width = rect.right - rect.left;
  picture.height = rect.bottom - rect.top;
  ReadPalette(file, picture);
  if (errors.AbortFlag) return picture;
  picture.end = BfioTell(file) + picture.info.bodyLength;
  file->buffer->run.count = picture.info.runLengthCoded ? 0 : INT32_MAX;
  return picture;
}

// ---- Rows ----

// Each row begins with a new byte, from its high bits on.
void ReadNativeIndexes(FileSpec* file, const NativeFrame& picture, uint32_t* row) {
  const int32_t bits = picture.info.depth, perByte = 8 / bits,
                byteCount = (picture.width + perByte - 1) / perByte;
  ReadRuns8(file, row, byteCount);
  if (bits == 8) return;
  const uint32_t mask = (1u << bits) - 1;
  for (int32_t i = picture.width - 1; i >= 0; --i) {  // from the end, since the bytes lie at the row's start
    row[i] = row[i / perByte] >> (8 - bits * (i % perByte + 1)) & mask;
  }
}

// The high bits of a channel fill up its low ones, all three at once.
static uint32_t Widen16(uint32_t value) {
  const uint32_t channels = (value >> 10 & 31) << 8 | (value >> 5 & 31) << 16 | (value & 31) << 24;
  return 255 | channels << 3 | (channels >> 2 & 0x07070700);
}

void ReadNativeRow(FileSpec* file, const NativeFrame& picture, bool overBackground, uint32_t* row) {
  const auto convert = [=, end = row + picture.width](auto wordOf) { std::transform(row, end, row, wordOf); };
  if (picture.IsIndexed()) {
    ReadNativeIndexes(file, picture, row);
    convert([&](uint32_t index) { return WordOfColor(picture.palette[index]); });
  } else if (picture.BitsPerPixel() == 16) {
    ReadRuns16(file, row, picture.width);
    convert(Widen16);
  } else if (picture.BitsPerPixel() == 24) {
    ReadRuns24(file, row, picture.width);
  } else {
    ReadRuns32(file, row, picture.width);
    if (!overBackground) return;
    convert([background = picture.Background()](uint32_t word) {
      return WordOfColor(PutOverBackground(ColorOfWord(word), background));
    });
  }
}

}  // namespace engine
