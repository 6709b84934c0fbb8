#include "engine/scene/group_material.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/flag_rules.h"

// The surface of a group, from its attribute record.
namespace engine {
namespace {

float Fraction(uint8_t byte) { return tables.ByteFractionTable[byte]; }

void Convert(const ColorARGB& stored, Color3& color) {
  color = {Fraction(stored.red), Fraction(stored.green), Fraction(stored.blue)};
}
void Convert(const ColorARGB& stored, Color3& color, float& scalar) {
  Convert(stored, color);
  scalar = Fraction(stored.alpha);
}

// ---- GrprConvertMaterial ----

void ConvertColors(const AttributeRec& a, MaterialRec& m) {
  Convert(a.surface, m.surface, m.alpha);
  Convert(a.ambientReflectance, m.ambientReflectance, m.initialOpacity);
  Convert(a.specular, m.specular, m.diffuseKnee);
  Convert(a.transparency, m.transparency, m.opacity);
  Convert(a.reflectivity, m.reflectivity);
  Convert(a.addedColor, m.addedColor, m.colorMix);
  Convert(a.edgeTransparency, m.edgeTransparency, m.edgeOpacity);
  Convert(a.diffuseFactors, m.diffuseFactors);
  Convert(a.translucency, m.translucency);
  Convert(a.luminous, m.luminous, m.luminousThreshold);
  Convert(a.causticTint, m.causticTint);
}

void ConvertShape(const AttributeRec& a, MaterialRec& m) {
  m.specularExponent = a.specularExponent;
  m.diffuseExponent = std::abs(a.diffuseExponent);
  m.specularIntensity = std::abs(a.specularIntensity);
  m.refractionIndex = std::max(1.0f, a.refractionIndex);
  m.falloffWeight = a.transparencyWeight;
  m.falloffPower = a.transparencyPower;
  std::ranges::copy(a.termWeights, m.termWeight);
  m.termWeight[5] = a.translucencyWeight;
  std::ranges::copy(a.termPowers, m.termPower);
}

MaterialRec::Glossy Convert(const AttributeRec::Glossy& glossy, float blur) {
  return {blur, glossy.flags, glossy.rays, glossy.coneAngle};
}

void ConvertRays(const AttributeRec& a, MaterialRec& m) {
  m.glossyReflection = Convert(a.glossyReflection, a.reflectionBlur);
  m.glossyRefraction = Convert(a.glossyRefraction, a.refractionBlur);
  const AttributeRec::Caustic& refraction = a.refractionCaustic;
  m.refractionCaustic = {refraction.source, refraction.spread, refraction.exponent, refraction.receiver};
  const float(&rest)[3] = a.reflectionCausticRest;
  m.reflectionCaustic = {a.reflectionCausticSource, rest[0], rest[1], rest[2]};
  m.volumeTransmission = a.volumeTransmission;
  m.volumeScale = a.volumeScale;
  m.scattering = a.scattering;
  m.scatteringDepth = a.scatteringDepth;
  m.absorptionThickness = a.absorptionThickness;
}

void SwitchOff(Color3& color, float& power) {
  color = {};
  power = 0;
}

// Terms that the frame leaves out.
void ApplyFrameSwitches(MaterialRec& m) {
  const FrameSettings& settings = frame.settings;
  if (!settings.transparencies) {
    SwitchOff(m.transparency, m.falloffPower);
    m.opacity = 1;
  }
  if (!settings.diffuseFactorsAllowed) SwitchOff(m.diffuseFactors, m.termPower[0]);
  if (!settings.specularAllowed) SwitchOff(m.specular, m.termPower[1]);
  if (!settings.reflections) SwitchOff(m.reflectivity, m.termPower[2]);
  if (!settings.addedColorAllowed) {
    SwitchOff(m.addedColor, m.termPower[4]);
    m.colorMix = 0;
  }
  if (!settings.translucencyAllowed) SwitchOff(m.translucency, m.termPower[5]);
}

}  // namespace

void GrprConvertMaterial(const AttributeRec& attributes, MaterialRec& material) {
  material = {};
  material.flags = attributes.materialFlags;
  material.attributeFlags = attributes.flags;
  ConvertColors(attributes, material);
  ConvertShape(attributes, material);
  ConvertRays(attributes, material);
  ApplyFrameSwitches(material);
}

// ---- GrprApplyAttributes ----

static void ApplyLevel(GroupRec* group, const AttributeRec& attributes) {
  MaterialRec& material = group->material;
  const uint32_t level = ((material.attributeFlags >> kAttributeLevelShift) + 1) & 15;
  group->renderingLevel = std::min(level, frame.settings.renderingLevel);
  if (frame.settings.depthMode) material.opacity = Fraction(attributes.diffuseFactors.alpha);
  SetFlag(group->flags, kGroupWireframe, group->renderingLevel == kWireframe);
  SetFlag(group->flags, kGroupOwnColor, material.attributeFlags & kAttributeOwnColor);
  SetFlag(group->flags, kGroupFacingTest,
          material.attributeFlags & kAttributeFacingTest && group->renderingLevel > kFlatShading &&
              frame.settings.attributeSwitch);
}

static void ApplyShadowFeatures(GroupRec* group) {
  const uint32_t attributes = group->material.attributeFlags;
  const bool hasShadows = frame.settings.shadows && frame.counters.shadowLights > 0;
  const bool shaded = hasShadows && group->renderingLevel >= kPhongWithShadows;
  const bool takesShadows = shaded && !(attributes & kAttributeUnshadowed);
  const bool catches = shaded && attributes & kAttributeShadowCatcher;
  const bool plainShadows = takesShadows && !catches;

  uint32_t& features = group->featureFlags;
  SetFlag(features, kFeatureCastsShadows, hasShadows && !(attributes & kAttributeNoShadow));
  SetFlag(features, kFeatureShadows, plainShadows);
  SetFlag(features, kFeaturePlaneShadows, plainShadows && attributes & kAttributePlaneShadows);
  SetFlag(features, kFeatureShadowOpacity, takesShadows && catches);
  SetFlag(features, kFeatureShadowDarkening, !takesShadows && catches);
  SetFlag(features, kFeatureFootprints, takesShadows || catches);
}

static void ApplyMaterialFeatures(GroupRec* group) {
  static constexpr FlagRule kRules[] = {
      {kMaterialTintReflectivity, kFeatureTintReflectivity},
      {kMaterialTintSpecular, kFeatureTintSpecular},
      {kMaterialTintAddedColor, kFeatureTintAddedColor},
      {kMaterialSurfaceTransparency, kFeatureSurfaceTransparency},
      {kMaterialPremultiplied, kFeaturePremultiplied},
      {kMaterialRestTransparency, kFeatureRestTransparency},
      {kMaterialBoostTransmission, kFeatureBoostTransmission},
  };
  uint32_t& features = group->featureFlags;
  SetFlags(features, kRules, group->material.flags);
  if (!frame.settings.transparencies) features |= kFeaturePremultiplied;
  SetFlag(features, kFeatureAlphaOpacity, group->material.attributeFlags & kAttributeAlphaOpacity);
}

static void ApplyHighlight(GroupRec* group) {
  constexpr float kInvisible = 1.0f / 16384;
  MaterialRec& material = group->material;
  material.specularExponent = std::max(0.000005f, std::abs(material.specularExponent));
  if (material.attributeFlags & kAttributeLowerKnee && material.diffuseKnee == 1)
    material.diffuseKnee = 0.75f;
  group->highlightCutoff = std::pow(kInvisible / material.specularIntensity, 1 / material.specularExponent);
}

static void ApplyTermFeatures(GroupRec* group) {
  const MaterialRec& material = group->material;
  const bool shines = material.specularIntensity > 0;
  uint32_t& features = group->featureFlags;
  SetFlag(features, kFeatureAmbientScaled, !AllChannelsAre(material.ambientReflectance, 1));
  SetFlag(features, kFeatureSpecular, shines && !AllChannelsAre(material.specular, 0));
  SetFlag(features, kFeatureDiffuseKnee, material.diffuseKnee < 1);
  SetFlag(features, kFeatureAddedColor, !AllChannelsAre(material.addedColor, 0));
  SetFlag(features, kFeatureDiffuseFactors, !AllChannelsAre(material.diffuseFactors, 1));
  SetFlag(features, kFeatureDiffuseExponent, material.diffuseExponent != 0 && material.diffuseExponent != 1);
  SetFlag(features, kFeatureSpecularIntensity, shines && material.specularIntensity != 1);
  SetFlag(features, kFeatureTranslucency, !AllChannelsAre(material.translucency, 0));
}

static void ApplyVolume(GroupRec* group, const AttributeRec& attributes) {
  constexpr float kSmallest = 0.0001f;
  MaterialRec& material = group->material;
  material.absorptionThickness = std::max(kSmallest, material.absorptionThickness);
  const bool isVolume = frame.settings.rayTracing && material.volumeTransmission > 0;
  SetFlag(group->featureFlags, kFeatureVolume, isVolume);
  if (!isVolume) return;
  const auto logarithm = [](uint8_t byte) { return std::log(std::clamp(Fraction(byte), 0.01f, 0.99f)); };
  const ColorARGB& color = attributes.volumeColor;
  material.absorptionLogarithm = {logarithm(color.red), logarithm(color.green), logarithm(color.blue)};
  material.volumeScale = std::max(kSmallest, material.volumeScale);
  material.scatteringDepth = std::max(kSmallest, material.scatteringDepth);
}

static void ApplyLineWidth(GroupRec* group, const AttributeRec& attributes) {
  const auto samples = float(frame.settings.raster.samplesPerSide);
  float width = attributes.lineWidth / 2;
  if (group->flags & kGroupPolylines) {
    group->lineWidth = std::abs(width);
    return;
  }
  if (width <= 0) width = frame.settings.defaultLineWidth;
  const bool isHairline =
      group->flags & kGroupWireframe && !(group->flags & kGroupPluginGeometry) && width <= 0.01f;
  group->lineWidth = isHairline ? samples / 2 : width * samples;
}

void GrprApplyAttributes(GroupRec* group, const AttributeRec& attributes) {
  GrprConvertMaterial(attributes, group->material);
  group->color = attributes.surface;
  ApplyLevel(group, attributes);
  ApplyShadowFeatures(group);
  ApplyMaterialFeatures(group);
  ApplyHighlight(group);
  ApplyTermFeatures(group);
  ApplyVolume(group, attributes);
  ApplyLineWidth(group, attributes);
}

}  // namespace engine
