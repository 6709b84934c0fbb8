#pragma once

#include <cstdint>

// Arithmetic on stored pixels, for loops over many of them.

// ---- Colours as words 0xAARRGGBB ----

constexpr uint32_t kAlphaBits = 0xFF000000;

// Red and blue share a word with a free byte above each, and so do alpha and green once they are shifted.
constexpr uint32_t kRedBlue = 0x00FF00FF;

// Divides both by 255, exactly for all sums below 65535.
constexpr uint32_t By255(uint32_t channels) {
  return (channels + 0x00010001 + (channels >> 8 & kRedBlue)) >> 8 & kRedBlue;
}

// The source over the destination, from 0, all of the latter, to 255. The result has alpha 0.
constexpr uint32_t MixPixels(uint32_t source, uint32_t destination, uint32_t weight) {
  const uint32_t redBlue = By255((destination & kRedBlue) * (255 - weight) + (source & kRedBlue) * weight);
  const uint32_t green = By255((destination >> 8 & 0xFF) * (255 - weight) + (source >> 8 & 0xFF) * weight);
  return redBlue | green << 8;
}

// ---- Pixels of 1 bit, the most significant first ----

constexpr bool GetPixelBit(const uint8_t* row, int32_t x) { return row[x / 8] & 0x80 >> x % 8; }

constexpr void SetPixelBit(uint8_t* row, int32_t x, bool value) {
  const uint8_t bit = uint8_t(0x80 >> x % 8);
  row[x / 8] = uint8_t(value ? row[x / 8] | bit : row[x / 8] & ~bit);
}
