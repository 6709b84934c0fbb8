#include "engine/output/switcher/effect_planes.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <utility>

#include "common/four_char_code.h"
#include "engine/output/switcher/effect_converters.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/shading/effect_rows.h"

namespace engine {

static struct PlanesState {
  void* memory = nullptr;
  EffectKind kind = {};
} state;

// ---- Memory ----

// Calls take(plane, bytes of a pixel) for each plane of the effect, those of numbers first.
template <class Take>
static void ForEachPlane(const EffectKind& kind, Take take) {
  constexpr int kColor = 3;
  const auto warps = std::span(effectPlanes.warps).first(size_t(kind.warpCount));
  for (EffectPlanes::Warp& warp : warps) {
    take(warp.u, sizeof(double));
    take(warp.v, sizeof(double));
  }
  for (EffectPlanes::Warp& warp : warps) take(warp.mask, kind.coloredMasks ? kColor : 1);
  if (kind.keyA) take(effectPlanes.keyA, 1);
  if (kind.keyB) take(effectPlanes.keyB, 1);
  if (kind.fill) take(effectPlanes.fill, kColor);
}

// Layers whose source is left open take one that is free.
static void AssignSources() {
  int32_t sources[3] = {-1, -1, -1};
  std::copy_n(run.effects.channelSource, state.kind.warpCount, sources);
  const auto isTaken = [&](int32_t source) {
    return std::ranges::find(sources, source) != std::end(sources);
  };
  for (int i = 0; i < state.kind.warpCount; ++i) {
    if (sources[i] > 2) sources[i] = !isTaken(1) ? 1 : !isTaken(0) ? 0 : 2;
    if (sources[i] < 0) continue;
    const EffectPlanes::Warp& warp = effectPlanes.warps[i];
    effectPlanes.line.masks[sources[i]] = warp.mask;
    effectPlanes.line.u[sources[i]] = warp.u;
    effectPlanes.line.v[sources[i]] = warp.v;
  }
}

void AllocEffectPlanes() {
  FreeEffectPlanes();
  state.kind = KindOfEffect();
  const auto width =
      uint64_t(frame.settings.raster.imageRect.width) + 1;  // even an empty line has a first point
  uint64_t size = 0;
  ForEachPlane(state.kind, [&](auto*&, uint64_t pixelSize) { size += width * pixelSize; });
  state.memory = EngineAlloc(size);
  if (!state.memory) return ReportOutOfMemory(FourCC("RLOP"), 1, size);

  auto* next = static_cast<uint8_t*>(std::memset(state.memory, 0, size));
  ForEachPlane(state.kind, [&]<class Value>(Value*& plane, uint64_t pixelSize) {
    plane = reinterpret_cast<Value*>(next);
    next += width * pixelSize;
  });
  effectPlanes.coloredMasks = state.kind.coloredMasks;
  effectPlanes.line.keyA = effectPlanes.keyA;
  effectPlanes.line.keyB = effectPlanes.keyB;
  effectPlanes.line.fill = effectPlanes.fill;
  AssignSources();
}

void FreeEffectPlanes() {
  EngineFree(std::exchange(state.memory, nullptr));
  effectPlanes = EffectPlanes();
}

// ---- Lines ----

static void StoreColor(uint8_t* plane, int32_t column, ColorARGB color) {
  plane += 3 * column;
  plane[0] = color.blue;
  plane[1] = color.green;
  plane[2] = color.red;
}

// Sums along a curve have to stay numbers.
static double Coordinate(float value) { return std::abs(value) < 1e37f ? value : 0; }

static void StoreWarp(const EffectPlanes::Warp& planes, int32_t column, const EffectPixel::Warp& warp,
                      const WarpCell& cell, ColorARGB color) {
  if (effectPlanes.coloredMasks) {
    StoreColor(planes.mask, column, warp.isShown ? color : ColorARGB());
  } else {
    planes.mask[column] = warp.mask;
  }
  planes.u[column] = warp.isShown ? Coordinate(cell.u) : 0;
  planes.v[column] = warp.isShown ? Coordinate(cell.v) : 0;
}

void FillEffectPlanes(const uint32_t* row, int32_t width, int32_t bandRow) {
  const EffectPlanes& planes = effectPlanes;
  const int warpCount = state.kind.warpCount;
  const float* keys = effectRows.keys ? effectRows.KeyRow(bandRow) : nullptr;
  const WarpCell* cells[3] = {};
  for (int i = 0; i < warpCount; ++i) cells[i] = effectRows.WarpRow(i, bandRow);

  for (int32_t column = 0; column < width; ++column) {
    RenderedPixel from;
    from.color = ColorOfWord(row[column]);
    if (keys) from.key = keys[column];
    for (int i = 0; i < warpCount; ++i) from.live[i] = cells[i][column].Color();
    EffectPixel to;
    state.kind.convert(from, to);
    if (planes.keyA) planes.keyA[column] = to.keyA;
    if (planes.keyB) planes.keyB[column] = to.keyB;
    if (planes.fill) StoreColor(planes.fill, column, to.fill);
    for (int i = 0; i < warpCount; ++i) {
      StoreWarp(planes.warps[i], column, to.warps[i], cells[i][column], from.live[i]);
    }
  }
}

}  // namespace engine
