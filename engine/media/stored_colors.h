#pragma once

#include <array>
#include <vector>

#include "engine/media/picture_info.h"
#include "engine/media/texel_rows.h"

namespace engine {

enum class ColorModel { grey, palette, rgb, cmyk };
enum class StoredAlpha { none, straight, multiplied };  // the last has darkened the colours

// What the samples of a pixel stand for, in files that hold them as they are. Alpha comes behind the colour.
struct StoredColors {
  ColorModel model = ColorModel::grey;
  StoredAlpha alpha = StoredAlpha::none;
  int bits = 8;                                  // of a sample, 16 at most
  bool highIsDark = false;                       // the highest sample is black, or all ink
  std::vector<std::array<uint16_t, 3>> palette;  // has an entry for every sample that is possible

  int ColorSamples() const { return model == ColorModel::cmyk ? 4 : model == ColorModel::rgb ? 3 : 1; }
  int SampleCount() const { return ColorSamples() + (alpha != StoredAlpha::none); }
  PictureInfo Describe(int32_t width, int32_t height) const;
};

// Those of less than 8 bits begin with the highest bits of each byte.
void ReadSamples(const uint8_t* bytes, int bits, bool isBigEndian, std::span<uint16_t> samples);

// A row of pixels, or a part of one.
class StoredRow {
 public:
  StoredRow(const StoredColors& colors, int32_t width);

  std::span<uint16_t> Samples(int index);  // to be filled: of each pixel the one with this index
  void Store(uint32_t depthCode, uint8_t* texels);

 private:
  static constexpr int kBlack = 4;  // behind the channels

  void LookUpColors();

  const StoredColors& stored;
  std::array<std::vector<uint16_t>, 5> rows;
};

}  // namespace engine
