#include "engine/media/pict_bitmap.h"

#include <algorithm>
#include <vector>

#include "common/pict_pixels.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/rectangles.h"

namespace engine {

Rect ReadPictRect(ByteReader& in) { return RectFromRect16(ReadRect16(in)); }

PictResult ReadPictRegion(ByteReader& in, Rect& region) {
  constexpr uint32_t kRectangle = 10;
  const auto size = in.Read<uint16_t>();
  region = ReadPictRect(in);
  if (in.HasFailed() || size < kRectangle) return PictResult::damaged;
  return size == kRectangle ? PictResult::done : PictResult::unknown;
}

namespace {

struct Bitmap : PictPixelMap {
  Rect source, target;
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
    bitmap.palette[index] = ReadRGB48(in);
  }
  return true;
}

constexpr bool IsDirect(uint32_t opcode) { return opcode >= 0x9A; }

PictPixelMap::Storage StorageOf(const Bitmap& bitmap, uint32_t opcode) {
  using enum PictPixelMap::Storage;
  constexpr uint32_t kNeverPackedBelow = 8;  // bytes in a row
  if (IsDirect(opcode) && bitmap.packType == 2 && bitmap.pixelBits == 32) return threeBytes;
  const bool asksForPacking =
      IsDirect(opcode) ? bitmap.packType != 1 && bitmap.packType != 2 : opcode >= 0x98;
  if (!asksForPacking || bitmap.rowBytes < kNeverPackedBelow) return plain;
  return bitmap.pixelBits == 32 ? planes : packed;
}

bool ReadBitmapHeader(uint32_t opcode, ByteReader& in, Bitmap& bitmap) {
  if (IsDirect(opcode)) in.Read<uint32_t>();
  ReadPictBounds(in, bitmap);
  if (bitmap.isPixelMap) {
    ReadPictFormat(in, bitmap);
    if (!IsDirect(opcode) && !ReadPalette(in, bitmap)) return false;
  }
  bitmap.storage = StorageOf(bitmap, opcode);
  return true;
}

// Some programs leave out what only fills up a row.
bool ReadRow(const Bitmap& bitmap, ByteReader& in, std::span<uint8_t> row) {
  const size_t size = UnpackPictRow(bitmap, TakePictRow(bitmap, in), row);
  return size >= bitmap.PixelSize() && size <= row.size();
}

}  // namespace

PictResult DrawPictBitmap(uint32_t opcode, ByteReader& in, PictCanvas& canvas) {
  Bitmap bitmap;
  if (!ReadBitmapHeader(opcode, in, bitmap)) return PictResult::damaged;
  bitmap.source = ReadPictRect(in);
  bitmap.target = ReadPictRect(in);
  in.Read<uint16_t>();  // how to mix with what is there; pictures that are only pixels have no need of it
  if (opcode & 1) {
    Rect mask;
    const PictResult result = ReadPictRegion(in, mask);
    if (result != PictResult::done) return result;
    if (UnionRect(mask, bitmap.target) != mask) return PictResult::unknown;
  }
  const bool hasColors = bitmap.pixelBits > 8;
  if (in.HasFailed() || !bitmap.HasKnownPixels() || hasColors != IsDirect(opcode)) return PictResult::damaged;

  OffsetRect(bitmap.source, -bitmap.bounds.left, -bitmap.bounds.top);
  std::vector<uint8_t> row(bitmap.RowSize());
  std::vector<PictColor> stored(bitmap.Width());
  std::vector<ColorARGB> colors(stored.size());
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    if (!ReadRow(bitmap, in, row)) return PictResult::damaged;
    ConvertPictRow(bitmap, row.data(), stored);
    std::ranges::transform(stored, colors.begin(), std::bit_cast<ColorARGB, PictColor>);
    if (!canvas.DrawRow(bitmap.source, bitmap.target, y, colors)) return PictResult::damaged;
    if (!RfrmMapProgress(double(y + 1) / bitmap.Height())) return PictResult::damaged;
  }
  return PictResult::done;
}

}  // namespace engine
