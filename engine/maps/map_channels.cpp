#include "engine/maps/map_channels.h"

#include <iterator>

#include "engine/maps/map_records.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/flag_rules.h"

namespace engine {

uint32_t MapChannelFlags(uint32_t target) {
  static constexpr uint32_t kOfCode[32] = {
      0,
      0,
      0,
      kChannelOpacity,
      kChannelOpacity,
      kChannelDiffuseKnee,
      kChannelColorMix,
      kChannelAlpha,
      kChannelLuminousThreshold,
      kChannelLuminous,
      kChannelSurface,
      kChannelDiffuseFactors,
      kChannelAmbient,
      kChannelSpecular,
      kChannelReflectivity,
      kChannelTransparency,
      kChannelAddedColor,
      kChannelTranslucency,
      kChannelTermWeight,  // diffuse
      kChannelTermWeight << 3,
      kChannelTermWeight << 1,
      kChannelTermWeight << 2,
      kChannelTransparencyWeight,
      kChannelTermWeight << 4,
      kChannelTermWeight << 5,
      kChannelReflectionBlur,
  };
  return kOfCode[target & kTargetCode] | (target & kTargetDrivesOpacity ? uint32_t{kChannelOpacity} : 0);
}

template <size_t count>
static uint32_t ValueAt(const uint32_t (&values)[count], int32_t index) {
  return index >= 0 && size_t(index) < count ? values[index] : 0;
}

uint32_t OldMatteKindFlags(int32_t matteKind) {
  static constexpr uint32_t kOfKind[] = {
      0,
      0,
      0,
      kChannelAlpha,
      0,
      kChannelSurface,
      kChannelAmbient,
      kChannelSpecular,
      kChannelReflectivity,
      kChannelOpacity,
      kChannelColorMix | kChannelAddedColor,
      kChannelEdgeTransparency,
      kChannelDiffuseFactors,
      kChannelReflectionBlur,
  };
  return ValueAt(kOfKind, matteKind);
}

uint32_t OldMatteSourceFlags(int32_t matteSource) {
  static constexpr uint32_t kOfSource[] = {
      0,
      0,
      kChannelSurface,
      kChannelAmbient,
      kChannelSpecular,
      kChannelReflectivity,
      kChannelTransparency,
      kChannelAddedColor,
      kChannelEdgeTransparency,
      kChannelDiffuseFactors,
  };
  return ValueAt(kOfSource, matteSource);
}

// ---- OverrideChannelFlags ----

static uint32_t TermsLeftOut() {
  const FrameSettings& settings = frame.settings;
  uint32_t terms = 0;
  if (!settings.diffuseFactorsAllowed) terms |= kOverrideDiffuseFactors;
  if (!settings.transparencies) {
    terms |= kOverrideTransparencyPower | kOverrideAddedColor | kOverrideTransparency;
  }
  if (!settings.specularAllowed) terms |= kOverrideSpecular;
  if (!settings.addedColorAllowed) terms |= kOverrideAddedColor;
  if (!settings.reflections) terms |= kOverrideReflectivity;
  return terms;
}

static bool Differ(const Color3& a, const Color3& b) {
  return a.red != b.red || a.green != b.green || a.blue != b.blue;
}

uint32_t OverrideChannelFlags(MaterialRec& o, const MaterialRec& m) {
  o.attributeFlags &= ~TermsLeftOut();
  const struct {
    uint32_t term;
    bool differs;
    uint32_t channels;
  } terms[] = {
      {kOverrideSurface, true, kChannelSurface | kChannelAlpha},
      {kOverrideAmbient, Differ(o.ambientReflectance, m.ambientReflectance), kChannelAmbient},
      {kOverrideSpecular, Differ(o.specular, m.specular), kChannelSpecular},
      {kOverrideSpecular, o.diffuseKnee != m.diffuseKnee, kChannelDiffuseKnee},
      {kOverrideSpecularExponent, o.specularExponent != m.specularExponent, kChannelSpecularShape},
      {kOverrideTransparency, Differ(o.transparency, m.transparency), kChannelTransparency},
      {kOverrideTransparency, o.opacity != m.opacity, kChannelOpacity},
      {kOverrideRefractionIndex, o.refractionIndex != m.refractionIndex, kChannelRefractionIndex},
      {kOverrideReflectivity, Differ(o.reflectivity, m.reflectivity), kChannelReflectivity},
      {kOverrideAddedColor, Differ(o.addedColor, m.addedColor), kChannelAddedColor},
      {kOverrideAddedColor, o.colorMix != m.colorMix, kChannelColorMix},
      {kOverrideTransparencyPower, o.falloffPower != m.falloffPower, kChannelTransparencyPower},
      {kOverrideEdgeTransparency,
       Differ(o.edgeTransparency, m.edgeTransparency) || o.edgeOpacity != m.edgeOpacity,
       kChannelEdgeTransparency},
      {kOverrideDiffuseFactors, Differ(o.diffuseFactors, m.diffuseFactors), kChannelDiffuseFactors},
      {kOverrideDiffuseExponent, o.diffuseExponent != m.diffuseExponent, kChannelDiffuseExponent},
      {kOverrideSpecularIntensity, o.specularIntensity != m.specularIntensity, kChannelSpecularShape},
  };
  uint32_t channels = 0;
  for (const auto& [term, differs, changed] : terms) {
    if (o.attributeFlags & term && differs) channels |= changed;
  }
  return channels;
}

}  // namespace engine
