#include "framework/foundation/pictures/stored_pixels.h"

#include <vector>

void SetStoredBounds(ImageBuffer& image, const FWRect& bounds, uint64_t mostPixels) {
  const int32_t width = bounds.Width(), height = bounds.Height();
  CheckStored(width >= 0 && width <= INT16_MAX && height >= 0 && height <= INT16_MAX);
  CheckStored(uint64_t(width) * uint64_t(height) <= mostPixels);
  image.SetBounds(bounds);
  CheckStored(image.HasBitmap() || bounds.IsEmpty());
}

// ---- Pixel maps ----

void ReadPixelMap(ByteReader& in, PictPixelMap& map, bool mayBeBitmap) {
  constexpr uint32_t kFlag = 0x4000;  // belongs to the size only in rows that need it
  ReadPictBounds(in, map);
  if (map.isPixelMap || !mayBeBitmap) ReadPictFormat(in, map);
  if (map.channelCount != 4) map.channelCount = 3;
  const uint64_t smallRow = map.rowBytes & ~kFlag;
  if (smallRow * 8 >= uint64_t(std::max(map.Width(), 0)) * map.pixelBits) map.rowBytes = uint32_t(smallRow);
}

static int32_t ReadColorCount(ByteReader& in) {
  in.Take(6);  // seed, flags
  return int16_t(in.Read<uint16_t>() + 1);
}

void ReadColorTable(ByteReader& in, ColorOrder order, PictPixelMap& map) {
  const uint32_t bits = map.pixelBits;
  const bool hasIndexes = bits == 1 || bits == 2 || bits == 4 || bits == 8;
  if (!hasIndexes) FWReportAssertion("", "DiskImage", 1851);
  const int32_t tableSize = hasIndexes ? 1 << bits : 0;
  map.palette = {};
  const int32_t count = ReadColorCount(in);
  for (int32_t i = 0; i < count; ++i) {
    const int32_t number = in.Read<uint16_t>(), index = order == ColorOrder::byNumber ? number : i;
    const PictColor color = ReadRGB48(in);
    if (index < tableSize) map.palette[size_t(index)] = color;
  }
}

void SkipColorTable(ByteReader& in) {
  constexpr uint32_t kEntrySize = 8;
  in.Take(uint32_t(std::max(ReadColorCount(in), 0)) * kEntrySize);
}

void DrawPixelMap(const PictPixelMap& map, ByteReader& in, ImageBuffer& image, int32_t left, int32_t top,
                  int32_t rowCount) {
  CheckStored(!in.HasFailed() && map.HasKnownPixels());
  std::vector<uint8_t> row(map.RowSize());
  std::vector<PictColor> colors(size_t(map.Width()));
  const int32_t first = std::max(0, -left), last = std::min(map.Width(), image.GetWidth() - left);
  for (int32_t i = 0; i < map.Height(); ++i) {
    const Bytes stored = TakePictRow(map, in);
    CheckStored(!in.HasFailed());
    if (i >= rowCount || top + i < 0 || top + i >= image.GetHeight() || first >= last) continue;

    const size_t size = UnpackPictRow(map, stored, row);
    CheckStored(size != 0);
    std::fill(row.begin() + ptrdiff_t(std::min(size, row.size())), row.end(), 0);
    ConvertPictRow(map, row.data(), colors);
    uint32_t* pixels = image.Row<uint32_t>(top + i);
    for (int32_t x = first; x < last; ++x) {
      const PictColor color = colors[size_t(x)];
      pixels[left + x] = PixelOf(color, map.HasAlpha() ? color.alpha : 255);
    }
  }
}

void ApplyMask(Bytes mask, size_t rowBytes, ImageBuffer& image) {
  const auto width = size_t(image.GetWidth()), height = size_t(image.GetHeight());
  CheckStored(rowBytes * 8 >= width && mask.size() >= rowBytes * height);
  for (size_t y = 0; y < height; ++y) {
    for (size_t x = 0; x < width; ++x) {
      const bool isOpaque = mask[y * rowBytes + x / 8] << x % 8 & 0x80;
      uint32_t& pixel = image.Row<uint32_t>(int32_t(y))[x];
      pixel = (pixel & 0xFFFFFF) | (isOpaque ? 0xFF000000 : 0);
    }
  }
}
