#pragma once

#include <cstdint>

#include "engine/runtime/color_math.h"
#include "engine/runtime/math_types.h"

// What the band's surfaces show of the live pictures of a video switcher, for each pixel. Samples and the
// hits of their rays add to it; the compiler of effect data reads it once the band is rendered.
namespace engine {

struct ShadingSampleRec;

struct WarpCell {
  AlphaColor light;    // on the live picture; alpha tells how much of the pixel the picture covers
  float u = 0, v = 0;  // which of the picture's points

  // The light in bytes. Its sums may pass 1.
  ColorARGB Color() const {
    const auto byte = [](float value) { return uint8_t(LimitFraction(value) * 255.9f); };
    return {byte(light.alpha), byte(light.color.red), byte(light.color.green), byte(light.color.blue)};
  }
};

struct EffectRows {
  // By pixel rows and columns of the band. Where pixels are filtered, it has a margin of one pixel on each
  // side.
  WarpCell** warps[3] = {};  // null: the effect has no such layer
  float** keys = nullptr;    // null: it has no key
  int32_t margin = 0;
  Rect samples;  // of the band

  // Of the picture's own pixels.
  const WarpCell* WarpRow(int32_t layer, int32_t row) const { return warps[layer][row + margin] + margin; }
  const float* KeyRow(int32_t row) const { return keys[row + margin] + margin; }
};
inline EffectRows effectRows;

int EffectWarpCount(uint32_t effectType);  // the layers of live pictures that an effect has

// Memory comes with the band's: first the pointers to as many rows as the picture has, then the rows that
// fit.
void AllocEffectRowArrays(int32_t rowCount);
uint64_t EffectRowSize(int32_t width);  // bytes of a row in all its layers, 0 without effect data
void PlaceEffectRows(uint8_t* memory, int32_t rowCount, int32_t width);
void FreeEffectRowArrays();

void BeginEffectBand(const Rect& samples);

// A finished sample, or the hit of a ray on its way to one. False when it shows no live picture.
bool AddLivePictures(const ShadingSampleRec& sample);
void AddEffectKey(const ShadingSampleRec& sample);

// Something lies over a pixel of the band's picture.
void CoverLivePictures(int32_t row, int32_t column, float share);

}  // namespace engine
