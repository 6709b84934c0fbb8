#include "engine/media/pict_bitmap.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/runtime/color_word.h"
#include "engine/runtime/map_progress.h"

namespace engine {

PictResult ReadPictRegion(ByteReader& in, Rect& region) {
  constexpr uint32_t kRectangle = 10;
  const auto size = in.Read<uint16_t>();
  region = in.ReadRect();
  if (in.HasFailed() || size < kRectangle) return PictResult::damaged;
  return size == kRectangle ? PictResult::done : PictResult::unknown;
}

namespace {

// How the pixels are stored.
struct Bitmap {
  Rect bounds, source, target;
  uint32_t rowBytes = 0;
  uint32_t pixelBits = 1;
  uint32_t packType = 0;      // of colours: 1 not packed, 2 without their unused byte, 0, 3 and 4 packed
  uint32_t channelCount = 1;  // of colours of 32 bits: 4 with alpha
  bool isPacked = false;
  std::array<ColorARGB, 256> palette = {ColorARGB{0, 255, 255, 255}};  // white, then black

  bool HasPlanes() const { return pixelBits == 32 && isPacked; }
  uint32_t PixelBytes() const { return packType == 2 ? 3 : 4; }  // of unpacked colours of 32 bits
  // Of an unpacked row.
  uint64_t RowSize() const {
    if (HasPlanes()) return uint64_t(bounds.width) * channelCount;
    return pixelBits == 32 && packType == 2 ? uint64_t(bounds.width) * PixelBytes() : rowBytes;
  }
  // The part of it that holds pixels.
  uint64_t PixelSize() const {
    return pixelBits == 32 ? RowSize() : (uint64_t(bounds.width) * pixelBits + 7) / 8;
  }
};

bool ReadPalette(ByteReader& in, Bitmap& bitmap) {
  constexpr uint16_t kInOrder = 0x8000;  // the entries' own numbers mean nothing
  in.Read<uint32_t>();
  const auto flags = in.Read<uint16_t>();
  const uint32_t count = in.Read<uint16_t>() + 1u;
  if (count > bitmap.palette.size()) return false;
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t number = in.Read<uint16_t>(), index = flags & kInOrder ? i : number;
    if (index >= bitmap.palette.size()) return false;
    const auto readChannel = [&] { return uint8_t(in.Read<uint16_t>() >> 8); };
    ColorARGB& color = bitmap.palette[index];
    color.red = readChannel();
    color.green = readChannel();
    color.blue = readChannel();
  }
  return true;
}

bool ReadBitmapHeader(uint32_t opcode, ByteReader& in, Bitmap& bitmap) {
  constexpr uint16_t kPixelMap = 0x8000;  // more than black and white
  const bool isDirect = opcode >= 0x9A;
  if (isDirect) in.Read<uint32_t>();
  const auto rowBytes = in.Read<uint16_t>();
  bitmap.rowBytes = rowBytes & ~kPixelMap;
  bitmap.bounds = in.ReadRect();
  if (rowBytes & kPixelMap) {
    in.Read<uint16_t>();
    bitmap.packType = in.Read<uint16_t>();
    in.Take(14);  // size, resolution, kind of pixels
    bitmap.pixelBits = in.Read<uint16_t>();
    bitmap.channelCount = in.Read<uint16_t>();
    in.Take(14);
    if (!isDirect && !ReadPalette(in, bitmap)) return false;
  }
  constexpr uint32_t kNeverPackedBelow = 8;  // bytes in a row
  const bool asksForPacking = isDirect ? bitmap.packType != 1 && bitmap.packType != 2 : opcode >= 0x98;
  bitmap.isPacked = asksForPacking && bitmap.rowBytes >= kNeverPackedBelow;
  return true;
}

bool IsSound(const Bitmap& bitmap, bool isDirect) {
  const uint32_t bits = bitmap.pixelBits;
  const bool hasKnownBits =
      isDirect ? bits == 16 || bits == 32 : bits == 1 || bits == 2 || bits == 4 || bits == 8;
  const bool hasKnownChannels = bits != 32 || bitmap.channelCount == 3 || bitmap.channelCount == 4;
  return hasKnownBits && hasKnownChannels && bitmap.bounds.width > 0 && bitmap.bounds.height > 0 &&
         uint64_t(bitmap.bounds.width) * bits <= uint64_t(bitmap.rowBytes) * 8;
}

// ---- Rows ----

// Packets of a count and that many units to copy, or, with a negative count, of one unit to repeat. Some
// programs leave out what only fills up the row.
bool UnpackBits(Bytes packed, uint32_t unitSize, std::span<uint8_t> row, size_t pixelSize) {
  size_t at = 0;
  while (at < row.size()) {
    if (packed.empty()) return at >= pixelSize;
    const auto code = int8_t(packed[0]);
    packed = packed.subspan(1);
    if (code == -128) continue;
    const size_t size = (code < 0 ? 1 - code : code + 1) * unitSize;
    const size_t stored = code < 0 ? unitSize : size;
    if (stored > packed.size() || size > row.size() - at) return false;
    for (size_t i = 0; i < size; ++i, ++at) row[at] = i < stored ? packed[i] : row[at - unitSize];
    packed = packed.subspan(stored);
  }
  return true;
}

Bytes TakePackedRow(const Bitmap& bitmap, ByteReader& in) {
  constexpr uint32_t kMostForByte = 250;
  if (bitmap.rowBytes > kMostForByte) return in.Take(in.Read<uint16_t>());
  // Some programs count short rows in 16 bits too. No packed row has 0 bytes.
  const auto count = in.Read<uint8_t>();
  return in.Take(count != 0 ? count : in.Read<uint8_t>());
}

bool ReadRow(const Bitmap& bitmap, ByteReader& in, std::span<uint8_t> row) {
  if (bitmap.isPacked) {
    const uint32_t unitSize = bitmap.pixelBits == 16 ? 2 : 1;
    return UnpackBits(TakePackedRow(bitmap, in), unitSize, row, bitmap.PixelSize());
  }
  const Bytes stored = in.Take(row.size());
  std::ranges::copy(stored, row.begin());
  return !stored.empty();
}

ColorARGB ColorOf16Bits(uint32_t value) {  // 5 for each channel
  const auto widen = [](uint32_t bits) { return uint8_t((bits & 31) << 3 | (bits & 31) >> 2); };
  return {0, widen(value >> 10), widen(value >> 5), widen(value)};
}

void ColorsOfRow(const Bitmap& bitmap, const uint8_t* row, std::span<ColorARGB> colors) {
  const size_t width = colors.size();
  const uint32_t bits = bitmap.pixelBits;
  if (bits == 16) {
    for (size_t i = 0; i < width; ++i) colors[i] = ColorOf16Bits(LoadBigEndian<uint16_t>(row + 2 * i));
  } else if (bits == 32) {
    const size_t pixelStep = bitmap.HasPlanes() ? 1 : bitmap.PixelBytes();
    const size_t channelStep = bitmap.HasPlanes() ? width : 1;
    const bool hasAlpha = bitmap.channelCount == 4 && bitmap.packType != 2;
    const bool startsWithAlpha = bitmap.HasPlanes() ? hasAlpha : bitmap.packType != 2;
    const uint8_t* red = row + (startsWithAlpha ? channelStep : 0);
    for (size_t i = 0; i < width; ++i, red += pixelStep) {
      colors[i] = {hasAlpha ? row[i * pixelStep] : uint8_t(0), red[0], red[channelStep],
                   red[2 * channelStep]};
    }
  } else {
    for (size_t i = 0; i < width; ++i) {
      const size_t bit = i * bits;
      colors[i] = bitmap.palette[row[bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1)];
    }
  }
}

}  // namespace

