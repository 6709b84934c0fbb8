#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "engine/raytracing/ray_context.h"
#include "engine/scene/light_record.h"

// A tree of boxes over all facets of the frame, and the questions that rays ask it.
namespace engine {

void RaytBuildBsp();
void ForgetBsp();

// The length of the way across the scene, and a little more.
double MaximumRayLength();

// The nearest facet that the ray hits goes into `hit`, and the media behind it into the sample's second list.
bool RaytTraceNearest(RayContextRec& ray);

// Whether something blocks the ray on its way to the light. What lets light through dims `passing`.
bool RaytTraceShadow(RayContextRec& ray, const LightRec& light, Color3& passing);

struct RayPath {
  Point start, way;
};

// Whether no facet stands in any of these ways, which lie side by side: quicker than a ray for each. The rays
// are like the model in all but their way. False also where that isn't sure.
bool RaytAreFree(const Ray& model, std::span<const RayPath> paths);

// Whether no facet stands anywhere between the model's start and a quadrangle. False also where that isn't
// sure.
using Corners = std::array<Point, 4>;
bool RaytIsViewFree(const Ray& model, const Corners& corners);

// The parts of a ray from `entry` to `exit` that lie within a box; false when none does.
inline bool RaytClipRayToBox(const Point& origin, const Point& direction, const Point& minimum,
                             const Point& maximum, double& entry, double& exit) {
#pragma GCC unroll 3
  for (const auto axis : kCoordinates) {
    if (direction.*axis == 0 && origin.*axis >= minimum.*axis && origin.*axis <= maximum.*axis) continue;
    const double slope = 1 / direction.*axis;
    const double a = (minimum.*axis - origin.*axis) * slope, b = (maximum.*axis - origin.*axis) * slope;
    entry = std::max(entry, std::min(a, b));
    exit = std::min(exit, std::max(a, b));
  }
  return entry <= exit;
}

// Light after a surface of that opacity, which lets a colour through. False when too little is left to count.
bool DimLight(Color3& light, float opacity, const Color3& transmission);

}  // namespace engine
