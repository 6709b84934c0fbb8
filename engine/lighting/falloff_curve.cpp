#include "engine/lighting/falloff_curve.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/irradiance.h"
#include "engine/runtime/color_math.h"
#include "engine/scene/light_record.h"

namespace engine {

// Level at the light, and as steep as the inverse square at the distance of full strength.
void FalloffBuildTable(FalloffRec& falloff) {
  const double center = falloff.centerValue, shape = falloff.shape;
  falloff.table = TabulateCurve({0, center}, {1, 1}, 1.0 / CurveTable::kSteps, [=](double t) {
    const double square = t * t, cube = square * t;
    const double end = 3 * square - 2 * cube, endSlope = cube - square;
    return CurvePoint{end + 3 * shape * (t - 2 * square + cube) + endSlope,
                      center * (1 - end) + end - 2 * endSlope};
  });
}

double FalloffCurve(const FalloffRec& falloff, double distance) {
  const double share = distance / falloff.distance;
  return share < 1 ? falloff.table.At(float(share * CurveTable::kSteps)) : 1 / (share * share);
}

double FalloffNormalised(const FalloffRec& falloff, double distance) {
  const double share = distance / falloff.distance;
  return share < 1 ? FalloffCurve(falloff, distance) * (1 - share) + falloff.normalization * share
                   : falloff.normalization;
}

double FalloffRelative(const FalloffRec& falloff, double distance) {
  constexpr double kNearest = 0.1;
  if (distance >= falloff.distance) return 1;
  if (falloff.normalization > 0) return FalloffNormalised(falloff, distance) / falloff.normalization;
  const double share = std::max(distance / falloff.distance, kNearest);
  return FalloffCurve(falloff, share * falloff.distance) * share * share;
}

// The part of a half space that the light fills, seen from a distance. Small balls need their square alone:
// 1 - distance / to the edge.
static double ShareOfView(const LightRec& light, double distance) {
  if (const AreaLightShape* shape = light.sampler->shape) {
    return RectangleSolidAngleOnAxis(shape->width, shape->height, distance) / (2 * std::numbers::pi);
  }
  const double square = double(light.radius) * light.radius, toEdge = std::sqrt(distance * distance + square);
  return square / (toEdge * (toEdge + distance));
}

void FalloffPrepareLight(LightRec& light) {
  constexpr double kWeakest = 1.0 / 512, kSmallest = 1e-30;
  constexpr int kSteps = 20;
  FalloffRec& falloff = *light.falloff;
  falloff.normalization = 1 / std::max(ShareOfView(light, falloff.distance), kSmallest);
  const double strength = LargestPart(light.color) * falloff.normalization;
  const double threshold = std::max(kWeakest / strength, kSmallest);

  double near = 1e-6, far = 10 * falloff.distance;
  for (; ShareOfView(light, far) >= threshold; far *= 2) near = far;
  for (int i = 0; i < kSteps; ++i) {
    const double middle = (near + far) / 2;
    (ShareOfView(light, middle) < threshold ? far : near) = middle;
  }
  light.range = float((near + far) / 2);
}

}  // namespace engine
