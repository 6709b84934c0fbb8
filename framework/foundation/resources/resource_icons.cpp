#include "framework/foundation/resources/resource_icons.h"

#include "common/four_char_code.h"
#include "framework/foundation/pictures/mac_color_tables.h"
#include "framework/foundation/pictures/stored_pixels.h"

static constexpr IconKind kIconKinds[] = {
    {FourCC("ICN#"), 32, 1, FourCC("ICN#")}, {FourCC("icl4"), 32, 4, FourCC("ICN#")},
    {FourCC("icl8"), 32, 8, FourCC("ICN#")}, {FourCC("ics#"), 16, 1, FourCC("ics#")},
    {FourCC("ics4"), 16, 4, FourCC("ics#")}, {FourCC("ics8"), 16, 8, FourCC("ics#")},
    {FourCC("icm#"), 12, 1, FourCC("icm#")}, {FourCC("icm4"), 12, 4, FourCC("icm#")},
    {FourCC("icm8"), 12, 8, FourCC("icm#")},
};

const IconKind* FindIconKind(uint32_t kind) {
  const auto* found = std::ranges::find(kIconKinds, kind, &IconKind::kind);
  return found == std::end(kIconKinds) ? nullptr : found;
}

static PictPixelMap SquareMap(int32_t size, uint32_t pixelBits) {
  PictPixelMap map;
  map.bounds = {0, 0, int16_t(size), int16_t(size)};
  map.pixelBits = pixelBits;
  map.rowBytes = uint32_t(size) * pixelBits / 8;
  return map;
}

void ReadIcon(const IconKind& kind, Bytes icon, Bytes maskIcon, ImageBuffer& image) {
  const size_t maskRowBytes = kind.size > 16 ? 4 : 2;
  PictPixelMap map = SquareMap(kind.size, kind.pixelBits);
  if (kind.pixelBits == 1) map.rowBytes = uint32_t(maskRowBytes);
  if (kind.pixelBits == 4) map.palette = MacColors16();
  if (kind.pixelBits == 8) map.palette = MacColors256();

  SetStoredBounds(image, BoundsOf(map.bounds));
  ByteReader in(icon);
  DrawPixelMap(map, in, image);
  if (maskIcon.empty()) return;
  const size_t bitmapSize = maskRowBytes * size_t(kind.size);
  CheckStored(maskIcon.size() >= bitmapSize);
  ApplyMask(maskIcon.subspan(bitmapSize), maskRowBytes, image);
}

void ReadArgbImage(Bytes resource, ImageBuffer& image) {
  ByteReader in(resource);
  const auto width = in.Read<uint32_t>(), height = in.Read<uint32_t>();
  CheckStored(!in.HasFailed() && width <= INT16_MAX && height <= INT16_MAX);
  const auto pixelOf = [](const uint8_t* unit) { return LoadBigEndian<uint32_t>(unit); };
  ReadRuns<4>(in.TakeRest(), FWRect(0, 0, int32_t(width), int32_t(height)), image, pixelOf);
}

void ReadColorIcon(Bytes resource, ImageBuffer& image) {
  ByteReader in(resource);
  PictPixelMap map;
  in.Read<uint32_t>();
  ReadPixelMap(in, map);
  in.Read<uint32_t>();
  const size_t maskRowBytes = in.Read<uint16_t>();
  in.Take(12);
  const size_t bitmapRowBytes = in.Read<uint16_t>();
  in.Take(12);
  CheckStored(!in.HasFailed());
  SetStoredBounds(image, BoundsOf(map.bounds));
  if (!image.HasBitmap()) return;

  const auto height = size_t(image.GetHeight());
  const Bytes mask = in.Take(maskRowBytes * height);
  in.Take(bitmapRowBytes * height);
  ReadColorTable(in, ColorOrder::byNumber, map);
  map.channelCount = 3;
  DrawPixelMap(map, in, image);
  ApplyMask(mask, maskRowBytes, image);
}

FWPoint ReadColorCursor(Bytes resource, ImageBuffer& image) {
  constexpr int32_t kSide = 16;
  constexpr size_t kMaskRowBytes = 2, kMaskSize = kMaskRowBytes * kSide;
  ByteReader in(resource);
  in.Take(20 + kMaskSize);  // type and places, black and white pixels
  const Bytes mask = in.Take(kMaskSize);
  FWPoint hotSpot;
  hotSpot.v = int16_t(in.Read<uint16_t>());
  hotSpot.h = int16_t(in.Read<uint16_t>());
  in.Take(12);

  PictPixelMap map;
  ReadPixelMap(in, map);
  map.rowBytes &= 0x3FFF;
  map.bounds = {0, 0, kSide, kSide};
  CheckStored(!in.HasFailed() && map.HasKnownPixels());

  // The colours follow the pixels.
  ByteReader table = in;
  table.Take(map.rowBytes * kSide);
  if (map.pixelBits <= 8) ReadColorTable(table, ColorOrder::byNumber, map);
  CheckStored(!table.HasFailed());
  SetStoredBounds(image, BoundsOf(map.bounds));
  DrawPixelMap(map, in, image);
  ApplyMask(mask, kMaskRowBytes, image);
  return hotSpot;
}

// ---- Patterns ----

// All places in the resource count from its start.
static void ReadColorPattern(Bytes resource, ImageBuffer& image) {
  constexpr size_t kHeaderSize = 28;
  const auto from = [=](size_t place) {
    CheckStored(place <= resource.size());
    return ByteReader(resource.subspan(place));
  };
  ByteReader header = from(2);
  const size_t mapPlace = header.Read<uint32_t>(), rowsPlace = header.Read<uint32_t>();

  PictPixelMap map;
  ByteReader in = from(std::max(mapPlace, kHeaderSize));
  in.Read<uint32_t>();
  ReadPixelMap(in, map);
  CheckStored(!in.HasFailed());
  SetStoredBounds(image, BoundsOf(map.bounds));
  if (!image.HasBitmap()) return;

  ByteReader table = from(map.tableOffset);
  if (map.pixelBits <= 8) ReadColorTable(table, ColorOrder::asStored, map);
  CheckStored(!table.HasFailed());
  map.channelCount = 3;
  ByteReader rows = from(rowsPlace);
  DrawPixelMap(map, rows, image);
}

void ReadPixelPattern(Bytes resource, ImageBuffer& image) {
  constexpr uint32_t kBits = 0, kPixelMap = 1, kOneColor = 2;
  constexpr int32_t kSize = 8;
  ByteReader in(resource);
  const uint32_t type = in.Read<uint16_t>();
  CheckStored(!in.HasFailed());
  if (type == kPixelMap) return ReadColorPattern(resource, image);
  if (type != kBits && type != kOneColor) return;

  in.Take(14);
  const PictPixelMap map = SquareMap(kSize, 1);
  SetStoredBounds(image, BoundsOf(map.bounds));
  if (type == kBits) return DrawPixelMap(map, in, image);
  const PictColor color = ReadRGB48(in);
  CheckStored(!in.HasFailed());
  image.Fill(FWColor(255, color.red, color.green, color.blue));
}
