#include "framework/desktop/pixel_rows.h"

#include "framework/foundation/pictures/pixel_math.h"

namespace desktop {

// ---- Shades ----

static uint32_t Lightness(uint32_t color) {  // of the nearest grey
  return ((color & 0xFF) + (color >> 8 & 0xFF) + (color >> 16 & 0xFF) + 1) / 3;
}

uint8_t StoredGrey(uint32_t color) { return uint8_t(255 - Lightness(color)); }
bool IsLight(uint32_t color) { return Lightness(color) >= 128; }

static uint32_t ColorOfGrey(uint8_t stored) { return kAlphaBits | uint32_t(255 - stored) * 0x010101; }
static uint32_t ColorOfBit(bool bit) { return bit ? ~0u : kAlphaBits; }

// ---- Rows ----

std::span<const uint32_t> ReadColors(const ImageBuffer& picture, int32_t row, int32_t left, int32_t count,
                                     PixelRow::Room& room) {
  if (picture.GetDepth() == 32) return {picture.Row<uint32_t>(row) + left, size_t(count)};
  room.resize(size_t(count));
  const uint8_t* stored = picture.Row<uint8_t>(row);
  for (int32_t x = 0; x < count; ++x) {
    room[size_t(x)] =
        picture.GetDepth() == 8 ? ColorOfGrey(stored[left + x]) : ColorOfBit(GetPixelBit(stored, left + x));
  }
  return room;
}

PixelRow::PixelRow(ImageBuffer& picture, int32_t row, int32_t left, int32_t count, Room& room)
    : picture(picture), row(row), left(left) {
  if (picture.GetDepth() == 32) {
    colors = {picture.Row<uint32_t>(row) + left, size_t(count)};
  } else {
    ReadColors(picture, row, left, count, room);
    colors = room;
  }
}

void PixelRow::Store() {
  if (picture.GetDepth() == 32) return;
  uint8_t* stored = picture.Row<uint8_t>(row);
  for (int32_t x = left; const uint32_t color : colors) {
    if (picture.GetDepth() == 8) stored[x] = StoredGrey(color);
    if (picture.GetDepth() == 1) SetPixelBit(stored, x, IsLight(color));
    ++x;
  }
}

}  // namespace desktop
