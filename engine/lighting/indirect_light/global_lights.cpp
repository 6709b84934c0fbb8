#include "engine/lighting/indirect_light/global_lights.h"

#include "engine/lighting/area_lights/area_light_query.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_gels.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

void GillAddGILight(LightRec& light) {
  LightRec** end = &lights.firstGlobal;
  while (*end) end = &(*end)->next;
  *end = &light;
  light.next = nullptr;
}

namespace {

struct ArrivingLight {
  GatheredLight light;
  Point direction;  // each as long as its light is bright

  void Add(Color3 GatheredLight::*kind, const Color3& color, const Point& from) {
    const double brightness = LargestPart(color);
    light.*kind += color;
    direction = PointAlong(direction, from, brightness);
  }
};

}  // namespace

// Buffers of shadows are made for the samples of the picture.
static bool CastsRays(const ShadingSampleRec& place, const LightRec& light) {
  constexpr uint32_t kShadows = kLightRayTracedShadows | kLightShadowBuffer;
  return place.flags & kFeatureShadows && light.flags & kShadows;
}

// Lamps that bake show their photons wherever one of them does.
static bool HasPhotonsInstead(const ShadingSampleRec& place, const LightRec& light) {
  if (light.photonSettings < 0) return false;
  const LightPhotonSettings& photons = photonMap.lights[light.photonSettings];
  const uint32_t shown = photons.Has(kPhotonsBake) ? photonMap.bakedFlags : photons.flags;
  const bool areSeen = shown & kPhotonsInView || (place.parent && shown & kPhotonsInRays);
  return photons.Has(kPhotonsAreDirect) && areSeen;
}

static void AddLight(ArrivingLight& sum, ShadingSampleRec& place, const LightRec& light, uint32_t seed) {
  if (!LightActiveInPass(light) || ShdwLightExcludedFromGroup(*place.group, light)) return;
  if (HasPhotonsInstead(place, light)) return;
  AreaLightQuery query(place, light, place.normal, seed);
  const float factor = query.MayReach() ? AttenuationOfAllParts(light, place.point) : 0;
  if (factor <= 0 || !query.Evaluate(CastsRays(place, light))) return;
  auto& [front, back, specular] = query.sums;
  for (LightSampleSum* part : {&front, &back, &specular}) part->color *= factor;
  if (GelTargetOf(light) == GelTarget::wholeLight) {
    const AlphaColor gel = ShdwEvaluateLightGel(place, light);
    for (LightSampleSum* part : {&front, &back}) ShdwApplyGelColour(gel, part->color);
  }
  Color3 color;
  Point direction;
  if (!(light.flags & kLightNoDiffuse) && query.ResolveForGI(color, direction))
    sum.Add(&GatheredLight::diffuse, color, direction);
  if (!(light.flags & kLightNoSpecular) && query.SpecularForGI(color, direction))
    sum.Add(&GatheredLight::specular, color, direction);
}

static float StrengthOf(const GatheredLight& light) { return LargestPart(light.diffuse + light.specular); }

void GillAddGILightsAtSample(SeenLight& seen, ShadingSampleRec& place, uint32_t seed) {
  ArrivingLight sum;
  for (const LightRec* light = lights.firstGlobal; light; light = light->next) {
    AddLight(sum, place, *light, seed);
  }
  const float before = StrengthOf(seen.light), added = StrengthOf(sum.light);
  seen.light += sum.light;
  if (!PointNormalize(sum.direction)) return;
  const auto mean = [&](double from, float old) {
    return float((added * from + before * old) / (added + before));
  };
  seen.direction = {mean(sum.direction.x, seen.direction.x), mean(sum.direction.y, seen.direction.y),
                    mean(sum.direction.z, seen.direction.z)};
}

}  // namespace engine
