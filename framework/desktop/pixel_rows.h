#pragma once

#include <span>
#include <vector>

#include "framework/foundation/pictures/image_buffer.h"

// Colours 0xAARRGGBB of pictures of any depth.
namespace desktop {

uint8_t StoredGrey(uint32_t color);  // as pictures of 8 bits hold it
bool IsLight(uint32_t color);        // white, in a picture of 1 bit

// Part of a row of a picture. One of 32 bits is read and changed in place, others through the room that the
// caller keeps.
class PixelRow {
 public:
  using Room = std::vector<uint32_t>;

  PixelRow(ImageBuffer& picture, int32_t row, int32_t left, int32_t count, Room& room);
  std::span<uint32_t> Colors() const { return colors; }
  void Store();  // what was changed

 private:
  ImageBuffer& picture;
  const int32_t row, left;
  std::span<uint32_t> colors;
};

std::span<const uint32_t> ReadColors(const ImageBuffer& picture, int32_t row, int32_t left, int32_t count,
                                     PixelRow::Room& room);

}  // namespace desktop
