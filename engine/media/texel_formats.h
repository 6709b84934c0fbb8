#pragma once

#include <cstdint>

// How images that are sampled store their texels. A depth code names the format:
//    8   index into a palette                        16   grey, 16 bits
//   32   alpha, red, green, blue bytes               33   alpha and grey, 16 bits each
//   34   red, green, blue bytes and their exponent   48   red, green, blue, 16 bits each
//   49   red, green, blue half floats                64   alpha, red, green, blue, 16 bits each
//   65   red, green, blue, alpha half floats
// Numbers of 16 bits are big-endian, half floats in the machine's own order.
namespace engine {

// Images are cut into rectangular tiles, each in a page of 16384 bytes.
struct TexelFormat {
  uint32_t bytes;  // of a texel; 0: no such format
  uint32_t tileRows;
  uint32_t tileWidth;  // texels
  uint32_t tileRowBytes;
};

constexpr TexelFormat TexelFormatOf(uint32_t depthCode) {
  switch (depthCode) {
    case 8:
      return {1, 64, 256, 256};
    case 16:
      return {2, 64, 128, 256};
    case 32:
    case 33:
    case 34:
      return {4, 64, 64, 256};
    case 48:
    case 49:
      return {6, 42, 64, 384};
    case 64:
    case 65:
      return {8, 32, 64, 512};
    default:
      return {0, 64, 64, 64};
  }
}
constexpr uint32_t BytesPerPixel(uint32_t depthCode) { return TexelFormatOf(depthCode).bytes; }

constexpr bool DepthHasAlpha(uint32_t depthCode) {
  return depthCode == 8 || depthCode == 32 || depthCode == 33 || depthCode == 64 || depthCode == 65;
}

// Of texels with 16 bits in a channel.
constexpr uint32_t DepthCodeOfWords(bool isGrey, bool hasAlpha) {
  return isGrey ? (hasAlpha ? 33 : 16) : (hasAlpha ? 64 : 48);
}

// Light beyond white: only these take a tone curve.
constexpr bool IsFloatDepth(uint32_t depthCode) {
  return depthCode == 34 || depthCode == 49 || depthCode == 65;
}

}  // namespace engine
