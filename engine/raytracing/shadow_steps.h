#pragma once

#include <algorithm>
#include <span>

#include "engine/raytracing/ray_context.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

// What shadow rays of all kinds of lights are made of. Each dims the light that it is given, and returns
// whether some arrives; else the light is left in any state.
namespace engine {

// From a point of the sample's surface towards the light.
bool RaytShadowRay(ShadingSampleRec& sample, const LightRec& light, const Point& start, const Point& target,
                   Color3& passing);
Point ShadowRayTarget(const LightRec& light, const Point& start);

// A hit dims their light in the same way wherever it is.
inline bool CastsPlainRays(const LightRec& light) {
  return !(light.flags2 & kLightTranslucency || light.flags & kLightShadowRange);
}

// Whether all rays on these ways would leave the light as it is: quicker than the rays. False also where that
// isn't sure.
bool NoShadowRayHits(ShadingSampleRec& sample, const LightRec& light, std::span<const RayPath> paths);

// The same for all rays from the sample to a quadrangle.
bool NoShadowRayHits(ShadingSampleRec& sample, const LightRec& light, const Corners& target);

// Volumes dim the light on its way through them.
inline bool IsVolume(const GroupRec& group) {
  return group.featureFlags & kFeatureVolume && !(group.material.flags & kMaterialVisibilityTranslucency);
}
bool PassesVolumes(ShadingSampleRec& sample, const LightRec& light, Point start, const Point& target,
                   Color3& passing);

// And a sample's own volume, when light enters it.
bool RaytAreaLightShadow(ShadingSampleRec& sample, const LightRec& light, const Point& start,
                         const Point& target, Color3& passing);

// The mean over the samples of a shading block.
bool RaytSubsampledShadow(ShadingSampleRec& sample, const LightRec& light);

// Smooth facets are flat, and would throw their own shadow where light grazes them. The start of the ray
// moves up to the round surface that they stand for; false when it need not.
bool RaytShadowOriginLift(const ShadingSampleRec& sample, Point& start, const Point& direction);

// ---- From surface to surface ----

// In units of the scene, and less close to the viewer: a scene may be tiny as a whole.
inline double NearestHitFrom(const Point& place) { return kNearestHit * std::min(PointLength(place), 1.0); }

RayContextRec& BeginShadowRay(ShadingSampleRec& sample, const LightRec& light, const Point& start,
                              const Point& target);
bool PassSurface(RayContextRec& ray, const LightRec& light, Color3& passing);  // the one that the ray has hit
void GoOnBehindSurface(RayContextRec& ray, const LightRec& light, const Point& target);

}  // namespace engine
