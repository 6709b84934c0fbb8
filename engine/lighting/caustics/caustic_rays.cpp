#include "engine/lighting/caustics/caustic_rays.h"

#include <utility>

#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

static void Begin(RayContextRec& ray, RayContextRec& before) {
  BeginRay(ray, before.sample, before.kind);
  TravelBefore(ray, before.sample);
}

static Point MirroredWay(const RayContextRec& ray) {
  return Mirrored(ray.direction, PointFromVec3(ray.sample.normal));
}

static bool FallsOnSurface(RayContextRec& ray, const Color3& light, CausticMap& map) {
  if (!RaytTraceNearest(ray)) return false;
  GroupRec& group = *ray.hit.facet->group;
  if ((group.material.*map.kind).receiver > 0) CausticDeposit(map, ray.hit.point, light, group);
  return true;
}

// ---- Glass ----

// The weaker part of the light vanishes below a share, and is half of it at most.
static FresnelShares Stressed(FresnelShares shares) {
  constexpr float kLeast = 0.15f, kHalf = 0.5f;
  const bool isMirror = shares.reflected > shares.transmitted;
  float& weaker = isMirror ? shares.transmitted : shares.reflected;
  weaker = weaker > kLeast ? weaker * SmoothStep((weaker - kLeast) / (kHalf - kLeast)) : 0;
  (isMirror ? shares.reflected : shares.transmitted) = 1 - weaker;
  return shares;
}

static void GoOn(RayContextRec& ray, const Color3& light, CausticMap& map) {
  if (!FallsOnSurface(ray, light, map) || !(ray.hit.group->flags & kGroupTransparent)) return;
  RaytShowSurface(ray);
  CausticTracePhoton(ray, light, map);
}

static void ThrowThrough(RayContextRec& ray, Color3 light, CausticMap& map) {
  ShadingSampleRec& sample = ray.sample;
  if (!DimLight(light, sample.opacity, sample.transmission)) return;
  RayContextRec* const next = RaytPushContext();
  if (!next) return;

  Begin(*next, ray);
  TravelBehind(*next, sample);
  next->direction = ray.direction;
  const double before = sample.mediumIndex, behind = next->sample.mediumIndex;
  const Point normal = PointFromVec3(sample.normal);
  FresnelShares shares;
  if (before != behind) {
    const bool isBent = Refract(next->direction, normal, before / behind);
    const double cosine = PointDot(ray.direction, normal);
    shares = isBent ? Stressed(FresnelSharesAt(before, behind, cosine)) : FresnelShares{1, 0};
  }
  if (shares.transmitted > 0) GoOn(*next, light * shares.transmitted, map);
  if (shares.reflected > 0 && sample.material->flags & kMaterialCausticFresnel) {
    Begin(*next, ray);
    next->direction = MirroredWay(ray);
    GoOn(*next, light * shares.reflected, map);
  }
  RaytPopContext();
}

// ---- Mirrors ----

static void ThrowMirrored(RayContextRec& ray, const Color3& light, CausticMap& map) {
  const MaterialRec& material = *ray.sample.material;
  Color3 mirrored = light * material.reflectivity;
  if (material.flags & kMaterialCausticTint) mirrored *= material.causticTint;
  if (!(HighestPart(mirrored) > 0)) return;
  RayContextRec* const next = RaytPushContext();
  if (!next) return;
  Begin(*next, ray);
  next->direction = MirroredWay(ray);
  FallsOnSurface(*next, mirrored, map);
  RaytPopContext();
}

void CausticTracePhoton(RayContextRec& ray, const Color3& light, CausticMap& map) {
  const bool isThrough = map.kind == &MaterialRec::refractionCaustic;
  isThrough ? ThrowThrough(ray, light, map) : ThrowMirrored(ray, light, map);
}

}  // namespace engine
