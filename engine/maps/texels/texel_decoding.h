#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>

#include "engine/maps/map_records.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/media/rgbe.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/gamma_tables.h"

// Stored texels as numbers: alpha, red, green and blue side by side. Each format is a type of its own, so
// that a lookup chooses it once and not for every texel. Up to eight bytes are read, whatever a texel's size;
// in a page there is always room for that.
namespace engine {

inline AlphaColor ToColor(Floats texel) { return std::bit_cast<AlphaColor>(texel); }
inline Floats ToFloats(const AlphaColor& color) { return std::bit_cast<Floats>(color); }

inline Floats CopySign(float size, Floats sign) {
  return _mm_or_ps(_mm_and_ps(sign, _mm_set1_ps(-0.0f)), _mm_set1_ps(size));
}

template <class Number>
Number LoadNumber(const uint8_t* bytes) {
  Number number;
  std::memcpy(&number, bytes, sizeof(number));
  return number;
}

inline Floats BytesAsFloats(uint32_t bytes) {
  const __m128i words = _mm_unpacklo_epi8(_mm_cvtsi32_si128(int32_t(bytes)), _mm_setzero_si128());
  return _mm_cvtepi32_ps(_mm_unpacklo_epi16(words, _mm_setzero_si128()));
}

// Four numbers of 16 bits, the first in the lowest.
inline Ints Widen(__m128i words) { return Ints(_mm_unpacklo_epi16(words, _mm_setzero_si128())); }

struct PaletteTexels {
  static constexpr TexelFormat kFormat = TexelFormatOf(8);
  const AlphaColor* palette;

  Floats operator()(const uint8_t* texel) const { return ToFloats(palette[*texel]); }
};

template <bool gamma>
struct ByteTexels {
  static constexpr TexelFormat kFormat = TexelFormatOf(32);

  Floats operator()(const uint8_t* texel) const {
    if constexpr (gamma) {
      const float* decode = gammaTables.mapDecode;
      return Floats{decode[texel[0]], decode[texel[1]], decode[texel[2]], decode[texel[3]]};
    } else {
      return BytesAsFloats(LoadNumber<uint32_t>(texel)) * (1.0f / 255);
    }
  }
};

// What numbers of 16 bits stand for under the frame's gamma.
const float* WordDecodeTable();

template <uint32_t depthCode, bool gamma>
struct WordTexels {
  static constexpr TexelFormat kFormat = TexelFormatOf(depthCode);
  const float* decode = gamma ? WordDecodeTable() : nullptr;

  Floats operator()(const uint8_t* texel) const {
    const Ints numbers = Widen(_mm_cvtsi64_si128(int64_t(__builtin_bswap64(AllChannels(texel)))));
    if constexpr (gamma) {
      return Floats{decode[numbers[3]], decode[numbers[2]], decode[numbers[1]], decode[numbers[0]]};
    } else {
      const Floats channels = __builtin_convertvector(__builtin_shuffle(numbers, Ints{3, 2, 1, 0}), Floats);
      return channels * 0x1p-16f + channels * (0x1p-32f + 0x1p-48f);  // the same as channels / 65535
    }
  }

 private:
  static uint64_t AllChannels(const uint8_t* texel) {
    constexpr uint64_t kOpaque = 0xFFFF, kGrey = 0x0001'0001'0001'0000;
    if constexpr (depthCode == 16) return LoadNumber<uint16_t>(texel) * kGrey | kOpaque;
    if constexpr (depthCode == 33) {
      const auto alphaAndGrey = LoadNumber<uint32_t>(texel);
      return (alphaAndGrey >> 16) * kGrey | (alphaAndGrey & 0xFFFF);
    }
    const auto words = LoadNumber<uint64_t>(texel);
    return depthCode == 48 ? words << 16 | kOpaque : words;
  }
};

// Negative half floats become 0.
inline Floats HalvesAsFloats(uint64_t halves) {
  constexpr int32_t kRebias = 112 << 23, kSmallestNormal = 0x0400, kInfinity = 0x7C00;
  const Ints bits = Widen(_mm_max_epi16(_mm_cvtsi64_si128(int64_t(halves)), _mm_setzero_si128()));
  const Ints normal = (bits << 13) + kRebias + ((bits >= kInfinity) & kRebias);
  const Floats tiny = __builtin_convertvector(bits, Floats) * 0x1p-24f;
  return bits < kSmallestNormal ? tiny : std::bit_cast<Floats>(normal);
}

// Light beyond white, held between the limits of the map's tone curve.
template <uint32_t depthCode>
class HdrTexels {
 public:
  static constexpr TexelFormat kFormat = TexelFormatOf(depthCode);

  explicit HdrTexels(const ToneCurveRec* curve) {
    constexpr float kEndless = std::numeric_limits<float>::infinity();
    const float darkest = curve && !curve->minimumOff ? std::max(curve->minimum, 0.0f) : 0;
    const float brightest = curve ? curve->maximum : kEndless;
    lowest = Floats{DepthHasAlpha(depthCode) ? 0.0f : 1, darkest, darkest, darkest};
    highest = Floats{DepthHasAlpha(depthCode) ? kEndless : 1, brightest, brightest, brightest};
  }

  Floats operator()(const uint8_t* texel) const { return Smaller(Larger(Light(texel), lowest), highest); }

 private:
  static Floats Light(const uint8_t* texel) {
    if constexpr (depthCode == 34) {
      const auto bytes = LoadNumber<uint32_t>(texel);
      return BytesAsFloats(bytes << 8) * RgbeTable[bytes >> 24];
    }
    const auto halves = LoadNumber<uint64_t>(texel);
    return HalvesAsFloats(depthCode == 49 ? halves << 16 : std::rotl(halves, 16));
  }

  Floats lowest, highest;
};

}  // namespace engine
