#include "engine/lighting/indirect_light/gather_ray.h"

#include <algorithm>

#include "engine/lighting/diffuse_light_sum.h"
#include "engine/lighting/indirect_light/light_gathering.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

constexpr LightRec kSurroundings = [] {
  LightRec light;
  light.number = LightRec::kNoNumber;
  light.flags = kLightParallel;
  return light;
}();

// ---- What hides the surroundings ----

namespace {

// Things hide them the less the farther they are away, and from the occlusion distance on not at all.
class OpenView {
 public:
  void Pass(double distance, const Color3& transmission) {
    const float nearer = std::max(ShareNearer(distance), counted);
    seen += passing * (nearer - counted);
    passing *= transmission;
    counted = nearer;
  }
  Color3 Seen() const { return seen + passing * (1 - counted); }
  bool IsClosed() const { return HighestPart(passing) * (1 - counted) <= kFaintestLight; }

 private:
  // Of what there is to hide.
  static float ShareNearer(double distance) {
    const double farthest = gi.settings.occlusionDistance;
    if (farthest <= 0) return 0;
    return SmoothStep(float(std::min(distance / farthest, 1.0)));
  }

  Color3 seen, passing{1, 1, 1};
  float counted = 0;
};

}  // namespace

// Volumes dim light on its way, which takes longer to find out.
static Color3 ShadowedSurroundings(ShadingSampleRec& place, const Vec3& towards) {
  const double farthest = gi.settings.occlusionDistance;
  const double length = farthest > 0 ? std::min(farthest, MaximumRayLength()) : MaximumRayLength();
  const Point& start = place.surfacePoint;
  const Point target = PointAlong(start, PointFromVec3(towards), length);
  Color3 passing{1, 1, 1};
  if (farthest <= 0 && !giGathering.hasVolumes) {
    RayContextRec& ray = BeginShadowRay(place, kSurroundings, start, target);
    return RaytTraceShadow(ray, kSurroundings, passing) ? Color3() : passing;
  }
  if (!PassesVolumes(place, kSurroundings, start, target, passing)) passing = {};
  const CrossedGroups& crossed = *rayTracer.crossed;
  OpenView view;
  if (crossed.count > 0) view.Pass(crossed.crossings[0].distance, passing);
  return view.Seen();
}

// ---- What surfaces send back ----

static void Aim(RayContextRec& ray, ShadingSampleRec& from, const Vec3& towards, uint32_t kind) {
  BeginRay(ray, from, kind);
  TravelBefore(ray, from);
  ray.direction = PointFromVec3(towards);
  ray.nearest = NearestHitFrom(ray.origin);
}

static Color3 TransmissionOf(const ShadingSampleRec& sample) {
  return sample.group->flags & kGroupTransparent ? sample.transmission : Color3();
}

// Follows the ray through all that is transparent. False when that doesn't tell how much of the surroundings
// shows.
static bool LookAtSurfaces(RayContextRec& ray, Color3& light, OpenView& view) {
  const Kept<int32_t> depth(frame.pass.gatherDepth);
  const Kept<Color3> share(indirectLight.share);
  frame.pass.gatherDepth = 1;
  Color3 passing{1, 1, 1};
  bool crossesVolumes = false;
  double distance = 0;
  while (HighestPart(passing) > kFaintestLight) {
    if (!RaytTraceNearest(ray)) return !crossesVolumes;
    distance += ray.hit.distance;
    indirectLight.share = passing;
    RaytShadeHit(ray);
    light += ray.sample.color * passing;

    const Color3 behind = TransmissionOf(ray.sample);
    const GroupRec& group = *ray.hit.group;
    if (ThrowsShadow(group, kSurroundings)) view.Pass(distance, behind);
    crossesVolumes |= IsVolume(group);
    passing *= behind;
    ray.origin = ray.hit.point;
    ray.skipFacet = ray.hit.facet;
    RaytCopyInsideList(ray.sample.insideList, ray.sample.crossedList);
  }
  return !crossesVolumes && view.IsClosed();
}

// Surfaces that take no shadows see all of the surroundings.
static bool IsShadowed(const GroupRec& group) {
  constexpr uint32_t kUnshadowed = kAttributeUnshadowed | kAttributeShadowCatcher;
  return group.renderingLevel >= kPhongWithShadows && !(group.material.attributeFlags & kUnshadowed);
}

Color3 GillTraceGatherRay(ShadingSampleRec& place, const Vec3& towards, Color3& surfaces) {
  OpenView view;
  bool knowsView = false;
  if (RayContextRec* ray = gi.settings.bounces > 0 ? RaytPushContext() : nullptr) {
    Aim(*ray, place, towards, kGroupVisible | kGroupCastsShadows);
    knowsView = LookAtSurfaces(*ray, surfaces, view);
    RaytPopContext();
  }
  if (!gi.settings.isSurrounded) return {};
  if (!IsShadowed(*place.group)) return {1, 1, 1};
  return knowsView ? view.Seen() : ShadowedSurroundings(place, towards);
}

// ---- Further surfaces ----

// The light comes to this one evenly, as far as one ray can tell.
void GillGatherRay(ShadingSampleRec& sample) {
  const Color3 scattered = ScatteredShare(sample);
  if (frame.pass.gatherDepth >= gi.settings.bounces || HighestPart(scattered) <= kFaintestLight) return;
  RayContextRec* ray = RaytPushContext();
  if (!ray) return;
  const Kept<int32_t> depth(frame.pass.gatherDepth);
  const Kept<Color3> share(indirectLight.share);
  ++frame.pass.gatherDepth;
  indirectLight.share *= scattered;
  Aim(*ray, sample, sample.normal, kGroupVisible);
  if (RaytTraceNearest(*ray)) {
    RaytShadeHit(*ray);
    ShdwAddAmbientLight(sample, ray->sample.color);
  }
  RaytPopContext();
}

}  // namespace engine
