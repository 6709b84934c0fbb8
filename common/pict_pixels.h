#pragma once

#include <array>

#include "common/byte_reader.h"
#include "common/rect16.h"

// Grids of pixels as PICT files and the picture resources of the same system store them.

Rect16 ReadRect16(ByteReader& in);

struct PictColor {
  uint8_t alpha = 0, red = 0, green = 0, blue = 0;
};
PictColor ReadRGB48(ByteReader& in);  // only the high bytes count

struct PictPixelMap {
  enum class Storage {
    plain,       // rows as they lie in memory
    threeBytes,  // colours of 32 bits without their unused byte
    packed,      // rows in packets, after their size
    planes,      // the same; first one channel of a row, then the next
  };

  uint32_t rowBytes = 0;    // of a row in memory
  bool isPixelMap = false;  // otherwise black and white, without a colour table
  Rect16 bounds;
  uint32_t packType = 0;
  uint32_t pixelBits = 1;
  uint32_t channelCount = 1;  // of colours of 32 bits: 4 with alpha
  uint32_t tableOffset = 0;   // of the colour table, where it doesn't follow
  Storage storage = Storage::plain;
  std::array<PictColor, 256> palette = {PictColor{0, 255, 255, 255}};  // white, then black

  int32_t Width() const { return bounds.right - bounds.left; }
  int32_t Height() const { return bounds.bottom - bounds.top; }
  bool HasAlpha() const { return pixelBits == 32 && channelCount == 4 && storage != Storage::threeBytes; }
  bool HasKnownPixels() const;  // not empty either, and rows hold them

  size_t RowSize() const;    // of a row that is not packed, or no longer
  size_t PixelSize() const;  // the part of it that holds pixels
};

// The start of a header, behind the address, and the rest, which only pixel maps have.
void ReadPictBounds(ByteReader& in, PictPixelMap& map);
void ReadPictFormat(ByteReader& in, PictPixelMap& map);

// The next row as it is stored; nothing when it is not there.
Bytes TakePictRow(const PictPixelMap& map, ByteReader& in);

// Answers how many bytes the stored row has; packets may hold more than the row that they are unpacked into,
// or less. 0 when it is damaged.
size_t UnpackPictRow(const PictPixelMap& map, Bytes stored, std::span<uint8_t> row);

// One colour for each pixel of the map's width. Without an alpha channel alpha is 0.
void ConvertPictRow(const PictPixelMap& map, const uint8_t* row, std::span<PictColor> colors);
