#pragma once

#include "common/byte_reader.h"
#include "engine/media/stored_colors.h"

namespace engine {

// Numbers that stand side by side in a file.
struct TiffNumbers {
  Bytes bytes;
  size_t size = 1;  // of each
  bool isBigEndian = false;

  uint64_t Count() const { return bytes.size() / size; }
  uint64_t At(uint64_t index) const;
};

enum class TiffPacking : uint64_t {
  none = 1,
  faxRows = 2,
  fax3 = 3,
  fax4 = 4,
  lzw = 5,
  jpeg = 7,
  deflate = 8,
  runs = 32773,
  oldDeflate = 32946,
};

// The first picture of a TIFF file. It is cut into parts: strips of rows, or tiles.
struct TiffPicture {
  Bytes file;
  int32_t width = 0, height = 0;
  StoredColors colors;
  int samples = 1;                 // of a pixel; there may be more than those of colour and alpha
  bool isBigEndian = false;        // samples of 16 bits
  bool startsWithLowBits = false;  // every byte
  bool hasDifferences = false;     // from pixel to pixel of a row, in place of samples
  bool hasVideoColors = false;     // a brightness and two differences from it
  bool hasVideoBlack = false;      // whose brightness is not 0

  TiffPacking packing = TiffPacking::none;
  Bytes jpegTables;

  bool hasPlanes = false;  // the first samples of all pixels have parts, then the second ones...
  bool hasTiles = false;
  int32_t partWidth = 0, partHeight = 0;  // the last strip may have less, while tiles go on beyond the edge
  TiffNumbers partPlaces, partSizes;

  // The library's decoder knows the ways of fax machines, and those of video to leave out colours.
  bool IsForLibrary() const;
  int SamplesInPart() const { return hasPlanes ? 1 : samples; }
  uint64_t PartsAcross() const { return uint64_t(width - 1) / partWidth + 1; }
  uint64_t PartsDown() const { return uint64_t(height - 1) / partHeight + 1; }
  Bytes Part(uint64_t index) const;  // packed; empty when it is missing
};

// False when it is of a kind that is not read.
bool DescribeTiff(Bytes file, TiffPicture& picture);

}  // namespace engine
