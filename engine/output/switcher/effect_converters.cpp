#include "engine/output/switcher/effect_converters.h"

#include <algorithm>
#include <iterator>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/shading/effect_rows.h"

namespace engine {

// ---- Colours ----

template <class Mix>
static ColorARGB MixChannels(ColorARGB color, Mix mix) {
  const ColorARGB background = frame.environment.background;
  return {255, uint8_t(mix(color.red, background.red)), uint8_t(mix(color.green, background.green)),
          uint8_t(mix(color.blue, background.blue))};
}

static ColorARGB OverBackground(ColorARGB color) {
  return MixChannels(color, [=](int channel, int background) {
    return background + (channel - background) * (color.alpha + 1) / 256;
  });
}

static int Largest(ColorARGB color) { return std::max({color.red, color.green, color.blue}); }

// As bright as a key of this strength needs it.
static ColorARGB Brightened(ColorARGB color, int key) {
  return MixChannels(color, [=](int channel, int) { return channel * (65280 / key) >> 8; });
}

// ---- Keys ----

static uint8_t KeyByte(float key) { return key > 0 ? uint8_t(std::min(key, 1.0f) * 255.9f) : 0; }

static void Key(const RenderedPixel& from, EffectPixel& to) {
  to.keyA = std::max(from.color.alpha, KeyByte(from.key));
}

static void Fill(const RenderedPixel& from, EffectPixel& to) {
  to.keyB = from.color.alpha;
  to.fill = from.color;
}

static void KeyAndFill(const RenderedPixel& from, EffectPixel& to) {
  Fill(from, to);
  float key = from.key;
  if (!(key > 0)) return;
  to.keyB = 0;
  if (from.color.alpha > 0 && key < 1) {
    const float opacity = std::min(tables.ByteFractionTable[from.color.alpha], 1 - key);
    to.keyB = KeyByte(opacity);
    key /= 1 - opacity;
  }
  to.keyA = KeyByte(key);
}

// ---- Live pictures alone ----

static void Warps(const RenderedPixel& from, EffectPixel& to) {
  for (int i = 0; i < 3; ++i) {
    if (from.live[i].alpha > 0) to.Show(i, from.live[i].alpha);
  }
}

// The switcher lays the second over the first.
static void TwoStackedWarps(const RenderedPixel& from, EffectPixel& to) {
  Warps(from, to);
  const int both = std::min(from.live[0].alpha + from.live[1].alpha, 255);
  if (both > 0) to.Show(0, both);
}

static void ThreeStackedWarps(const RenderedPixel& from, EffectPixel& to) {
  int first = from.live[0].alpha, second = from.live[1].alpha, third = from.live[2].alpha;
  if (third == 255)
    first = 0;
  else if (first == 255)
    second = 0;
  for (int i = 0; const int cover : {first, second, third}) to.warps[i++].isShown = cover > 0;

  const int larger = std::max(first, second);
  if (third == 0 && larger > 0 && larger < 255) {
    third = 255 - larger;
    first = first * 255 / larger;
    second = second * 255 / larger;
  }
  if (second > 0) {
    if (first == 0) first = 255 - second;
    second = 255;
  }
  for (int i = 0; const int mask : {first, second, third}) to.warps[i++].mask = uint8_t(mask);
}

// ---- Pictures over live ones ----

// The fill and its key, over live pictures that cover so much of the pixel.
static void FillOverLive(ColorARGB color, int cover, EffectPixel& to) {
  if (color.alpha < 255) {
    const int share = cover < color.alpha ? ((color.alpha - cover) << 8) / (256 - cover) : 0;
    color = MixChannels(color, [=](int channel, int background) {
      return (channel * share + (256 - share) * background) >> 8;
    });
  }
  const int largest = Largest(color);
  to.keyB = uint8_t(largest == 255 || (largest > 0 && cover == 0) ? 255 : std::max(largest, 255 - cover));
  to.fill = to.keyB == 255 || largest == 0 ? color : Brightened(color, to.keyB);
}

static void KeyedWarp(const RenderedPixel& from, EffectPixel& to) {
  FillOverLive(from.color, from.live[0].alpha, to);
  if (to.keyB < 255) to.Show(0, 255);
}

static void TwoKeyedWarps(const RenderedPixel& from, EffectPixel& to) {
  const int first = from.live[0].alpha, both = first + from.live[1].alpha;
  FillOverLive(from.color, std::min(both, 255), to);
  if (to.keyB == 255) return;
  const int share = both < 255 ? first * 255 / both : first;
  if (share > 0) to.Show(0, share);
  if (share < 255) to.Show(1, 255);
}

static void KeyAndFillOverWarp(const RenderedPixel& from, EffectPixel& to) {
  const int alpha = from.color.alpha, cover = from.live[0].alpha, largest = Largest(from.color);
  if (alpha == 0) return;
  Fill(from, to);
  if (largest == 0) {
    const int uncovered = std::max(alpha - cover, 0);
    to.keyB = uint8_t(uncovered);
    to.keyA = uint8_t(uncovered == 0 ? alpha : uncovered == 255 ? 0 : cover * 255 / (255 - uncovered));
  } else if (largest < 255) {
    const int share = cover < alpha ? cover * 255 / alpha : 255;
    const int strength = std::max(largest, 255 - share);
    to.fill = Brightened(from.color, strength);
    to.keyB = uint8_t(alpha * (strength + 1) >> 8);
    if (to.keyB < alpha) to.keyA = uint8_t((alpha - to.keyB) * 255 / (255 - to.keyB));
  }
  if (to.keyA > 0) to.Show(0, run.effects.active ? 255 : to.keyA);  // a file has no key A
}

static void FillBeforeWarp(const RenderedPixel& from, EffectPixel& to) {
  to.keyB = 255;
  to.fill = MixChannels(from.color, [&](int channel, int background) {
    return channel + (background - channel) * (256 - from.color.alpha) / 256;
  });
  Warps(from, to);
}

// ---- Live pictures as colours ----

static void ColoredWarps(const RenderedPixel& from, EffectPixel& to) {
  for (int i = 0; i < 3; ++i) {
    if (from.live[i] != ColorARGB()) to.Show(i, 255);
  }
}

static void FillAndColoredWarps(const RenderedPixel& from, EffectPixel& to) {
  to.keyB = 255;
  to.fill = OverBackground(from.color);
  ColoredWarps(from, to);
}

static void KeyedFillAndColoredWarp(const RenderedPixel& from, EffectPixel& to) {
  if (from.color.alpha == 0) return;
  Fill(from, to);
  ColoredWarps(from, to);
}

// ---- The effects ----

struct Converters {
  EffectConverter* toFile;
  EffectConverter* toSink = toFile;
  EffectConverter* toColors = toFile;
};

constexpr Converters kConverters[] = {
    {Key},
    {Fill},
    {KeyAndFill},
    {Warps},
    {Warps, TwoStackedWarps},
    {Warps, ThreeStackedWarps},
    {KeyedWarp, KeyedWarp, FillAndColoredWarps},
    {TwoKeyedWarps, TwoKeyedWarps, FillAndColoredWarps},
    {KeyAndFillOverWarp, KeyAndFillOverWarp, KeyedFillAndColoredWarp},
    {Warps},
    {Warps},
    {FillBeforeWarp, KeyedWarp, FillAndColoredWarps},
};

EffectKind KindOfEffect() {
  const EffectOutput& effects = run.effects;
  const uint32_t type = effects.effectType < std::size(kConverters) ? effects.effectType : 3;
  const Converters& converters = kConverters[type];
  const bool fill = type == 1 || type == 2 || (type >= 6 && type <= 8) || type == 11;
  return {.keyA = type == 0 || type == 2 || (type == 8 && effects.active),
          .keyB = fill,
          .fill = fill,
          .coloredMasks = effects.coloredMasks,
          .warpCount = EffectWarpCount(type),
          .convert = effects.active         ? converters.toSink
                     : effects.coloredMasks ? converters.toColors
                                            : converters.toFile};
}

}  // namespace engine
