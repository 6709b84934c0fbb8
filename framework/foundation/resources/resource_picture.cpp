#include "framework/foundation/resources/resource_picture.h"

#include "common/pict_instructions.h"
#include "framework/foundation/pictures/stored_pixels.h"

// Beside the usual ones.
static constexpr PictSkip kSkips[] = {
    {0x0C, 0x0C, 4, 0},   {0x11, 0x11, 1, 0},   {0x17, 0x19, 0, 0},     {0x24, 0x27, 2, 2},
    {0x2C, 0x2C, 5, 1},   {0x2D, 0x2D, 10, 0},  {0x2E, 0x2E, 8, 0},     {0x2F, 0x2F, 2, 2},
    {0x78, 0x7F, 0, 0},   {0x88, 0x8F, 0, 0},   {0x92, 0x97, 2, 2},     {0x9C, 0x9F, 2, 2},
    {0xA2, 0xAF, 2, 2},   {0xB0, 0xCF, 0, 0},   {0xD0, 0xFE, 4, 4},     {0x100, 0x100, 2, 0},
    {0x1FF, 0x1FF, 2, 0}, {0x2FF, 0x2FF, 2, 0}, {0x8000, 0x80FF, 0, 0}, {0x8100, 0xFFFF, 4, 4},
};

// Regions and polygons begin with their size, which counts itself.
static constexpr bool IsShape(uint32_t opcode) {
  return opcode == 0x01 || (opcode >= 0x70 && opcode <= 0x77) || (opcode >= 0x80 && opcode <= 0x87);
}
static void SkipShape(ByteReader& in) {
  const auto size = in.Read<uint16_t>();
  CheckStored(size >= 2);
  in.Take(size - 2u);
}

// ---- Pixels ----

//   0x90   bits or palette indexes   0x98   the same, packed   0x9A   colours behind an address
// and each plus 1 when a region follows that masks it.
static constexpr bool DrawsPixels(uint32_t opcode) {
  return (opcode & ~1u) == 0x90 || (opcode & ~3u) == 0x98;
}
static constexpr bool IsPattern(uint32_t opcode) { return opcode >= 0x12 && opcode <= 0x14; }

static PictPixelMap::Storage StorageOf(uint32_t opcode, const PictPixelMap& map) {
  using enum PictPixelMap::Storage;
  constexpr uint32_t kNeverPackedBelow = 8;  // bytes in a row
  if (map.rowBytes < kNeverPackedBelow) return plain;
  if (!map.isPixelMap) return (opcode & ~1u) == 0x98 ? packed : plain;
  const bool hasChannels = map.pixelBits == 32;
  if (map.packType == 1) return plain;
  if (map.packType == 2) return hasChannels ? threeBytes : plain;
  return hasChannels && map.packType != 3 ? planes : packed;
}

static void SkipRows(const PictPixelMap& map, ByteReader& in) {
  for (int32_t y = 0; y < map.Height() && !in.HasFailed(); ++y) TakePictRow(map, in);
}

static void ReadPixels(uint32_t opcode, ByteReader& in, const Rect16& frame, ImageBuffer& image) {
  constexpr uint16_t kCopy = 0, kDitherCopy = 64;
  PictPixelMap map;
  const bool hasAddress = opcode >= 0x9A;
  if (hasAddress) in.Read<uint32_t>();
  ReadPixelMap(in, map, true);
  map.storage = StorageOf(opcode, map);
  if (!hasAddress && map.isPixelMap && map.pixelBits <= 8) ReadColorTable(in, ColorOrder::asStored, map);

  ReadRect16(in);  // the part that is drawn; all is, and in its own size
  const Rect16 target = ReadRect16(in);
  const auto mode = in.Read<uint16_t>();
  const bool isMasked = opcode & 1;
  if (isMasked) SkipShape(in);
  if (isMasked || (mode != kCopy && mode != kDitherCopy)) return SkipRows(map, in);
  DrawPixelMap(map, in, image, target.left - frame.left, target.top - frame.top, target.bottom - target.top);
}

static void SkipPattern(uint32_t opcode, ByteReader& in) {
  constexpr uint16_t kOneColor = 2;
  if (in.Read<uint16_t>() == kOneColor) {
    in.Take(14);
    return;
  }
  in.Take(12);  // bits, address
  PictPixelMap map;
  ReadPixelMap(in, map, true);
  map.storage = StorageOf(opcode, map);
  SkipColorTable(in);
  SkipRows(map, in);
}

// ---- Instructions ----

static void ReadInstruction(uint32_t opcode, ByteReader& in, const Rect16& frame, ImageBuffer& image) {
  if (IsShape(opcode)) {
    SkipShape(in);
  } else if (IsPattern(opcode)) {
    SkipPattern(opcode, in);
  } else if (DrawsPixels(opcode)) {
    ReadPixels(opcode, in, frame, image);
  } else if (!SkipPictInstruction(kSkips, opcode, in)) {
    in.Take(opcode >> 7);  // future ones tell their size
  }
}

void ReadPicture(Bytes resource, ImageBuffer& image) {
  constexpr uint32_t kSecondVersion = 0x001102FF, kEnd = 0xFF;
  ByteReader in(resource);
  in.Read<uint16_t>();
  const Rect16 frame = ReadRect16(in);
  const auto version = in.Read<uint32_t>();
  CheckStored(!in.HasFailed());
  if (version != kSecondVersion) return;

  SetStoredBounds(image, BoundsOf(frame));
  for (uint32_t opcode; (opcode = in.Read<uint16_t>()) != kEnd;) {
    ReadInstruction(opcode, in, frame, image);
    if (in.Position() % 2 != 0) in.Read<uint8_t>();
    CheckStored(!in.HasFailed());
  }
}
