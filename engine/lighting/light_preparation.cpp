#include "engine/lighting/light_preparation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/four_char_code.h"
#include "engine/lighting/area_lights/area_light_blockers.h"
#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/mesh_light_build.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/indirect_light/global_lights.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_record.h"

namespace engine {

constexpr uint32_t kTag = FourCC("SHDW");

// Where the light is too weak to be seen, it ends. Weak lights reach farther than that, as they always have.
static float VisibleRange(const LightRec& light) {
  constexpr float kLeastVisible = 1.0f / 128, kReachOfWeak = 1.0f / 512, kLeastRoot = 1e-6f;
  const float strength = std::max(LargestPart(light.color), 0.0f);
  const double ofWeak = light.falloff->distance / std::max(std::sqrt(strength * kReachOfWeak), kLeastRoot);
  return float(std::max(ofWeak, light.falloff->distance * std::sqrt(strength / kLeastVisible)));
}

static void ShdwPrepareFalloff(LightRec& light) {
  if (!light.falloff) return;
  FalloffBuildTable(*light.falloff);
  light.flags |= kLightRange;
  if (light.sampler) {
    FalloffPrepareLight(light);
  } else {
    light.range = VisibleRange(light);
  }
}

static void ShdwPrepareAreaLight(LightRec& light) {
  if (!light.sampler) return;
  if (!light.sampler->Build(light)) return ReportOutOfMemory(kTag, 1, 1024);
  const AreaLightShape* shape = light.sampler->shape;
  if (light.flags3 & kLightMesh || (shape && shape->blockerDistance != 0)) frame.needsRayTracer = true;
}

void ShdwBuildLightList() {
  lights.firstOfAll = lights.first;
  for (LightRec* light = lights.first; light; light = light->next) light->nextOfAll = light->next;
}

// Indirect light is divided by what the surface makes of ambient light, which it is added to.
static void ShdwClampGIFactors() {
  constexpr float kLeast = 1.0f / 256;
  for (GroupRec* group = groups.first; group; group = group->next) {
    Color3& reflectance = group->material.ambientReflectance;
    if (group->featureFlags & kFeatureAmbientScaled) reflectance = Max(reflectance, {kLeast, kLeast, kLeast});
  }
}

void PrepareLightsForFlatFacets() {
  for (LightRec* light = lights.first; light && !errors.AbortFlag; light = light->next) {
    GroupRec* gel = std::exchange(light->gel, nullptr);  // its maps are not loaded yet
    ShdwPrepareFalloff(*light);
    ShdwPrepareAreaLight(*light);
    light->gel = gel;
  }
}

void RfrmPrepareLights() {
  for (LightRec* light = lights.first; light && !errors.AbortFlag; light = light->next) {
    ShdwPrepareFalloff(*light);
    ShdwPrepareAreaLight(*light);
  }
  if (errors.AbortFlag) return;
  ShdwClampGIFactors();
}

static bool LeavesAllToPhotons(const LightRec& light) {
  return light.photonSettings >= 0 &&
         (light.flags3 & kLightOwnsGroups || photonMap.lights[light.photonSettings].Has(kPhotonsInView));
}

// What a light projects changes the surface from one sample to the next, which no other can share. Photons
// that all can see are asked at each sample too.
static bool ShinesOnBuffer(const LightRec& light) {
  return light.sampler && light.flags3 & kLightGlobal && !light.map && !LeavesAllToPhotons(light);
}

void ShdwSeparateGlobalLights() {
  if (!frame.globalIllumination) return;
  LightRec** link = &lights.first;
  while (LightRec* light = *link) {
    if (ShinesOnBuffer(*light)) {
      *link = light->next;
      GillAddGILight(*light);
    } else {
      link = &light->next;
    }
  }
}

void ShdwPrepareAreaLights() {
  for (LightRec* light = lights.firstOfAll; light && !errors.AbortFlag; light = light->nextOfAll) {
    if (!(light->flags3 & kLightArea)) continue;
    if (light->flags3 & kLightMesh && !MeshLightBuild(*light)) return;
    CullBlockedNodes(*light);
  }
}

}  // namespace engine
