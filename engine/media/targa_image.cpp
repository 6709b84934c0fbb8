#include <algorithm>
#include <array>

#include "common/byte_order.h"
#include "engine/media/iff_tga_images.h"
#include "engine/media/picture_file.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/run_coding.h"

// A header of 18 bytes, an id of any text, a palette, and the pixels. Colours are words here: alpha in the
// high byte, then red, green and blue. Files store those from the low byte on.
namespace engine {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;

struct TargaHeader {
  static constexpr int64_t kSize = 18;

  uint8_t idLength, paletteType, imageType;
  uint16_t firstIndex, paletteLength;
  uint8_t paletteBits;
  uint16_t width, height;
  uint8_t pixelBits, descriptor;

  // 1 a palette, 2 colours, 3 greys; 8 more for packets of runs.
  bool IsKnown() const {
    const int kind = imageType & ~8;
    return kind == 2 || ((kind == 1 || kind == 3) && pixelBits == 8);
  }
  bool InRuns() const { return (imageType & 8) != 0; }
  bool FromTop() const { return (descriptor & 32) != 0; }

  // The fewest bytes that can hold the pixels: a packet has up to 128 of them.
  int64_t SmallestSize() const {
    const int64_t count = int64_t{width} * height, pixelBytes = (pixelBits + 7) / 8;
    return InRuns() ? (count + 127) / 128 * (1 + pixelBytes) : count * pixelBytes;
  }
};

TargaHeader ParseTargaHeader(FileSpec* file) {
  TargaHeader header;
  header.idLength = BfioReadByte(file);
  header.paletteType = BfioReadByte(file);
  header.imageType = BfioReadByte(file);
  header.firstIndex = BfioReadShortLE(file);
  header.paletteLength = BfioReadShortLE(file);
  header.paletteBits = BfioReadByte(file);
  BfioSkip(file, 4);  // where the picture lies on the screen
  header.width = BfioReadShortLE(file);
  header.height = BfioReadShortLE(file);
  header.pixelBits = BfioReadByte(file);
  header.descriptor = BfioReadByte(file);
  return header;
}

// Five bits for each channel; `widen` brings them to eight.
template <class Widen>
uint32_t ColorOf15Bits(uint32_t bits, Widen widen) {
  return kOpaque | widen(bits >> 10 & 31) << 16 | widen(bits >> 5 & 31) << 8 | widen(bits & 31);
}

using TargaPalette = std::array<uint32_t, 256>;  // by the value of a pixel

uint32_t ReadTargaPaletteColor(FileSpec* file, uint8_t bits) {
  switch (bits) {
    case 8:
      return kOpaque | BfioReadByte(file) * 0x010101u;
    case 15:
    case 16:
      return ColorOf15Bits(BfioReadShortLE(file), [](uint32_t channel) { return channel * 255 / 31; });
    default:
      return kOpaque | BfioReadInt(file, -bits / 8);
  }
}

// Without a palette pixels are greys; beyond it they are black.
bool ReadTargaColorMap(FileSpec* file, const TargaHeader& header, TargaPalette& palette) {
  for (uint32_t i = 0; i < palette.size(); ++i) palette[i] = kOpaque | i * 0x010101;
  if (header.paletteType == 0) return true;
  if (header.paletteType != 1 || header.paletteLength > 256 || header.firstIndex >= header.paletteLength) {
    return false;
  }
  constexpr uint8_t kKnownBits[] = {0, 8, 15, 16, 24, 32};
  if (std::ranges::find(kKnownBits, header.paletteBits) == std::end(kKnownBits)) return false;
  if (header.paletteBits == 0) return true;
  palette.fill(kOpaque);
  for (uint32_t i = 0; i < header.paletteLength; ++i) {
    const uint32_t color = ReadTargaPaletteColor(file, header.paletteBits);
    if (header.firstIndex + i < palette.size()) palette[header.firstIndex + i] = color;
  }
  return true;
}

// Rows go up from the bottom unless the header says otherwise.
template <class ColorOfUnit>
bool ReadTargaPixels(FileSpec* file, const TargaHeader& header, const PictureInfo& info, uint8_t* pixels,
                     NextUnit* nextUnit, ColorOfUnit colorOfUnit) {
  for (int32_t row = 0; row < info.height; ++row) {
    if (!header.InRuns()) file->buffer->run.count = INT32_MAX;
    uint8_t* pixel = pixels + info.RowBytes() * (header.FromTop() ? row : info.height - 1 - row);
    for (int32_t column = 0; column < info.width; ++column, pixel += 4) {
      StoreBigEndian(pixel, colorOfUnit(nextUnit(file)));
    }
    if (!RfrmMapProgress(double(row + 1) / info.height)) return false;
  }
  return true;
}

}  // namespace

bool ReadTargaHeader(FileSpec* file, PictureInfo& info) {
  return ReadPictureFile(file, [&] {
    const TargaHeader header = ParseTargaHeader(file);
    info = {.width = header.width, .height = header.height, .hasAlpha = header.pixelBits == 32};
    if (header.SmallestSize() > BfioGetLength(file) - TargaHeader::kSize) info = {};
    return true;
  });
}

bool ReadTargaBody(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  return ReadPictureFile(file, [&] {
    const TargaHeader header = ParseTargaHeader(file);
    BfioSkip(file, header.idLength);
    TargaPalette palette;
    if (!header.IsKnown() || !ReadTargaColorMap(file, header, palette)) return false;
    const auto read = [&](NextUnit* nextUnit, auto colorOfUnit) {
      return ReadTargaPixels(file, header, info, pixels, nextUnit, colorOfUnit);
    };
    switch (header.pixelBits) {
      case 8:
        return read(NextTargaValue8, [&](uint32_t value) { return palette[value]; });
      case 15:
      case 16:
        return read(NextTargaValue16, [](uint32_t bits) {
          return ColorOf15Bits(bits, [](uint32_t channel) { return channel << 3 | channel >> 2; });
        });
      case 24:
        return read(NextTargaValue24, [](uint32_t unit) { return kOpaque | unit >> 8; });
      case 32:
        return read(NextTargaValue32, [](uint32_t unit) { return unit; });
      default:
        return false;
    }
  });
}

}  // namespace engine
