#include "engine/lighting/light_queries.h"

#include <algorithm>

#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_gels.h"
#include "engine/lighting/shadow_buffers/shadow_filter.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

float ShdwDistanceFalloff(const LightRec& light, double distance) {
  if (!(distance < light.range)) return 0;
  return float(light.falloff ? FalloffCurve(*light.falloff, distance) : 1 - distance / light.range);
}

float ShdwSpotCone(const LightRec& light, const Vec3& direction) {
  return ShdwSpotConeAt(light, float(PointDot(PointFromVec3(direction), light.direction)));
}

float ShdwSpotConeAt(const LightRec& light, float cosine) {
  if (cosine <= light.outerCosine) return 0;
  if (cosine >= light.innerCosine) return 1;
  const float share = (cosine - light.outerCosine) / (light.innerCosine - light.outerCosine);
  if (!(light.flags2 & kLightConeShaped)) return share;
  // An exponent below 1 is stored as its reciprocal and shapes the dark end.
  return light.flags2 & kLightConeSoft ? CurvePower(share, light.coneExponent)
                                       : 1 - CurvePower(1 - share, light.coneExponent);
}

static float FrontCosine(const LightSampleState& state) { return std::max(state.cosine, 0.0f); }

// What arrives of a light that shines on the sample, with its cosine there.
static Color3 LightAfterShadows(ShadingSampleRec& sample, const LightRec& light) {
  LightSampleState& state = AnswerOf(sample, light);
  const float cosine = FrontCosine(state);
  if (light.shadow) return state.color * cosine * ShdoShadowFraction(sample, *light.shadow);
  if (!(light.flags & kLightRayTracedShadows)) return state.color * cosine;
  if (light.sampler) {
    LightSampleState shadowed;
    const bool arrives = ShdwAreaLightAtSample(sample, light, sample.normal, true, shadowed);
    return arrives ? shadowed.color * FrontCosine(shadowed) : Color3();
  }
  const Color3 passing = PassesRayShadows(sample, light) ? state.color : Color3();
  state.color = light.color;
  return passing * cosine;
}

float ShdwShadowFraction(ShadingSampleRec& sample) {
  constexpr uint32_t kCastsShadows = kLightShadowBuffer | kLightRayTracedShadows;
  constexpr float kDark = 1e-4f;
  Color3 all, arriving;
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (!(light->flags & kCastsShadows || light->sampler) || light->map) continue;
    if (!LightReaches(sample, *light, sample.normal)) continue;
    const LightSampleState& state = AnswerOf(sample, *light);
    Color3 share{state.factor, state.factor, state.factor};
    if (GelTargetOf(*light) == GelTarget::wholeLight) {
      ShdwApplyGelColour(ShdwEvaluateLightGel(sample, *light), share);
    }
    all += state.color * share * FrontCosine(state);
    arriving += LightAfterShadows(sample, *light) * share;
  }
  const float most = LargestPart(all);
  return most < kDark ? 0 : std::clamp(1 - LargestPart(arriving) / most, 0.0f, 1.0f);
}

}  // namespace engine
