#include "engine/shading/material_falloff.h"

#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"

// How a material changes with the angle at which the eye sees it, and what its opacity does to its colours.
namespace engine {

// 1 for a surface that faces the eye, 0 at its edge.
static float FacingCosine(const ShadingSampleRec& sample) {
  return std::min(std::fabs(Vec3Dot(sample.normal, sample.eye)), 1.0f);
}

static void TintMaterial(MaterialRec& material, uint32_t features) {
  const auto tint = [&](Color3& color) {
    color = material.surface * (0.3f * color.red + 0.59f * color.green + 0.11f * color.blue);
  };
  if (features & kFeatureTintSpecular) tint(material.specular);
  if (features & kFeatureTintAddedColor) tint(material.addedColor);
  if (features & kFeatureTintReflectivity) tint(material.reflectivity);
  if (features & kFeatureSurfaceTransparency) material.transparency = material.surface;
}

static void ScaleColors(MaterialRec& material, float opacity) {
  material.diffuseFactors *= opacity;
  material.addedColor *= opacity;
}

static void ScaleMixAndGlow(ShadingSampleRec& sample, float opacity) {
  sample.material->colorMix *= opacity;
  const int32_t glowGroup = frame.pass.glowGroup;
  if (glowGroup != 0 && glowGroup == sample.group->glowGroup) sample.material->luminous *= opacity;
}

void PremultiplyMaterialOpacity(ShadingSampleRec& sample) {
  MaterialRec& material = *sample.material;
  const float opacity = material.opacity, rest = 1 - opacity;
  const bool restIsClear = sample.flags & kFeatureRestTransparency;
  if (!(material.flags & kMaterialOpacityApplied)) {
    ScaleColors(material, opacity);
    ScaleMixAndGlow(sample, opacity);
    if (restIsClear) material.addedColor += material.transparency * rest;
  }
  material.transparency = restIsClear ? Color3{rest, rest, rest} : material.transparency * rest;
  material.opacity = 1;
}

// Towards its edges a surface thins out with a positive power, and closes with a negative one.
static float EdgeFactor(const MaterialRec& material, float cosine) {
  if (cosine == 0) return 0;
  return material.falloffWeight * CurvePower(cosine, material.falloffPower / cosine) +
         (1 - material.falloffWeight);
}
static float EdgeOpacity(const MaterialRec& material, float cosine, float opacity) {
  const float weight = material.falloffWeight;
  const float curve = CurvePower(1 - cosine, -cosine / material.falloffPower);
  return 1 - (1 - weight + weight * (1 - curve)) * (1 - opacity);
}

static void FallOffPremultiplied(ShadingSampleRec& sample, float cosine) {
  MaterialRec& material = *sample.material;
  if (material.falloffPower < 0) {
    material.opacity = EdgeOpacity(material, cosine, material.opacity);
    PremultiplyMaterialOpacity(sample);
    return;
  }
  const float factor = EdgeFactor(material, cosine);
  if (sample.flags & kFeatureRestTransparency) {
    material.transparency *= factor;
    material.opacity *= factor;
    PremultiplyMaterialOpacity(sample);
    return;
  }
  if (!(material.flags & kMaterialOpacityApplied)) ScaleColors(material, factor * material.opacity);
  const float rest = 1 - factor;
  material.transparency =
      material.transparency * (factor * (1 - material.opacity)) + Color3{rest, rest, rest};
  material.opacity = 1;
}

static void FallOffTransparency(MaterialRec& material, float cosine) {
  const float power = material.falloffPower, weight = material.falloffWeight;
  float share = cosine;
  if (power != 1) {
    const float curve = power >= 0 ? CurvePower(cosine, power) : CurvePower(1 - cosine, -1 / power);
    share = 1 - weight + weight * curve;
  }
  material.opacity = (material.opacity - material.edgeOpacity) * share + material.edgeOpacity;
  material.transparency = Blend(material.edgeTransparency, material.transparency, share);
}

static void FallOffTerms(MaterialRec& material, float cosine) {
  Color3* const terms[] = {&material.diffuseFactors,     &material.specular,   &material.reflectivity,
                           &material.ambientReflectance, &material.addedColor, &material.translucency};
  for (int i = 0; i < 6; ++i) {
    if (material.termPower[i] == 0) continue;
    const float weight = material.termWeight[i];
    *terms[i] *= CurvePower(1 - cosine, material.termPower[i]) * weight + (1 - weight);
  }
}

void FinishMaterial(ShadingSampleRec& sample) {
  MaterialRec& material = *sample.material;
  const bool premultiplied = sample.flags & kFeaturePremultiplied;
  TintMaterial(material, sample.flags);
  if (!(sample.flags & kFeatureAngleFalloff)) {
    if (premultiplied) PremultiplyMaterialOpacity(sample);
    return;
  }
  const float cosine = FacingCosine(sample);
  const bool fallsOff = material.falloffPower != 0 && !(material.flags & kMaterialPlainOpacity);
  if (premultiplied && fallsOff) {
    FallOffPremultiplied(sample, cosine);
  } else if (premultiplied) {
    PremultiplyMaterialOpacity(sample);
  } else if (fallsOff) {
    FallOffTransparency(material, cosine);
  }
  FallOffTerms(material, cosine);
}

// Of the surface alone, before light is absorbed inside.
static float SurfaceOpacity(const ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  const float opacity = sample.group->material.opacity;
  if (material.falloffPower == 0) return opacity;
  if (!(sample.flags & kFeaturePremultiplied)) return material.opacity;
  const float cosine = FacingCosine(sample);
  return material.falloffPower > 0 ? EdgeFactor(material, cosine) * opacity
                                   : EdgeOpacity(material, cosine, opacity);
}

void ApplyTransparencyFalloff(ShadingSampleRec& sample) {
  MaterialRec& material = *sample.material;
  float opacity = SurfaceOpacity(sample);
  if (sample.pathLength > 0) {
    const float meanLength = sample.pathLength / float(sample.pathCount);
    const float passed = std::exp(-meanLength / material.absorptionThickness * 0.6931472f);  // ln 2
    sample.transmission *= passed;
    opacity += (1 - opacity) * (1 - passed);
  }
  if (!(sample.flags & kFeaturePremultiplied)) {
    material.opacity = opacity;
    return;
  }
  ScaleColors(material, opacity);
  if (sample.flags & kFeatureRestTransparency) {
    material.addedColor += sample.group->material.transparency * (1 - opacity);
  } else {
    ScaleMixAndGlow(sample, opacity);
  }
}

float FresnelWeight(ShadingSampleRec& sample) {
  MaterialRec& material = *sample.material;
  if (!(material.flags & (kMaterialFresnelReflection | kMaterialFresnelTransmission))) return 1;
  const FresnelShares shares = RaytFresnel(sample);
  if (material.flags & kMaterialFresnelReflection) {
    const float share = shares.reflected;
    material.reflectivity = Min(material.reflectivity + Color3{share, share, share}, {1, 1, 1});
  }
  return material.flags & kMaterialFresnelTransmission ? shares.transmitted : 1;
}

}  // namespace engine
