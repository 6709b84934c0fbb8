#pragma once

#include <algorithm>
#include <span>

#include "common/byte_order.h"
#include "engine/media/texel_formats.h"

// From rows of channels in 16 bits to the texels of formats without light beyond white.
namespace engine {

enum Channel { kRed, kGreen, kBlue, kAlpha };

// Repeats the bits, so that the brightest value stays the brightest.
inline uint16_t WidenTo16Bits(uint32_t value, int bits) {
  value <<= 16 - bits;
  for (; bits < 16; bits *= 2) value |= value >> bits;
  return uint16_t(value);
}

// In the order of a texel's bytes.
inline std::span<const Channel> ChannelsOf(uint32_t depthCode) {
  static constexpr Channel kChannels[] = {kAlpha, kRed, kGreen, kBlue};
  switch (depthCode) {
    case 16:
      return std::span(kChannels).subspan(1, 1);
    case 33:
      return std::span(kChannels).first(2);
    case 48:
      return std::span(kChannels).subspan(1);
    default:
      return kChannels;
  }
}

// `rowOf` gives the values of a channel, which are stored before it is asked for the next.
template <class RowOf>
void StoreTexels(uint32_t depthCode, uint8_t* texels, RowOf rowOf) {
  const uint32_t step = BytesPerPixel(depthCode);
  for (const Channel channel : ChannelsOf(depthCode)) {
    uint8_t* to = texels;
    for (const uint16_t value : rowOf(channel)) {
      if (depthCode == 32) {
        *to = uint8_t(value >> 8);
      } else {
        StoreBigEndian(to, value);
      }
      to += step;
    }
    texels += depthCode == 32 ? 1 : 2;
  }
}

}  // namespace engine
