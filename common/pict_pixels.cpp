#include "common/pict_pixels.h"

#include <algorithm>

#include "common/packed_row.h"

using Storage = PictPixelMap::Storage;

Rect16 ReadRect16(ByteReader& in) {
  Rect16 rect;
  for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *side = in.Read<int16_t>();
  return rect;
}

PictColor ReadRGB48(ByteReader& in) {
  PictColor color;
  for (uint8_t* channel : {&color.red, &color.green, &color.blue}) {
    *channel = uint8_t(in.Read<uint16_t>() >> 8);
  }
  return color;
}

// ---- Headers ----

void ReadPictBounds(ByteReader& in, PictPixelMap& map) {
  constexpr uint16_t kPixelMap = 0x8000;
  const auto rowBytes = in.Read<uint16_t>();
  map.isPixelMap = (rowBytes & kPixelMap) != 0;
  map.rowBytes = rowBytes & ~kPixelMap;
  map.bounds = ReadRect16(in);
}

void ReadPictFormat(ByteReader& in, PictPixelMap& map) {
  in.Read<uint16_t>();
  map.packType = in.Read<uint16_t>();
  in.Take(14);  // size, resolution, kind of pixels
  map.pixelBits = in.Read<uint16_t>();
  map.channelCount = in.Read<uint16_t>();
  in.Take(6);  // size of a channel, of a plane
  map.tableOffset = in.Read<uint32_t>();
  in.Read<uint32_t>();
}

bool PictPixelMap::HasKnownPixels() const {
  constexpr uint32_t kKnownBits[] = {1, 2, 4, 8, 16, 32};
  const bool hasKnownChannels = pixelBits != 32 || channelCount == 3 || channelCount == 4;
  return std::ranges::count(kKnownBits, pixelBits) != 0 && hasKnownChannels && Width() > 0 && Height() > 0 &&
         uint64_t(Width()) * pixelBits <= uint64_t(rowBytes) * 8;
}

// ---- Rows ----

size_t PictPixelMap::RowSize() const {
  if (storage == Storage::planes) return size_t(Width()) * channelCount;
  return storage == Storage::threeBytes ? size_t(rowBytes) * 3 / 4 : rowBytes;
}

size_t PictPixelMap::PixelSize() const {
  if (storage == Storage::planes) return RowSize();
  return storage == Storage::threeBytes ? size_t(Width()) * 3 : (size_t(Width()) * pixelBits + 7) / 8;
}

Bytes TakePictRow(const PictPixelMap& map, ByteReader& in) {
  constexpr uint32_t kMostForByte = 250;
  if (map.storage == Storage::plain || map.storage == Storage::threeBytes) return in.Take(map.RowSize());
  if (map.rowBytes > kMostForByte) return in.Take(in.Read<uint16_t>());
  // Some programs count short rows in 16 bits too. No packed row has 0 bytes.
  const auto count = in.Read<uint8_t>();
  return in.Take(count != 0 ? count : in.Read<uint8_t>());
}

size_t UnpackPictRow(const PictPixelMap& map, Bytes stored, std::span<uint8_t> row) {
  if (map.storage == Storage::packed) return UnpackRow(stored, map.pixelBits == 16 ? 2 : 1, row);
  if (map.storage == Storage::planes) return UnpackRow(stored, 1, row);
  std::copy_n(stored.begin(), std::min(stored.size(), row.size()), row.begin());
  return stored.size();
}

static PictColor ColorOf16Bits(uint32_t value) {  // 5 for each channel
  const auto widen = [](uint32_t bits) { return uint8_t((bits & 31) << 3 | (bits & 31) >> 2); };
  return {0, widen(value >> 10), widen(value >> 5), widen(value)};
}

void ConvertPictRow(const PictPixelMap& map, const uint8_t* row, std::span<PictColor> colors) {
  const size_t width = colors.size();
  const uint32_t bits = map.pixelBits;
  if (bits == 16) {
    for (size_t i = 0; i < width; ++i) colors[i] = ColorOf16Bits(LoadBigEndian<uint16_t>(row + 2 * i));
  } else if (bits == 32) {
    const bool hasPlanes = map.storage == Storage::planes, hasAlpha = map.HasAlpha();
    const size_t pixelStep = hasPlanes ? 1 : map.storage == Storage::threeBytes ? 3 : 4;
    const size_t channelStep = hasPlanes ? width : 1;
    const bool startsWithAlpha = hasPlanes ? hasAlpha : pixelStep == 4;
    const uint8_t* red = row + (startsWithAlpha ? channelStep : 0);
    for (size_t i = 0; i < width; ++i, red += pixelStep) {
      colors[i] = {hasAlpha ? row[i * pixelStep] : uint8_t(0), red[0], red[channelStep],
                   red[2 * channelStep]};
    }
  } else {
    for (size_t i = 0; i < width; ++i) {
      const size_t bit = i * bits;
      colors[i] = map.palette[row[bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1)];
    }
  }
}
