#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// How a rendered pixel, and the live pictures that it shows, become values for the switcher.
namespace engine {

struct RenderedPixel {
  ColorARGB color;
  float key = 0;
  ColorARGB live[3];  // light on the live pictures; alpha tells how much of the pixel each covers
};

struct EffectPixel {
  struct Warp {
    uint8_t mask = 0;
    bool isShown = false;  // else the picture has no point here
  };
  uint8_t keyA = 0, keyB = 0;
  ColorARGB fill;  // its alpha does not count
  Warp warps[3];

  void Show(int layer, int mask) { warps[layer] = {uint8_t(mask), true}; }
};

using EffectConverter = void(const RenderedPixel& from, EffectPixel& to);

// What the run's effect has.
struct EffectKind {
  bool keyA, keyB, fill;
  bool coloredMasks;  // masks are colours too, and the fill is stored as such
  int warpCount;
  EffectConverter* convert;
};
EffectKind KindOfEffect();

}  // namespace engine
