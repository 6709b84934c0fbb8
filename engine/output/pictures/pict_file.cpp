#include "engine/output/pictures/pict_file.h"

#include <algorithm>

#include "engine/output/pictures/output_file.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/run_coding.h"

namespace engine {

constexpr int64_t kStart = 512;  // the bytes before it are for other programs
constexpr int64_t kLongSizePosition = 528;
constexpr uint32_t kResolution = 72 << 16;

// Of a row that is not packed. Rows of palette indexes and bits end on a word.
static int64_t RowBytes(const PictFormat& format) {
  const int64_t width = format.width;
  if (format.depth == 1) return (width + 15) / 16 * 2;
  if (format.depth == 8) return (width + 1) / 2 * 2;
  return width * (format.depth == 16 ? 2 : 4);
}

// ---- The header ----

static void WriteBounds(FileSpec* file, int32_t width, int32_t height) {
  BfioWriteShorts(file, {0, 0, uint16_t(height), uint16_t(width)});
}

static void WritePalette(FileSpec* file, const PictFormat& format) {
  const uint16_t last = format.depth == 1 ? 1 : 255;
  BfioWriteLongs(file, {0});
  BfioWriteShorts(file, {0, last});
  for (uint16_t i = 0; i <= last; ++i) {
    const auto grey = uint8_t(255 - 255 * i / last);
    const ColorARGB color = format.palette ? format.palette[i] : ColorARGB{255, grey, grey, grey};
    const auto widen = [](uint32_t channel) { return uint16_t(channel * 257); };
    BfioWriteShorts(file, {i, widen(color.red), widen(color.green), widen(color.blue)});
  }
}

static void WritePixelMap(FileSpec* file, const PictFormat& format) {
  constexpr uint16_t kPixelMap = 0x8000, kPackedIndexes = 0x98, kPackedColors = 0x9A;
  const auto depth = uint16_t(format.depth);
  const bool isIndexed = depth <= 8;
  BfioWriteShorts(file, {isIndexed ? kPackedIndexes : kPackedColors});
  if (!isIndexed) BfioWriteLongs(file, {255});
  BfioWriteShorts(file, {uint16_t(RowBytes(format) | kPixelMap)});
  WriteBounds(file, format.width, format.height);
  const uint16_t packing = isIndexed ? 0 : depth == 16 ? 3 : 4;
  BfioWriteShorts(file, {0, packing});  // after the version
  BfioWriteLongs(file, {0, kResolution, kResolution});
  // The kind of pixels, their bits, the number of channels and the bits of each.
  if (isIndexed) BfioWriteShorts(file, {0, depth, 1, depth});
  if (depth == 16) BfioWriteShorts(file, {16, 16, 3, 5});
  if (depth > 16) BfioWriteShorts(file, {16, 32, uint16_t(depth / 8), 8});
  BfioWriteLongs(file, {0, 0, 0});
  if (isIndexed) WritePalette(file, format);
}

void BeginPictDrawing(FileSpec* file, int32_t width, int32_t height) {
  constexpr uint16_t kClip = 1, kRegionSize = 10;
  if (!BfioCreateWrite(file)) return;
  BfioWriteZeros(file, kStart);
  BfioWriteShorts(file, {0});
  WriteBounds(file, width, height);
  BfioWriteShorts(file, {0x0011, 0x02FF, 0x0C00});
  BfioWriteLongs(file, {UINT32_MAX, 0, 0, uint32_t(width) << 16, uint32_t(height) << 16, 0});
  BfioWriteShorts(file, {kClip, kRegionSize});
  WriteBounds(file, width, height);
}

void BeginPictFile(FileSpec* file, const PictFormat& format) {
  constexpr uint16_t kDitherCopy = 64;
  if (std::max<int64_t>({RowBytes(format), format.width, format.height}) > INT16_MAX) {
    return ReportMessage(FourCC("PICT"), 1, TempPString("This picture is too large for a PICT file: "), file);
  }
  BeginPictDrawing(file, format.width, format.height);
  WritePixelMap(file, format);
  WriteBounds(file, format.width, format.height);  // where the pixels come from, and where they go
  WriteBounds(file, format.width, format.height);
  BfioWriteShorts(file, {kDitherCopy});
}

// ---- Rows ----

static void PutByte(FileSpec* file, uint32_t value, int32_t count) {
  for (; count > 0; --count) BfioWriteByte(file, uint8_t(value));
}
static void PutShort(FileSpec* file, uint32_t value, int32_t count) {
  for (; count > 0; --count) BfioWriteShort(file, uint16_t(value));
}

// A part of a row whose packets are its own.
template <class UnitAt>
static void PutPart(FileSpec* file, PutUnits& put, int32_t count, UnitAt unitAt) {
  PutInRuns(file, put, count, unitAt);
  put(file, 0, 0);
}

static void PutUnitsOfRow(FileSpec* file, const PictFormat& format, const uint32_t* units, bool isPacked) {
  PutUnits& putByte = isPacked ? PutPackBits8 : PutByte;
  const int32_t width = format.width;
  if (format.depth <= 8) {
    const int32_t count = format.depth == 1 ? (width + 7) / 8 : width;
    PutPart(file, putByte, int32_t(RowBytes(format)), [=](int32_t i) { return i < count ? units[i] : 0; });
  } else if (format.depth == 16) {
    PutPart(file, isPacked ? PutPackBits16 : PutShort, width, [=](int32_t i) { return units[i]; });
  } else {
    // Packing leaves out the byte that colours without alpha do not use.
    const int32_t first = format.depth == 32 || !isPacked ? 0 : 1;
    for (int32_t channel = first; channel < 4; ++channel) {
      PutPart(file, putByte, width, [=](int32_t i) { return units[i] >> 8 * channel & 255; });
    }
  }
}

void PutPictRow(FileSpec* file, const PictFormat& format, const uint32_t* units) {
  constexpr int64_t kShortestPacked = 8, kMostForByte = 250;  // of the bytes of a row before it is packed
  if (errors.AbortFlag) return;
  const int64_t rowBytes = RowBytes(format);
  if (rowBytes < kShortestPacked) return PutUnitsOfRow(file, format, units, false);

  const int64_t countPosition = BfioWriteLength(file);
  const bool countsInByte = rowBytes <= kMostForByte;
  BfioWriteZeros(file, countsInByte ? 1 : 2);
  const int64_t start = BfioWriteLength(file);
  PutUnitsOfRow(file, format, units, true);
  const auto count = uint16_t(BfioWriteLength(file) - start);
  if (!countsInByte) return BfioWriteShortAt(file, count, countPosition);
  const auto byte = uint8_t(count);
  BfioWriteAt(file, &byte, 1, countPosition);
}

// ---- The end ----

void EndPictFile(FileSpec* file) {
  constexpr uint16_t kEnd = 0xFF;
  if (!file->open) return;
  if (BfioWriteLength(file) % 2 != 0) BfioWriteByte(file, 0);
  BfioWriteShort(file, kEnd);
  const auto size = uint32_t(BfioWriteLength(file) - kStart);
  BfioWriteShortAt(file, uint16_t(size), kStart);
  BfioWriteLongAt(file, size, kLongSizePosition);
  CloseOutputFile(file);
}

}  // namespace engine
