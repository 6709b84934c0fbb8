#include "engine/raytracing/secondary_rays.h"

#include <algorithm>
#include <cmath>

#include "engine/raytracing/glossy_rays.h"
#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- What a ray counts ----

// The share that the ray has in the picture, in all and by colour. False when it is not worth tracing.
static bool Weigh(RayContextRec& ray, const ShadingSampleRec& from, float weight, const Color3& color) {
  ray.sample.rayWeight = weight * from.rayFactor;
  ray.sample.rayWeightColor = color * from.rayFactor;
  return ray.sample.rayWeight > kLeastRayWeight;
}

// ---- Where it goes ----

static Point LineOfSight(const ShadingSampleRec& sample) {
  return {-double(sample.eye.x), -double(sample.eye.y), -double(sample.eye.z)};
}

Point Mirrored(const Point& direction, const Point& normal) {
  const double twice = 2 * PointDot(direction, normal);
  return {direction.x - twice * normal.x, direction.y - twice * normal.y, direction.z - twice * normal.z};
}

bool Refract(Point& direction, const Point& normal, double ratio) {
  const double cosine = PointDot(direction, normal);
  const double square = 1 - ratio * ratio * (1 - cosine * cosine);
  if (!(square >= 0)) return false;
  const double along = std::copysign(std::sqrt(square), cosine) - ratio * cosine;
  direction = {ratio * direction.x + along * normal.x, ratio * direction.y + along * normal.y,
               ratio * direction.z + along * normal.z};
  return true;
}

// ---- The media around it ----

static void TravelIn(RayContextRec& ray, const InsideList& media, float refractiveIndex) {
  RaytCopyInsideList(ray.sample.insideList, media);
  ray.sample.mediumIndex = refractiveIndex;
}

void TravelBefore(RayContextRec& ray, const ShadingSampleRec& sample) {
  TravelIn(ray, sample.insideList, sample.mediumIndex);
}

static bool EntersObject(const ShadingSampleRec& sample) {
  const InsideList& behind = sample.crossedList;
  return behind.media[behind.count].group == sample.group;
}

float IndexBehind(const ShadingSampleRec& sample) {
  const InsideList& behind = sample.crossedList;
  if (EntersObject(sample)) return sample.material->refractionIndex;  // maps may have changed it
  return behind.media[behind.count].refractiveIndex;
}

bool TravelBehind(RayContextRec& ray, ShadingSampleRec& sample) {
  const bool entersObject = EntersObject(sample);
  InsideList& behind = sample.crossedList;
  const float index = behind.media[behind.count].refractiveIndex = IndexBehind(sample);
  TravelIn(ray, behind, index);
  return entersObject;
}

// From inside, surfaces neither reflect nor, if their material says so, shine.
static void ShowInnerSide(ShadingSampleRec& sample) {
  sample.material->reflectivity = {};
  if (sample.material->flags & kMaterialDullInside) sample.flags |= kFeatureNoSpecular;
}

// ---- What it brings back ----

static bool FindHit(RayContextRec& ray) { return MayTrace() && RaytTraceNearest(ray); }

// The object takes half of the light over each of its absorption thicknesses.
static void Absorb(RayContextRec& ray, ShadingSampleRec& sample) {
  if (!(sample.material->flags & kMaterialOpacityApplied)) return;
  const auto distance = float(ray.hit.distance);
  sample.pathLength += distance;
  ++sample.pathCount;
  ray.sample.rayFactor = std::exp2(-distance / sample.material->absorptionThickness);
}

static uint32_t KindThroughSurface(const RayContextRec& ray) {
  const RayContextRec* const first = rayTracer.contexts;
  const bool isReflected =
      std::any_of(first, &ray, [](const RayContextRec& before) { return before.kind & kReflectionRay; });
  return isReflected ? kRefractionInReflection : kRefractionRay;
}

static void LookThrough(RayContextRec& ray, ShadingSampleRec& sample, bool entersObject, Color3& sum) {
  BeginRay(ray, sample, KindThroughSurface(ray));
  if (FindHit(ray)) {
    if (entersObject) Absorb(ray, sample);
    RaytShadeHit(ray);
  } else {
    RaytBackground(ray);
  }
  sum += ray.sample.color;
}

Color3 SeenPastAll(RayContextRec& ray, const ShadingSampleRec& sample) {
  if (sample.group->mapFlags & kMapsReflect) return sample.reflection;
  RaytBackground(ray);
  return ray.sample.color;
}

Color3 SeenInMirror(RayContextRec& ray, const ShadingSampleRec& sample) {
  if (!FindHit(ray)) return SeenPastAll(ray, sample);
  RaytShadeHit(ray);
  return ray.sample.color;
}

// ---- The rays ----

void RaytReflect(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum) {
  const Color3 weight = sample.rayWeightColor * sample.material->reflectivity * sample.opacity;
  if (!Weigh(ray, sample, HighestPart(weight), weight)) return;
  const GroupRec& group = *sample.group;
  BeginRay(ray, sample, kReflectionRay);
  ray.direction = Mirrored(LineOfSight(sample), PointFromVec3(sample.normal));
  ray.checksNeighbors = group.seenSides == SeenSides::both && group.flags & kGroupHasNormals;
  TravelBefore(ray, sample);

  if (sample.flags & kFeatureReflectsRays) {  // rays only find what hides the surroundings
    if (!FindHit(ray)) sum += SeenPastAll(ray, sample);
  } else if (MayTrace() && BlurredShare(sample) > 0) {
    sum += TraceGlossyRays(ray, sample);
  } else {
    sum += SeenInMirror(ray, sample);
  }
}

void RaytRefract(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum) {
  bool entersObject = TravelBehind(ray, sample);
  const double before = sample.mediumIndex, after = ray.sample.mediumIndex;
  const Point normal = PointFromVec3(sample.normal);
  ray.direction = LineOfSight(sample);
  if (before != after && !Refract(ray.direction, normal, before / after)) {
    ray.direction = Mirrored(ray.direction, normal);
    TravelBefore(ray, sample);
    entersObject = false;
  }

  sample.flags &= ~kFeatureNoSpecular;
  Color3 weight = sample.rayWeightColor;
  float total = sample.rayWeight;
  if (entersObject) {
    weight *= sample.transmission;
    total = 0.299f * weight.red + 0.587f * weight.green + 0.114f * weight.blue;
  } else {
    ShowInnerSide(sample);
  }
  if (Weigh(ray, sample, total, weight)) LookThrough(ray, sample, entersObject, sum);
}

void RaytTransmit(RayContextRec& ray, ShadingSampleRec& sample, Color3& sum) {
  const bool entersObject = TravelBehind(ray, sample);
  ray.direction = LineOfSight(sample);
  sample.flags &= ~kFeatureNoSpecular;
  if (!entersObject) ShowInnerSide(sample);
  const Color3 weight = sample.rayWeightColor * sample.transmission;
  if (Weigh(ray, sample, HighestPart(weight), weight)) LookThrough(ray, sample, entersObject, sum);
}

}  // namespace engine
