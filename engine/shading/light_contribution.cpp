#include "engine/shading/light_contribution.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/light_queries.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

bool LightActiveInPass(const LightRec& light) {
  switch ((light.flags2 & kLightPassMode) >> 6) {
    case 1:
      return true;
    case 2:
      return !frame.gathering;
    case 3:
      return frame.gathering;
    default:
      return false;  // 4 wants rays that reflect indirect light
  }
}

// The smallest cosine at which the light still counts: light from behind has a negative one.
static float CosineThreshold(const ShadingSampleRec& sample) {
  return sample.flags & kFeatureTranslucency ? -1 : 0;
}

static bool IsSameQuestion(const LightSampleState& state, const ShadingSampleRec& sample, const Vec3& normal,
                           float threshold) {
  return state.facet == sample.facet && state.column == sample.sampleColumn &&
         state.row == sample.sampleRow && state.normal.x == normal.x && state.normal.y == normal.y &&
         state.normal.z == normal.z && state.threshold <= threshold && !frame.gathering;
}

static void KeepQuestion(LightSampleState& state, const ShadingSampleRec& sample, const Vec3& normal,
                         float threshold) {
  state.facet = sample.facet;
  state.column = sample.sampleColumn;
  state.row = sample.sampleRow;
  state.normal = normal;
  state.threshold = threshold;
  state.mapApplied = false;
}

static bool IsLitFromAfar(LightRec& light, const Vec3& normal, float threshold) {
  LightSampleState& state = light.sample;
  Vec3FromPoint(state.direction, light.direction);
  state.cosine = Vec3Dot(normal, state.direction);
  return state.cosine > 0 || threshold < 0;
}

// Of a line light, the point nearest to the sample.
static Point ShiningPoint(const LightRec& light, const Point& point) {
  if (!(light.flags & kLightLine)) return light.position;
  // The axis points from the aim point, where the line ends, back to the light.
  Point offset;
  const double way = std::clamp<double>(PointDot(PointSubtract(offset, light.position, point), light.axis), 0,
                                        light.axisLength);
  PointScale(offset, light.axis, way);
  return PointSubtract(offset, light.position, offset);
}

// What cone and distance leave of the light.
static float Attenuation(const LightRec& light, const Vec3& direction, double distance) {
  float rest = 1;
  if (light.flags & kLightSpot) {
    rest = ShdwSpotCone(light, direction);
    if (rest <= 0) return 0;
  }
  if (light.flags2 & kLightInverseSquare) {
    rest = float(rest * light.inverseSquareReference / (distance * distance));
  }
  if (light.flags & kLightRange) rest *= ShdwDistanceFalloff(light, distance);
  return rest;
}

static bool IsLitFromNearby(const ShadingSampleRec& sample, LightRec& light, const Vec3& normal,
                            float threshold) {
  // A sample this near lies on the light itself, which has no direction there.
  constexpr double kTouching = 1e-12;

  LightSampleState& state = light.sample;
  Point toLight;
  Vec3 way;
  Vec3FromPoint(way, PointSubtract(toLight, ShiningPoint(light, sample.point), sample.point));
  const double distance = PointLength(PointFromVec3(way));
  const float facing = Vec3Dot(normal, way);
  if (distance < kTouching || (facing <= 0 && threshold == 0)) return false;

  const float divisor = float(distance);
  state.direction = {way.x / divisor, way.y / divisor, way.z / divisor};
  state.cosine = facing / divisor;
  state.factor = Attenuation(light, state.direction, distance);
  return state.factor > 0;
}

bool LightContribution(ShadingSampleRec& sample, LightRec& light, const Vec3& normal) {
  LightSampleState& state = light.sample;
  if (!LightActiveInPass(light)) {
    state.color = {};
    state.lit = 0;
    return false;
  }
  const float threshold = CosineThreshold(sample);
  if (IsSameQuestion(state, sample, normal, threshold)) return state.lit && threshold <= state.cosine;
  KeepQuestion(state, sample, normal, threshold);
  state.lit = 0;

  constexpr uint32_t kWithoutEffect = kLightNoDiffuse | kLightNoSpecular;
  if (ShdwLightExcludedFromGroup(*sample.group, light)) return false;
  if ((light.flags & kWithoutEffect) == kWithoutEffect) return false;

  state.factor = 1;
  state.color = light.color;
  state.lit = light.flags & kLightParallel ? IsLitFromAfar(light, normal, threshold)
                                           : IsLitFromNearby(sample, light, normal, threshold);
  return state.lit;
}

// How far the fog has closed, from its start (0) to its end (1).
static float FogProgress(float share) {
  switch (frame.environment.fogKind) {
    case 1:
      return std::min(share, 1.0f);
    case 2:
      return 1 - std::exp(-share);
    case 3:
      return share < 1 ? std::pow(share, 1 - share) : 1;
    case 4:
      return share < 1 ? std::sqrt(1 - (1 - share) * (1 - share)) : 1;
    default:
      return share;
  }
}

float FogAmount(float distance) {
  const Environment& environment = frame.environment;
  const float depth = distance - environment.fogStart;
  if (depth <= 0) return environment.fogStartAmount;
  // Fog without a length is a wall.
  const float progress =
      environment.fogEnd > environment.fogStart ? FogProgress(depth * environment.fogInverseLength) : 1;
  return environment.fogStartAmount + environment.fogAmountRange * progress;
}

}  // namespace engine
