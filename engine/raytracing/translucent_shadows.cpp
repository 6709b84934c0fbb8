#include <cmath>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- What the ray has crossed ----

static void RaytRecordVolumeHit(const LightRec& light, const GroupRec& group, CrossedGroups& crossed,
                                const Point& point) {
  if (!ThrowsShadow(group, light) || crossed.count == CrossedGroups::kMost) return;
  Point way;
  const double distance = PointLength(PointSubtract(way, point, crossed.last));
  crossed.crossings[crossed.count++] = {&group, float(distance)};
  crossed.last = point;
}

// Up to where the ray first leaves the group: it starts inside when it leaves more often than it enters.
static float WayInside(const CrossedGroups& crossed, const GroupRec* group) {
  float distance = 0, first = 0;
  uint32_t found = 0;
  for (uint32_t i = 0; i < crossed.count; ++i) {
    distance += crossed.crossings[i].distance;
    if (crossed.crossings[i].group == group && found++ == 0) first = distance;
  }
  return found % 2 != 0 ? first : 0;
}

// ---- What volumes leave of the light ----

static Color3 PassingVolume(const MaterialRec& volume, float distance) {
  const Color3 exponent = volume.absorptionLogarithm * (distance / volume.volumeScale);
  return {std::exp(exponent.red), std::exp(exponent.green), std::exp(exponent.blue)};
}

// Goes back from the light, which lies outside of all volumes. Within a range they take less light the
// farther they are from the sample.
static bool RaytVolumeAbsorption(const CrossedGroups& crossed, const LightRec& light, Color3& passing) {
  const bool hasRange = light.flags & kLightShadowRange;
  float before = 0;  // from the sample to where the volume begins
  for (uint32_t i = 0; i < crossed.count; ++i) before += crossed.crossings[i].distance;

  InsideList inside;
  for (uint32_t i = crossed.count; i-- > 0;) {
    const auto& [group, distance] = crossed.crossings[i];
    before -= distance;
    if (IsVolume(*group)) RaytToggleInside(inside, group);
    if (inside.count == 0 || (hasRange && before >= light.shadowRange)) continue;
    Color3 share = PassingVolume(inside.media[inside.count].group->material, distance);
    if (hasRange) share = Blend(share, {1, 1, 1}, before * light.inverseShadowRange);
    passing *= share;
    if (LargestPart(passing) < kLeastRayWeight) return false;
  }
  return true;
}

// ---- The ray ----

static bool LiftStart(const ShadingSampleRec& sample, Point& start, const Point& target) {
  Point direction;
  return IsVolume(*sample.group) && sample.group->flags & kGroupHasNormals &&
         RaytShadowOriginLift(sample, start, PointSubtract(direction, target, start));
}

bool PassesVolumes(ShadingSampleRec& sample, const LightRec& light, Point start, const Point& target,
                   Color3& passing) {
  const bool isLifted = LiftStart(sample, start, target);
  RayContextRec& ray = BeginShadowRay(sample, light, start, target);
  if (isLifted) ray.skipFacet = nullptr;
  RaytCopyInsideList(ray.sample.insideList, sample.insideList);

  CrossedGroups& crossed = *rayTracer.crossed;
  crossed.count = 0;
  crossed.last = start;
  for (; RaytTraceNearest(ray); GoOnBehindSurface(ray, light, target)) {
    const GroupRec& group = *ray.hit.group;
    RaytRecordVolumeHit(light, group, crossed, ray.hit.point);
    if (!IsVolume(group) && !PassSurface(ray, light, passing)) return false;
  }
  if (ShadingSampleRec::Translucency* way = sample.translucency) {
    ++way->count;
    if (!isLifted) way->sum += WayInside(crossed, sample.group);
  }
  return RaytVolumeAbsorption(crossed, light, passing);
}

bool RaytAreaLightShadow(ShadingSampleRec& sample, const LightRec& light, const Point& start,
                         const Point& target, Color3& passing) {
  if (!PassesVolumes(sample, light, start, target, passing)) return false;
  if (IsVolume(*sample.group)) passing *= sample.group->material.volumeTransmission;
  return true;
}

}  // namespace engine
