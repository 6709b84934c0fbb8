#include "engine/raytracing/shadow_rays.h"

#include <cmath>

#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// The way that a ray skips at its start is a share of that to the light. Light from afar has no such way,
// only an end of the scene: there it is far less than a pixel covers.
static void FindNearestHit(RayContextRec& ray, const LightRec& light) {
  constexpr double kShareOfView = 1e-7;
  if (!(light.flags & kLightParallel)) return;
  const double skipped = NearestHitFrom(ray.origin) + kShareOfView * PointLength(ray.origin);
  ray.nearest = skipped / PointLength(ray.direction);
}

RayContextRec& BeginShadowRay(ShadingSampleRec& sample, const LightRec& light, const Point& start,
                              const Point& target) {
  // A surface that the light lies in does not stand before it.
  constexpr double kWayToLight = 1 - 1e-6;
  RayContextRec& ray = RaytShadowContext();
  BeginRay(ray, sample, kShadowRay);
  ray.origin = start;
  PointSubtract(ray.direction, target, start);
  ray.length = kWayToLight;
  FindNearestHit(ray, light);
  return ray;
}

static Point NormalOf(const FacetRec& facet) { return {facet.plane[0], facet.plane[1], facet.plane[2]}; }

static double DistanceFrom(const FacetRec& facet, const Point& point) {
  return std::fabs(PointDot(NormalOf(facet), point) + facet.plane[3]);
}

static double BendOf(const FacetRec& facet) {
  return facet.VertexCount() == 4 ? DistanceFrom(facet, facet.vertex[3]->InSpace()) : 0;
}

// A quadrangle that only rounding bends is flat to its samples, but two triangles to rays. Those of another
// one in the same place, or beside it, may stand over the samples by as much as both are bent, or a little
// more. They take no light that comes to the same side of both.
static bool IsStillAtStart(const RayContextRec& ray) {
  const FacetRec *const start = ray.startFacet, &facet = *ray.hit.facet;
  if (!start || start->VertexCount() < 3) return false;
  if (!(DistanceFrom(*start, ray.hit.point) < 2 * (BendOf(*start) + BendOf(facet)))) return false;
  const Point own = NormalOf(*start), other = NormalOf(facet);
  return PointDot(own, ray.direction) * PointDot(other, ray.direction) * PointDot(own, other) > 0;
}

bool PassSurface(RayContextRec& ray, const LightRec& light, Color3& passing) {
  if (IsStillAtStart(ray)) return true;
  return RaytFilterShadowHit(ray, light) && DimLight(passing, ray.sample.opacity, ray.sample.transmission);
}

void GoOnBehindSurface(RayContextRec& ray, const LightRec& light, const Point& target) {
  ray.origin = ray.hit.point;
  ray.skipFacet = ray.hit.facet;
  PointSubtract(ray.direction, target, ray.origin);
  FindNearestHit(ray, light);
  RaytCopyInsideList(ray.sample.insideList, ray.sample.crossedList);
}

// Shadows of this light fade with their distance from what throws them.
static bool TraceWithinRange(RayContextRec& ray, const LightRec& light, Color3& passing) {
  const double distance = PointLength(ray.direction);
  if (distance > light.shadowRange) PointScale(ray.direction, ray.direction, light.shadowRange / distance);
  FindNearestHit(ray, light);
  const Point end{ray.origin.x + ray.direction.x, ray.origin.y + ray.direction.y,
                  ray.origin.z + ray.direction.z};
  RaytCopyInsideList(ray.sample.insideList, ray.sample.parent->insideList);
  while (RaytTraceNearest(ray)) {
    if (!PassSurface(ray, light, passing)) return false;
    GoOnBehindSurface(ray, light, end);
  }
  return true;
}

static RayContextRec& BeginPlainShadowRay(ShadingSampleRec& sample, const LightRec& light, const Point& start,
                                          const Point& target) {
  const GroupRec& group = *sample.group;
  RayContextRec& ray = BeginShadowRay(sample, light, start, target);
  ray.checksNeighbors = group.seenSides == SeenSides::both && group.flags & kGroupHasNormals;
  return ray;
}

bool RaytShadowRay(ShadingSampleRec& sample, const LightRec& light, const Point& start, const Point& target,
                   Color3& passing) {
  if (light.flags2 & kLightTranslucency) return RaytAreaLightShadow(sample, light, start, target, passing);
  RayContextRec& ray = BeginPlainShadowRay(sample, light, start, target);
  return light.flags & kLightShadowRange ? TraceWithinRange(ray, light, passing)
                                         : !RaytTraceShadow(ray, light, passing);
}

Point ShadowRayTarget(const LightRec& light, const Point& start) {
  if (!(light.flags & kLightParallel)) return light.position;
  return PointAlong(start, light.direction, MaximumRayLength());
}

static const Ray& ModelRay(ShadingSampleRec& sample, const LightRec& light) {
  const Point& start = sample.surfacePoint;
  return BeginPlainShadowRay(sample, light, start, ShadowRayTarget(light, start));
}

bool NoShadowRayHits(ShadingSampleRec& sample, const LightRec& light, const Corners& target) {
  return CastsPlainRays(light) && RaytIsViewFree(ModelRay(sample, light), target);
}

bool NoShadowRayHits(ShadingSampleRec& sample, const LightRec& light, std::span<const RayPath> paths) {
  return CastsPlainRays(light) && RaytAreFree(ModelRay(sample, light), paths);
}

static bool RaytLightShadowRay(ShadingSampleRec& sample, const LightRec& light) {
  const Point& start = sample.surfacePoint;
  return RaytShadowRay(sample, light, start, ShadowRayTarget(light, start), AnswerOf(sample, light).color);
}

bool RaytShadowTest(ShadingSampleRec& sample, const LightRec& light) {
  return HasCells(sample) ? RaytSubsampledShadow(sample, light) : RaytLightShadowRay(sample, light);
}

}  // namespace engine