PictResult DrawPictBitmap(uint32_t opcode, ByteReader& in, PictCanvas& canvas) {
  Bitmap bitmap;
  if (!ReadBitmapHeader(opcode, in, bitmap)) return PictResult::damaged;
  bitmap.source = in.ReadRect();
  bitmap.target = in.ReadRect();
  in.Read<uint16_t>();  // how to mix with what is there; pictures that are only pixels have no need of it
  if (opcode & 1) {
    Rect mask;
    const PictResult result = ReadPictRegion(in, mask);
    if (result != PictResult::done) return result;
    if (UnionRect(mask, bitmap.target) != mask) return PictResult::unknown;
  }
  if (in.HasFailed() || !IsSound(bitmap, opcode >= 0x9A)) return PictResult::damaged;

  OffsetRect(bitmap.source, -bitmap.bounds.left, -bitmap.bounds.top);
  std::vector<uint8_t> row(bitmap.RowSize());
  std::vector<ColorARGB> colors(bitmap.bounds.width);
  for (int32_t y = 0; y < bitmap.bounds.height; ++y) {
    if (!ReadRow(bitmap, in, row)) return PictResult::damaged;
    ColorsOfRow(bitmap, row.data(), colors);
    if (!canvas.DrawRow(bitmap.source, bitmap.target, y, colors)) return PictResult::damaged;
    if (!RfrmMapProgress(double(y + 1) / bitmap.bounds.height)) return PictResult::damaged;
  }
  return PictResult::done;
}

}  // namespace engine
