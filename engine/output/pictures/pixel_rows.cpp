#include "engine/output/pictures/pixel_rows.h"

#include <bit>

#include "common/saturated.h"
#include "engine/runtime/color_word.h"

namespace engine {

static ColorARGB OpaqueGrey(uint8_t grey) { return {255, grey, grey, grey}; }

// Rows hold long stretches of equal pixels, which are converted once.
template <class Convert>
static void ConvertPixels(uint32_t* row, int32_t count, Convert convert) {
  if (count <= 0) return;
  uint32_t last = row[0];
  uint32_t result = WordOfColor(convert(last));
  for (int32_t i = 0; i < count; ++i) {
    if (row[i] != last) {
      last = row[i];
      result = WordOfColor(convert(last));
    }
    row[i] = result;
  }
}

void CompositeOverBackground(uint32_t* row, int32_t count, ColorARGB background) {
  ConvertPixels(row, count, [=](uint32_t word) { return PutOverBackground(ColorOfWord(word), background); });
}

void GreyOverBackground(uint32_t* row, int32_t count, uint8_t background) {
  ConvertPixels(row, count, [=](uint32_t word) {
    const ColorARGB pixel = ColorOfWord(word);
    if (pixel.alpha == 0) return OpaqueGrey(background);
    const uint32_t grey = (19595 * pixel.red + 38470 * pixel.green + 7471 * pixel.blue) >> 16;
    return OpaqueGrey(pixel.alpha == 255 ? uint8_t(grey) : MixBytes(grey, background, pixel.alpha));
  });
}

void DepthToGrey(uint32_t* row, int32_t count, float minimum, float maximum) {
  const float scale = 255.99f / (maximum - minimum);
  ConvertPixels(row, count, [=](uint32_t word) {
    const auto depth = std::bit_cast<float>(word);
    if (!(depth < maximum)) return kOpaqueBlack;
    if (depth <= minimum) return kOpaqueWhite;
    return OpaqueGrey(uint8_t(255 - Saturated<uint8_t>((depth - minimum) * scale)));
  });
}

}  // namespace engine
