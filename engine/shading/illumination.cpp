#include "engine/shading/illumination.h"

#include "engine/lighting/caustics/caustics.h"
#include "engine/lighting/diffuse_light_sum.h"
#include "engine/lighting/indirect_light/indirect_illumination.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_gels.h"
#include "engine/lighting/light_queries.h"
#include "engine/lighting/photons/photon_light.h"
#include "engine/lighting/response_curves.h"
#include "engine/lighting/scattered_light.h"
#include "engine/maps/light_maps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/material_falloff.h"

namespace engine {

// Shaders are told about black lights too.
enum class Asked { all, thoseThatMatter };

// Maps that lights project may change the surface where they fall, its opacity too.
static void Ask(ShadingSampleRec& sample, const LightRec* first, LightRec* LightRec::*next, Asked asked) {
  if (sample.material->flags & kMaterialOpacityApplied) ApplyTransparencyFalloff(sample);
  AddPhotonLight(sample);
  const float opacity = sample.opacity, materialOpacity = sample.material->opacity;
  for (const LightRec* light = first; light; light = light->*next) {
    if (asked == Asked::thoseThatMatter && PassOverBlackLight(sample, *light)) continue;
    if (!LightContribution(sample, *light, sample.normal) || !(light->map || light->gel)) continue;
    bool& isFiltered = AnswerOf(sample, *light).isFiltered;
    if (isFiltered) continue;
    isFiltered = true;
    if (light->map) ApplyLightMap(sample, *light);
    ShdwLuminousObjectLight(sample, *light);
  }
  if (sample.opacity == opacity && sample.material->opacity == materialOpacity) return;
  sample.opacity /= materialOpacity;  // which it holds already
  sample.transmission = {};
  SampleTransparency(sample);
}

void AskLights(ShadingSampleRec& sample) { Ask(sample, lights.first, &LightRec::next, Asked::all); }
void AskAllLights(ShadingSampleRec& sample) {
  Ask(sample, lights.firstOfAll, &LightRec::nextOfAll, Asked::all);
}

bool ShowsHighlights(const ShadingSampleRec& sample) {
  return sample.flags & kFeatureSpecular && !(sample.flags & kFeatureNoSpecular) &&
         sample.material->specularIntensity > 0;
}

float HighlightAt(const ShadingSampleRec& sample, const Vec3& normal, const Vec3& direction, float cosine) {
  const MaterialRec& material = *sample.material;
  const float toEye = Vec3Dot(MirroredDirection(direction, normal, cosine), sample.eye);
  if (toEye <= 0 || toEye < sample.specularCutoff) return 0;
  const float highlight = CurvePower(toEye, material.specularExponent);
  const bool isShaped = sample.flags & kFeatureSpecularIntensity;
  return isShaped ? std::min(1.0f, highlight * material.specularIntensity) : highlight;
}

struct LightSums {
  Color3 diffuse;
  Color3 back;  // falls on the other side of the surface
  Color3 specular;
};

// Areas have it in their answer, worked out with their samples.
static Color3 Highlight(const ShadingSampleRec& sample, const LightRec& light,
                        const LightSampleState& state) {
  if (light.flags & kLightNoSpecular) return {};
  const bool isArea = light.flags3 & kLightArea;
  // Lights that take light away leave no dark highlights.
  Color3 shine = Max((isArea ? state.specular : state.color) * state.factor, {});
  ApplyResponseCurve(light, shine);
  return isArea ? shine : shine * HighlightAt(sample, sample.normal, state.direction, state.cosine);
}

// Lights with a surface may reach both sides at once. What has come through the body has scattered there.
static void AddLightFromBehind(const ShadingSampleRec& sample, const LightRec& light,
                               const LightSampleState& state, LightSums& sums) {
  if (LargestPart(state.behind) == 0) return;
  Color3 arriving = state.behind * state.factor;
  ApplyResponseCurve(light, arriving);
  sums.back += arriving;
  if (LightsThroughBody(sample, light)) sums.diffuse += arriving;
}

float DiffuseShare(const ShadingSampleRec& sample, float cosine) {
  cosine = std::fabs(cosine);
  const bool isShaped = sample.flags & kFeatureDiffuseExponent;
  return isShaped ? CurvePower(cosine, sample.material->diffuseExponent) : cosine;
}

static LightSums SumLights(const ShadingSampleRec& sample) {
  const bool shines = ShowsHighlights(sample);
  LightSums sums;
  sums.specular = sample.specularSum;
  for (const LightRec* light = lights.first; light; light = light->next) {
    const LightSampleState& state = AnswerOf(sample, *light);
    if (!state.lit) continue;
    const Color3 color = state.color * state.factor;
    if (shines && state.cosine > 0) sums.specular += Highlight(sample, *light, state);
    if (!(light->flags & kLightNoDiffuse)) {
      Color3 arriving = color * DiffuseShare(sample, state.cosine);
      ApplyResponseCurve(*light, arriving);
      (state.cosine < 0 ? sums.back : sums.diffuse) += arriving;
      AddLightFromBehind(sample, *light, state, sums);
    }
  }
  return sums;
}

Color3 AddAmbientLight(const ShadingSampleRec& sample, const Color3& diffuse) {
  if (!(sample.flags & kFeatureAmbientScaled)) {
    return Max(diffuse + sample.ambientLight, sample.ambientMinimum);
  }
  const Color3& reflectance = sample.material->ambientReflectance;
  return Max(diffuse + sample.ambientLight * reflectance, sample.ambientMinimum * reflectance);
}

Color3 ReflectedColor(const ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  return sample.flags & kFeatureDiffuseFactors ? material.surface * material.diffuseFactors
                                               : material.surface;
}

// Above the knee light is white, so that strong light bleaches the surface.
static float LightBeyondKnee(float surface, float light, float knee) {
  return light > knee ? light + surface * knee - knee : surface * light;
}

static Color3 ColorUnderLight(const ShadingSampleRec& sample, const Color3& surface, const Color3& light) {
  if (!(sample.flags & kFeatureDiffuseKnee)) return surface * light;
  const float knee = sample.material->diffuseKnee;
  return {LightBeyondKnee(surface.red, light.red, knee), LightBeyondKnee(surface.green, light.green, knee),
          LightBeyondKnee(surface.blue, light.blue, knee)};
}

void IlluminateSample(ShadingSampleRec& sample) {
  if (frame.pass.Gathers()) return SumDiffuseLight(sample);
  if (!GillAddIrradiance(sample)) return;
  Ask(sample, lights.first, &LightRec::next, Asked::thoseThatMatter);

  const MaterialRec& material = *sample.material;
  const uint32_t flags = sample.flags;
  const LightSums light = SumLights(sample);
  sample.specularSum = light.specular;
  KeepForLayers(sample, LayerDesc::kLight, {1, light.diffuse + material.translucency * light.back});
  sample.diffuseLight = AddAmbientLight(sample, light.diffuse);
  const Color3 surface = ReflectedColor(sample);
  KeepForLayers(sample, LayerDesc::kSurface, {material.alpha, surface});

  Color3 result = ColorUnderLight(sample, surface, sample.diffuseLight);
  if (material.colorMix > 0) result = Blend(result, material.surface, material.colorMix);
  if (flags & kFeatureSpecular) result += light.specular * material.specular;
  if (flags & kFeatureTranslucency) result += material.translucency * (light.back * surface);
  if (flags & kFeatureAddedColor) result += material.addedColor;
  AddCausticLight(sample, material.surface, result);
  result += sample.reflection * material.reflectivity;

  sample.alpha = material.alpha;
  sample.color += Max(result, {});
}

void PrepareSampleLighting(ShadingSampleRec& sample) {
  FinishMaterial(sample);
  MaterialRec& material = *sample.material;
  if (sample.flags & kFeatureShadowOpacity) material.opacity *= ShdwShadowFraction(sample);
  if (sample.flags & kFeatureShadowDarkening) {
    material.surface *= 1 - ShdwShadowFraction(sample) * material.alpha;
    material.alpha = 1;
  }
}

static bool MakeClear(ShadingSampleRec& sample) {
  sample.opacity = 0;
  sample.transmission = {1, 1, 1};
  return false;
}

bool SampleTransparency(ShadingSampleRec& sample) {
  MaterialRec& material = *sample.material;
  float opacity = material.opacity * sample.opacity;
  if (opacity == 0) return MakeClear(sample);
  if (sample.flags & kFeatureAlphaOpacity && material.alpha < 1) {
    if (material.alpha == 0) return MakeClear(sample);
    opacity *= material.alpha;
    material.alpha = 1;
  }
  sample.opacity = opacity;

  Color3 clear = material.transparency;
  if (opacity < 1) {
    const float rest = 1 - opacity;
    clear = clear * opacity + Color3{rest, rest, rest};
  }
  sample.transmission = Min(sample.transmission + clear, {1, 1, 1}) * sample.transmissionScale;
  return true;
}

void ShowPlainColor(ShadingSampleRec& sample) {
  sample.alpha = sample.material->alpha;
  sample.color = sample.material->surface;
  sample.eyeDistance = sample.fogDistance = 0;
}

void AddWhatLiesBehind(ShadingSampleRec& sample) {
  Color3& color = sample.color;
  if (sample.opacity <= 0) {
    color = {};
  } else if (sample.opacity < 1) {
    color *= sample.opacity;
  }

  Color3& passing = sample.transmission;
  const float most = HighestPart(passing);
  if (!(most > 0)) return;
  if (most < 1 && (sample.group->featureFlags & kFeatureBoostTransmission)) {
    passing *= std::sqrt(most) / most;
  }
  color += sample.behind * passing;
}

void ApplyFog(ShadingSampleRec& sample) {
  const float amount = FogAmount(sample.fogDistance);
  if (amount <= 0) return;
  KeepForLayers(sample, LayerDesc::kFog, {amount, frame.environment.fogColor});
  if (!frame.settings.fogToAlpha) {
    const Color3& fog = frame.environment.fogColor;
    sample.color = amount == 1 ? fog : Blend(sample.color, fog, amount);
    return;
  }
  sample.alpha = std::max(sample.alpha * (1 - amount), 0.0f);
  if (sample.alpha == 0) sample.color = {};
}

void AddLuminousColor(ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  Color3& color = sample.color;
  if (sample.group->glowGroup != frame.pass.glowGroup) {
    color = {};
  } else if (material.luminousThreshold > 0) {
    const float luminance = 0.299f * color.red + 0.587f * color.green + 0.114f * color.blue;
    if (luminance < material.luminousThreshold) color = {};
    color = Min(material.luminous + color, {1, 1, 1});
  } else {
    color = material.luminous;
  }
}

}  // namespace engine
