#include "engine/lighting/scattered_light.h"

#include <algorithm>

#include "engine/raytracing/shadow_rays.h"
#include "engine/runtime/color_math.h"

namespace engine {

// Scattered light keeps its colour, so that the surface's own has to cancel out.
static float Reciprocal(float part) { return part > 0 ? 1 / part : 0; }

// The longer its way through the volume, the more evenly light comes out of the dark side.
static float ScatteredShare(const MaterialRec& material, const ShadingSampleRec::Translucency& way,
                            float cosine) {
  float even = std::min(material.scattering, 1.0f);
  if (cosine > 0) return even;
  if (way.sum > 0) {
    const float depth = std::min(way.sum / float(way.count) / material.scatteringDepth, 1.0f);
    even += (1 - even) * depth * depth * (3 - 2 * depth);
  }
  return even - cosine * (1 - even);
}

BodyLight LightThroughBody(const ShadingSampleRec& sample, const ShadingSampleRec::Translucency& way,
                           float cosine) {
  const MaterialRec& material = *sample.material;
  const float opacity = sample.group->material.opacity;
  const bool followsOpacity = material.flags & kMaterialVisibilityTranslucency;
  const float transmission = followsOpacity ? 1 - opacity : material.volumeTransmission;
  if (transmission <= 0) return {};
  const float share = ScatteredShare(material, way, cosine);
  if (followsOpacity) return {share * transmission, opacity};
  return {share, std::max(1 / transmission - material.scattering, 0.0f)};
}

bool TraceLightShadow(ShadingSampleRec& sample, const LightRec& light, float threshold) {
  ShadingSampleRec::Translucency way;
  sample.translucency = &way;
  const bool arrives = RaytShadowTest(sample, light);
  sample.translucency = nullptr;
  if (!arrives) return false;

  LightSampleState& state = AnswerOf(sample, light);
  const BodyLight body = LightThroughBody(sample, way, state.cosine);
  if (body.scattered > 0 && !(light.flags & kLightNoDiffuse)) {
    const Color3& surface = sample.material->surface;
    const Color3 uncolored{Reciprocal(surface.red), Reciprocal(surface.green), Reciprocal(surface.blue)};
    sample.ambientLight += state.color * uncolored * (state.factor * body.scattered);
  }
  if (state.cosine <= 0) return threshold <= state.cosine;
  state.color *= body.direct;
  return true;
}

}  // namespace engine
