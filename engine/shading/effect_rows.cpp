#include "engine/shading/effect_rows.h"

#include "common/four_char_code.h"
#include "engine/maps/map_blending.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/material.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// ---- Memory ----

int EffectWarpCount(uint32_t effectType) {
  switch (effectType) {
    case 0:
    case 1:
    case 2:
      return 0;
    case 4:
    case 7:
      return 2;
    case 5:
      return 3;
    default:
      return 1;
  }
}

// Calls visit(rows) for each layer that the frame's effect has.
template <class Visit>
static void ForEachLayer(Visit visit) {
  if (!frame.settings.effectOutput) return;
  const uint32_t type = run.effects.effectType;
  if (type == 0 || type == 2) visit(effectRows.keys);
  for (int i = 0; i < EffectWarpCount(type); ++i) visit(effectRows.warps[i]);
}

void AllocEffectRowArrays(int32_t rowCount) {
  effectRows.margin = frame.settings.raster.antialiasing ? 1 : 0;
  ForEachLayer([&]<class Cell>(Cell**& rows) {
    const uint64_t size = uint64_t(rowCount) * sizeof(Cell*);
    rows = static_cast<Cell**>(EngineAlloc(size));
    if (!rows) ReportOutOfMemory(FourCC("RLOP"), 2, int64_t(size));
  });
}

uint64_t EffectRowSize(int32_t width) {
  uint64_t size = 0;
  ForEachLayer([&]<class Cell>(Cell**&) { size += uint64_t(width) * sizeof(Cell); });
  return size;
}

void PlaceEffectRows(uint8_t* memory, int32_t rowCount, int32_t width) {
  ForEachLayer([&]<class Cell>(Cell**& rows) {
    for (int32_t row = 0; row < rowCount; ++row, memory += uint64_t(width) * sizeof(Cell)) {
      rows[row] = reinterpret_cast<Cell*>(memory);
    }
  });
}

void FreeEffectRowArrays() {
  ForEachLayer([](auto** rows) { EngineFree(rows); });
  effectRows = EffectRows();
}

void BeginEffectBand(const Rect& samples) {
  effectRows.samples = samples;
  const int32_t shift = frame.settings.raster.oversamplingShift;
  ForEachLayer([&]<class Cell>(Cell**& rows) {
    const uint64_t rowWords = uint64_t(samples.width >> shift) * (sizeof(Cell) / sizeof(uint32_t));
    for (int32_t row = 0; row < samples.height >> shift; ++row) ClearBuffer(rows[row], rowWords);
  });
}

// ---- Samples ----

struct PlaceInBand {
  explicit PlaceInBand(const ShadingSampleRec& sample)
      : row(int32_t(sample.sampleY) - effectRows.samples.top),
        column(int32_t(sample.sampleX) - effectRows.samples.left) {}

  template <class Cell>
  Cell& PixelIn(Cell** rows) const {
    const uint32_t shift = frame.settings.raster.oversamplingShift;
    return rows[row >> shift][column >> shift];
  }
  bool IsFirstOfPixel() const { return ((row | column) & frame.settings.raster.sampleMask) == 0; }

  int32_t row, column;
};

// What the pixel gets of a picture that covers all of the sample.
static AlphaColor LightOnPictures(const ShadingSampleRec& sample) {
  constexpr uint32_t kFirstUnlitType = 9;
  const float share = sample.sampleWeight * sample.opacity;
  if (run.effects.effectType >= kFirstUnlitType) {
    const float light = share * sample.rayWeight;
    return {light, {light, light, light}};
  }
  constexpr Color3 kWhite{1, 1, 1};
  const MaterialRec& material = *sample.material;
  const Color3 onSurface = Max(Min(material.diffuseFactors * sample.diffuseLight, kWhite), {});
  const Color3 light =
      Blend(onSurface, kWhite, material.colorMix) * sample.filterColor * sample.rayWeightColor * share;
  return {Luminance(light), light};
}

bool AddLivePictures(const ShadingSampleRec& sample) {
  const auto& [first, second, third] = sample.warp;
  if (!(first.amount + second.amount + third.amount > 0)) return false;
  const AlphaColor light = LightOnPictures(sample);
  if (!(light.alpha > 0)) return false;
  const PlaceInBand place(sample);
  bool isShown = false;
  for (int i = 0; i < 3; ++i) {
    const ShadingSampleRec::Warp& warp = sample.warp[i];
    if (!effectRows.warps[i] || !(warp.amount > 0)) continue;
    WarpCell& cell = place.PixelIn(effectRows.warps[i]);
    // Of all points that a pixel shows, the one at its corner counts.
    if (cell.light.alpha == 0 || (sample.firstPass && place.IsFirstOfPixel())) {
      cell.u = warp.u;
      cell.v = warp.v;
    }
    cell.light.alpha += light.alpha * warp.amount;
    cell.light.color += light.color * warp.amount;
    isShown = true;
  }
  return isShown;
}

void AddEffectKey(const ShadingSampleRec& sample) {
  if (!effectRows.keys) return;
  PlaceInBand(sample).PixelIn(effectRows.keys) += sample.effectKey * sample.sampleWeight;
}

void CoverLivePictures(int32_t row, int32_t column, float share) {
  const int32_t margin = effectRows.margin;
  const float rest = 1 - share;
  if (effectRows.keys) effectRows.keys[row + margin][column + margin] *= rest;
  for (WarpCell** rows : effectRows.warps) {
    if (!rows) continue;
    AlphaColor& light = rows[row + margin][column + margin].light;
    light.alpha *= rest;
    light.color *= rest;
  }
}

}  // namespace engine
