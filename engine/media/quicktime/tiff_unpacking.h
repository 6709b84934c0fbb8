#pragma once

#include "engine/media/quicktime/tiff_picture.h"

namespace engine {

// The strips and tiles of a picture, unpacked one after the other.
class TiffPart {
 public:
  explicit TiffPart(const TiffPicture& picture) : tiff(picture) {}

  bool Unpack(uint64_t index, int32_t rowCount);  // false when it is damaged
  std::span<const uint16_t> Row(int32_t row);     // its samples, valid until the next call

 private:
  const TiffPicture& tiff;
  const uint64_t rowBytes = (uint64_t(tiff.partWidth) * tiff.SamplesInPart() * tiff.colors.bits + 7) / 8;
  const uint8_t* rows = nullptr;
  std::vector<uint8_t> unpacked, mirrored;  // unless the rows lie in the file as they are
  std::vector<uint16_t> samples;
};

}  // namespace engine
