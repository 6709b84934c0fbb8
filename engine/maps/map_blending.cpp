#include "engine/maps/map_blending.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <type_traits>

#include "engine/maps/map_records.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/hsv_color.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/material.h"

namespace engine {

// ---- SetColorLuminance ----

// All channels rise alike. Those that reach 1 stay there, and the others take over what is still missing.
static void Brighten(Color3& color, float missing) {
  struct Channel {
    float* value;
    float weight;
  };
  Channel channels[] = {{&color.red, 0.299f}, {&color.green, 0.587f}, {&color.blue, 0.114f}};
  std::ranges::sort(channels, std::greater(), [](const Channel& channel) { return *channel.value; });
  float weight = 1;
  for (int highest = 0; highest < 3; ++highest) {
    const float step = missing / weight, room = 1 - *channels[highest].value;
    for (int i = highest; i < 3; ++i) *channels[i].value += std::min(step, room);
    if (step <= room) return;
    missing -= room * weight;
    weight -= channels[highest].weight;
  }
}

void SetColorLuminance(Color3& color, float luminance) {
  const float old = Luminance(color);
  if (luminance > old) {
    Brighten(color, luminance - old);
  } else if (old != 0) {
    color *= luminance / old;
  }
}

// ---- Blend modes ----

enum BlendMode : uint32_t { kBlendHue = 11, kBlendSaturation, kBlendColor, kBlendLuminosity };

// What a channel or a scalar becomes.
using BlendedChannel = float (*)(float base, float map);
constexpr BlendedChannel kBlendedChannels[] = {
    // Multiply, screen, overlay, soft light, hard light
    [](float base, float map) { return base * map; },
    [](float base, float map) { return map + base - map * base; },
    [](float base, float map) { return base > 0.5f ? map + (1 - map) * (2 * base - 1) : 2 * base * map; },
    [](float base, float map) {
      if (map <= 0.5f) return base * (base + 2 * map * (1 - base));
      const float root = std::sqrt(std::max(base, 0.0f));
      return (2 * map + 2 * root * (1 - map) - 1) * root;
    },
    [](float base, float map) { return map > 0.5f ? base + (1 - base) * (2 * map - 1) : 2 * base * map; },

    // Colour dodge and burn
    [](float base, float map) {
      if (map < 1) return std::min(base / (1 - map), 1.0f);
      return base < 0.00001f ? 0 : map;
    },
    [](float base, float map) {
      if (map > 0) return std::max(1 - (1 - base) / map, 0.0f);
      return base > 0.9999f ? 1 : map;
    },

    // Darken, lighten, difference, exclusion
    [](float base, float map) { return std::min(base, map); },
    [](float base, float map) { return std::max(base, map); },
    [](float base, float map) { return std::fabs(base - map); },
    [](float base, float map) { return base + map * (1 - 2 * base); },

    // Hue, saturation, colour and luminosity: a scalar has only the last
    [](float base, float) { return base; },
    [](float base, float) { return base; },
    [](float base, float) { return base; },
    [](float, float map) { return map; },

    // Add
    [](float base, float map) { return std::min(base + map, 1.0f); },
};

static Color3 Grey(float value) { return {value, value, value}; }

static uint32_t BlendModeOf(uint32_t target) { return (target & kTargetBlendMode) >> kTargetBlendModeShift; }

static Color3 WithLuminance(Color3 color, float luminance) {
  SetColorLuminance(color, luminance);
  return color;
}

static Color3 WithHue(const Color3& base, const Color3& map) {
  const HsvColor mapHsv = RgbToHsv(map), baseHsv = RgbToHsv(base);
  if (mapHsv.saturation == 0) return Grey(Luminance(base));
  return WithLuminance(HsvToRgb({mapHsv.hue, baseHsv.saturation, baseHsv.value}), Luminance(base));
}

static Color3 WithSaturation(const Color3& base, const Color3& map) {
  HsvColor hsv = RgbToHsv(base);
  if (hsv.saturation != 0) {
    const HsvColor mapHsv = RgbToHsv(map);
    hsv.saturation = std::min(mapHsv.saturation, mapHsv.value / hsv.value);
  }
  return WithLuminance(HsvToRgb(hsv), Luminance(base));
}

static Color3 BlendedColor(const Color3& base, const Color3& map, uint32_t mode) {
  switch (mode) {
    case kBlendHue:
      return WithHue(base, map);
    case kBlendSaturation:
      return WithSaturation(base, map);
    case kBlendColor:
      return WithLuminance(map, Luminance(base));
    case kBlendLuminosity:
      return WithLuminance(base, Luminance(map));
  }
  const BlendedChannel blended = kBlendedChannels[mode];
  return {blended(base.red, map.red), blended(base.green, map.green), blended(base.blue, map.blue)};
}

void BlendMapColor(Color3& color, const AlphaColor& value, uint32_t target) {
  if (value.alpha <= 0) return;
  const Color3 map = target & kTargetLuminance ? Grey(Luminance(value.color)) : value.color;
  const Color3 result = target & kTargetBlends ? BlendedColor(color, map, BlendModeOf(target)) : map;
  color = value.alpha < 1 ? Blend(color, result, value.alpha) : result;
}

void BlendMapScalar(float& scalar, const AlphaColor& value, uint32_t target) {
  if (value.alpha <= 0) return;
  const float map = Luminance(value.color);
  const float result = target & kTargetBlends ? kBlendedChannels[BlendModeOf(target)](scalar, map) : map;
  scalar = value.alpha < 1 ? scalar + (result - scalar) * value.alpha : result;
}

// ---- ApplyMapToMaterial ----

// Where the map is transparent the material keeps its opacity, and its colours there take more of the map the
// clearer the material is.
static void DriveOpacity(float& opacity, float& alpha) {
  const float mapAlpha = alpha;
  if (opacity == 0) {
    alpha = 1;
    opacity = mapAlpha;
    return;
  }
  if (opacity < 1) alpha = mapAlpha * opacity + (1 - opacity);
  opacity = 1 - (1 - mapAlpha) * (1 - opacity);
}

// What the target codes change.
using MapAction = void (*)(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target);

template <auto field>
static void Change(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  if constexpr (std::is_same_v<decltype(field), float MaterialRec::*>) {
    BlendMapScalar(sample.material->*field, value, target);
  } else {
    BlendMapColor(sample.material->*field, value, target);
  }
}

template <int term>
static void ChangeWeight(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  BlendMapScalar(sample.material->termWeight[term], value, target);
}

static void ChangeClip(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  BlendMapScalar(sample.opacity, value, target);
}

static void ChangeReflectionBlur(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  BlendMapScalar(sample.material->glossyReflection.blur, value, target);
}

static void ChangeReflection(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  BlendMapColor(sample.reflection, value, target);
}

static void ChangeSurface(ShadingSampleRec& sample, const AlphaColor& value, uint32_t target) {
  BlendMapColor(sample.material->surface, value, target);
  if (!frame.settings.effectOutput) return;
  const float rest = 1 - std::min(value.alpha, 1.0f);
  for (ShadingSampleRec::Warp& livePicture : sample.warp) livePicture.amount *= rest;
}

constexpr MapAction kMapActions[kTargetCode + 1] = {
    nullptr,
    nullptr,
    nullptr,
    ChangeClip,
    Change<&MaterialRec::opacity>,
    Change<&MaterialRec::diffuseKnee>,
    Change<&MaterialRec::colorMix>,
    Change<&MaterialRec::alpha>,
    Change<&MaterialRec::luminousThreshold>,
    Change<&MaterialRec::luminous>,
    ChangeSurface,  // 10
    Change<&MaterialRec::diffuseFactors>,
    Change<&MaterialRec::ambientReflectance>,
    Change<&MaterialRec::specular>,
    Change<&MaterialRec::reflectivity>,
    Change<&MaterialRec::transparency>,
    Change<&MaterialRec::addedColor>,
    Change<&MaterialRec::translucency>,
    ChangeWeight<0>,  // diffuse factors
    ChangeWeight<3>,  // ambient reflectance
    ChangeWeight<1>,  // 20: specular
    ChangeWeight<2>,  // reflectivity
    Change<&MaterialRec::falloffWeight>,
    ChangeWeight<4>,  // added colour
    ChangeWeight<5>,  // translucency
    ChangeReflectionBlur,
    nullptr,
    nullptr,
    ChangeReflection,
};

void ApplyMapToMaterial(ShadingSampleRec& sample, AlphaColor& value, uint32_t target) {
  if (target & kTargetDrivesOpacity) DriveOpacity(sample.material->opacity, value.alpha);
  if (const MapAction act = kMapActions[target & kTargetCode]) act(sample, value, target);
}

// ---- Boxes in which layers and shaders fade ----

float BoxFade(const Vec3& extents, const Point& position) {
  const auto fade = [](float extent, double coordinate) {
    return extent > 0 ? std::max(extent - std::fabs(coordinate), 0.0) / extent : 1;
  };
  return float(fade(extents.x, position.x) * fade(extents.y, position.y) * fade(extents.z, position.z));
}

Point ObjectPosition(const ShadingSampleRec& sample) {
  Point position = sample.surfacePoint;
  TransformPoint4d(position.x, position.y, position.z, sample.group->inverseTransform);
  return position;
}

}  // namespace engine
