#include "engine/media/stored_colors.h"

namespace engine {

PictureInfo StoredColors::Describe(int32_t width, int32_t height) const {
  PictureInfo info = {.width = width, .height = height, .hasAlpha = alpha != StoredAlpha::none};
  if (bits > 8 && model != ColorModel::palette)
    info.depthCode = DepthCodeOfWords(model == ColorModel::grey, info.hasAlpha);
  return info;
}

void ReadSamples(const uint8_t* bytes, int bits, bool isBigEndian, std::span<uint16_t> samples) {
  if (bits == 8) {
    std::copy_n(bytes, samples.size(), samples.begin());
  } else if (bits == 16) {
    for (uint16_t& sample : samples) {
      sample = isBigEndian ? LoadBigEndian<uint16_t>(bytes) : LoadLittleEndian<uint16_t>(bytes);
      bytes += 2;
    }
  } else {
    uint32_t loaded = 0;
    int loadedBits = 0;
    for (uint16_t& sample : samples) {
      for (; loadedBits < bits; loadedBits += 8) loaded = loaded << 8 | *bytes++;
      loadedBits -= bits;
      sample = uint16_t(loaded >> loadedBits & ((1u << bits) - 1));
    }
  }
}

// Gives each value what `combine` makes of it and its neighbour in the other row.
template <class Function>
static void Combine(std::vector<uint16_t>& row, const std::vector<uint16_t>& other, Function combine) {
  std::ranges::transform(row, other, row.begin(), combine);
}

StoredRow::StoredRow(const StoredColors& colors, int32_t width) : stored(colors) {
  for (std::vector<uint16_t>& row : rows) row.resize(width, 0xFFFF);
}

std::span<uint16_t> StoredRow::Samples(int index) {
  if (index == stored.ColorSamples()) return rows[kAlpha];
  return rows[index == 3 ? kBlack : index];
}

void StoredRow::LookUpColors() {
  for (size_t i = 0; i < rows[0].size(); ++i) {
    const std::array<uint16_t, 3>& color = stored.palette[rows[0][i]];
    for (size_t channel = 0; channel < color.size(); ++channel) rows[channel][i] = color[channel];
  }
}

void StoredRow::Store(uint32_t depthCode, uint8_t* texels) {
  const std::span<std::vector<uint16_t>> colors(rows.data(), stored.model == ColorModel::grey ? 1 : 3);
  const uint32_t highest = (1u << stored.bits) - 1;
  for (int i = 0; stored.highIsDark && i < stored.ColorSamples(); ++i) {
    for (uint16_t& sample : Samples(i)) sample = uint16_t(highest - sample);
  }
  const auto widen = [&](std::vector<uint16_t>& row) {
    for (uint16_t& sample : row) sample = WidenTo16Bits(sample, stored.bits);
  };
  if (stored.alpha != StoredAlpha::none) widen(rows[kAlpha]);
  if (stored.model == ColorModel::palette) LookUpColors();
  for (std::vector<uint16_t>& color : colors) {
    if (stored.model == ColorModel::cmyk) {
      // Both tell by now how much light the inks leave.
      Combine(color, rows[kBlack], [=](uint32_t ink, uint32_t black) { return ink * black / highest; });
    }
    if (stored.model != ColorModel::palette) widen(color);
    if (stored.alpha == StoredAlpha::multiplied) {
      Combine(color, rows[kAlpha], [](uint32_t value, uint32_t alpha) {
        return alpha == 0 ? value : std::min(value, alpha) * 0xFFFF / alpha;
      });
    }
  }
  StoreTexels(depthCode, texels, [&](size_t channel) -> const std::vector<uint16_t>& {
    return channel == kAlpha ? rows[kAlpha] : colors[std::min(channel, colors.size() - 1)];
  });
}

}  // namespace engine
