#include "engine/lighting/diffuse_light_sum.h"

#include <algorithm>

#include "engine/lighting/caustics/caustics.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/illumination.h"

namespace engine {

static Color3 ScatteredColor(const ShadingSampleRec& sample) {
  return Desaturated(ReflectedColor(sample), indirectLight.desaturation);
}

static void Record(LightAccumulation* accumulation, const Color3& color) {
  if (accumulation) AccumulationRecord(*accumulation, color);
}

struct SurfaceLight {
  Color3 front, back;
};

static SurfaceLight SumLights(const ShadingSampleRec& sample, const Color3& surface) {
  SurfaceLight sum;
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    const LightSampleState& state = AnswerOf(sample, *light);
    if (!state.lit || light->flags & kLightNoDiffuse) continue;
    const Color3 arriving = state.color * (state.factor * DiffuseShare(sample, state.cosine));
    const bool isBehind = state.cosine < 0;
    const Color3 behind = (isBehind ? arriving : Color3()) + state.behind * state.factor;
    const Color3 front = isBehind ? Color3() : arriving;
    Record(light->accumulation, surface * (front + behind * sample.material->translucency));
    sum.front += front;
    sum.back += behind;
  }
  return sum;
}

// Groups that are linked to a light shine through that one.
static void AddOwnLight(const ShadingSampleRec& sample, Color3& color) {
  const MaterialRec& material = *sample.material;
  if (sample.group->linkedLights) return;
  if (material.colorMix > 0) {
    color += (material.surface - color * (1 / indirectLight.scale)) * material.colorMix;
  }
  if (sample.flags & kFeatureAddedColor) color += material.addedColor * indirectLight.addedScale;
}

Color3 ScatteredShare(const ShadingSampleRec& sample) {
  return ScatteredColor(sample) * (indirectLight.scale * sample.opacity);
}

void SumDiffuseLight(ShadingSampleRec& sample) {
  const MaterialRec& material = *sample.material;
  const Color3 surface = ScatteredColor(sample);
  AskAllLights(sample);

  const Color3 shown = surface * sample.opacity;
  const SurfaceLight light = SumLights(sample, shown);
  Record(indirectLight.ofPhotons, shown * sample.photonLight);
  Color3 color = AddAmbientLight(sample, light.front) * surface;
  if (sample.flags & kFeatureTranslucency) color += material.translucency * surface * light.back;
  AddCausticLight(sample, surface, color);
  color *= indirectLight.scale;
  AddOwnLight(sample, color);

  sample.alpha = material.alpha;
  sample.color += Max(color, {});
}

void ShdwAddAmbientLight(ShadingSampleRec& sample, const Color3& color) {
  constexpr float kLeast = 1.0f / 256;  // maps may have made the surface black
  if (!(sample.group->featureFlags & kFeatureAmbientScaled)) {
    sample.ambientLight += color;
    return;
  }
  const Color3 reflectance = Max(sample.material->ambientReflectance, {kLeast, kLeast, kLeast});
  sample.ambientLight +=
      {color.red / reflectance.red, color.green / reflectance.green, color.blue / reflectance.blue};
}

}  // namespace engine
