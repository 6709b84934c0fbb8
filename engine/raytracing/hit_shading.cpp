#include "engine/raytracing/hit_shading.h"

#include <algorithm>

#include "engine/lighting/light_contribution.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/lighting/visible_light/visible_light.h"
#include "engine/raytracing/hit_maps.h"
#include "engine/raytracing/hit_setup.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/background_colors.h"
#include "engine/shading/effect_rows.h"
#include "engine/shading/illumination.h"
#include "engine/shading/material_falloff.h"

namespace engine {

// ---- Between the ray's start and its end ----

static void ApplyRayFog(ShadingSampleRec& sample) {
  const float amount = std::min(FogAmount(sample.fogDistance), 1.0f);
  if (amount <= 0) return;
  const bool inGlowPass = frame.pass.glowGroup != 0;  // in which fog only hides the glow
  sample.color = Blend(sample.color, inGlowPass ? Color3() : frame.environment.fogColor, amount);
}

static void AddLightOnTheWay(RayContextRec& ray) {
  const VisibleLight light = LightAlongRay(VolumeRay::traced, ray.origin, ray.hit.point);
  ray.sample.color = Blend(ray.sample.color, light.glow, light.opacity) + light.volume;
}

// ---- Hits ----

static void LightHit(ShadingSampleRec& sample) {
  if (sample.group->renderingLevel > kFlatShading) {
    PrepareSampleLighting(sample);
    if (RaytTraceSample(sample)) IlluminateSample(sample);
    return;
  }
  // Its facets were lit before the frame was rendered.
  if (sample.flags & kFeaturePremultiplied) PremultiplyMaterialOpacity(sample);
  RaytTraceSample(sample);
  ShowPlainColor(sample);
}

void RaytShadeHit(RayContextRec& ray) {
  SetUpHit(ray);
  ShadingSampleRec& sample = ray.sample;
  ForgetLightAnswers(sample);
  const GroupRec& group = *sample.group;
  if (lights.firstMap) SampleLightMapsAtHit(ray);
  if (!group.maps || SampleGroupMapsAtHit(ray)) LightHit(sample);
  const bool isSeen = !frame.pass.Gathers();  // and not only what the surface sends to others
  if (isSeen && frame.pass.glowGroup != 0) AddLuminousColor(sample);
  if (group.flags & kGroupTransparent) AddWhatLiesBehind(sample);
  if (!isSeen) return;
  if (sample.flags & kFeatureFog) ApplyRayFog(sample);
  if (frame.visibleVolumes) AddLightOnTheWay(ray);
  if (frame.settings.effectOutput && AddLivePictures(sample)) rayTracer.foundLivePictures = true;
}

// ---- The background ----

void RaytBackground(RayContextRec& ray) {
  ShadingSampleRec& sample = ray.sample;
  sample.alpha = 1;
  sample.color = {};
  if (frame.pass.glowGroup != 0) return;

  constexpr double kFarAway = 1e100;
  Point direction = ray.direction;
  Normalize3d(direction.x, direction.y, direction.z);
  Vec3 towards;
  const AlphaColor seen = GillEnvironmentForRay(ray.kind, Vec3FromPoint(towards, direction));
  sample.color = seen.alpha < 1 ? Blend(BackgroundForRay(towards), seen.color, seen.alpha) : seen.color;
  if (!frame.visibleVolumes) return;
  PointScale(ray.hit.point, direction, kFarAway);
  AddLightOnTheWay(ray);
}

// ---- Surfaces without light ----

// Of a sample whose material maps have changed already.
static void FinishSurface(ShadingSampleRec& sample, float share) {
  FinishMaterial(sample);
  sample.opacity *= share;
  SampleTransparency(sample);
}

void RaytShowSurface(RayContextRec& ray) {
  ray.sample.shadersMayAsk = false;
  SetUpHit(ray);
  if (ray.sample.group->maps) SampleMapsForPassingLight(ray);
  FinishSurface(ray.sample, 1);
  ray.sample.shadersMayAsk = true;
}

// ---- Shadow rays ----

// How much of the group's shadow falls on the sample that asks. With a range it fades on its way.
static float ShadowShare(const RayContextRec& ray, const GroupRec& group, const LightRec& light) {
  if (!ThrowsShadow(group, light)) return 0;
  if (!(light.flags & kLightShadowRange)) return 1;
  Point way;
  PointSubtract(way, ray.hit.point, ray.sample.parent->surfacePoint);
  return std::max(1 - float(PointLength(way)) * light.inverseShadowRange, 0.0f);
}

// Whether the group lets more light through in one place than in another.
static bool VariesInTransparency(const GroupRec& group) {
  constexpr uint32_t kByColor = kFeatureAlphaOpacity | kFeatureSurfaceTransparency;
  constexpr uint32_t kByMaps = kChannelTransparency | kChannelOpacity;
  return group.material.falloffPower != 0 || group.featureFlags & kByColor ||
         (group.maps && group.channels & kByMaps);
}

static void SetUpTransparency(RayContextRec& ray, const GroupRec& group) {
  if (!VariesInTransparency(group)) return TakeMaterial(ray);
  SetUpHit(ray);
  if (group.maps) SampleMapsForPassingLight(ray);
}

static bool IsOpaque(const ShadingSampleRec& sample) {
  const Color3& passing = sample.transmission;
  return sample.opacity >= 1 && passing.red <= 0 && passing.green <= 0 && passing.blue <= 0;
}

bool RaytFilterShadowHit(RayContextRec& ray, const LightRec& light) {
  ShadingSampleRec& sample = ray.sample;
  const GroupRec& group = *ray.hit.group;
  const float share = ShadowShare(ray, group, light);
  if (share == 0 || !(group.flags & kGroupTransparent)) {
    sample.opacity = share;
    sample.transmission = {};
    return !IsOpaque(sample);
  }
  sample.shadersMayAsk = false;
  SetUpTransparency(ray, group);
  FinishSurface(sample, share);
  sample.shadersMayAsk = true;
  return !IsOpaque(sample);
}

}  // namespace engine
