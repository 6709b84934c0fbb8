#pragma once

#include <cstdint>

#include "engine/scene/material.h"

// Which channels of a material a map changes, as MaterialChannel bits.
namespace engine {

uint32_t MapChannelFlags(uint32_t target);

// Maps from before the target word had a kind and a source of their matte.
uint32_t OldMatteKindFlags(int32_t matteKind);
uint32_t OldMatteSourceFlags(int32_t matteSource);

// The terms that an override material replaces, in its attribute flags.
enum OverrideFlag : uint32_t {
  kOverrideSpecularIntensity = 1u << 3,
  kOverrideDiffuseExponent = 1u << 4,
  kOverrideDiffuseFactors = 1u << 5,
  kOverrideEdgeTransparency = 1u << 6,
  kOverrideTransparencyPower = 1u << 7,
  kOverrideAddedColor = 1u << 8,
  kOverrideReflectivity = 1u << 9,
  kOverrideRefractionIndex = 1u << 10,
  kOverrideTransparency = 1u << 11,
  kOverrideSpecularExponent = 1u << 12,
  kOverrideSpecular = 1u << 13,
  kOverrideAmbient = 1u << 14,
  kOverrideSurface = 1u << 15,
};

// What differs where the override material shows. It first loses the terms that the frame leaves out.
uint32_t OverrideChannelFlags(MaterialRec& override, const MaterialRec& material);

}  // namespace engine
