#include "engine/lighting/light_contribution.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/area_light_query.h"
#include "engine/lighting/area_lights/mesh_light.h"
#include "engine/lighting/light_queries.h"
#include "engine/lighting/photons/photon_light.h"
#include "engine/lighting/scattered_light.h"
#include "engine/lighting/shadow_buffers/shadow_filter.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/shadow_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

static bool IsMirroredOrRefracted(RayCode ray) {
  return ray == RayCode::mirrored || ray == RayCode::refracted;
}

bool LightActiveInPass(const LightRec& light) {
  switch ((light.flags2 & kLightPassMode) >> 6) {
    case 1:
      return true;
    case 2:
      return !frame.pass.Gathers();
    case 3:
      return frame.pass.Gathers();
    case 4:
      return frame.globalIllumination && !frame.pass.Gathers() && IsMirroredOrRefracted(RaytCurrentRayKind());
    default:
      return false;
  }
}

bool MayShineOn(const LightRec& light, const GroupRec& group) {
  constexpr uint32_t kWithoutEffect = kLightNoDiffuse | kLightNoSpecular;
  return !ShdwLightExcludedFromGroup(group, light) && (light.flags & kWithoutEffect) != kWithoutEffect;
}

// The smallest cosine at which the light still counts: light from behind has a negative one.
static float CosineThreshold(const ShadingSampleRec& sample, const LightRec& light) {
  if (LightsThroughBody(sample, light)) return -1;
  const bool needsFront = light.map && light.flags & kLightShadowBuffer;
  return sample.flags & kFeatureTranslucency && !needsFront ? -1 : 0;
}

static bool IsSameQuestion(const LightSampleState& state, const ShadingSampleRec& sample, const Vec3& normal,
                           float threshold) {
  return state.facet == sample.facet && state.column == sample.sampleColumn &&
         state.row == sample.sampleRow && state.point == sample.point && state.normal == normal &&
         state.threshold <= threshold && !frame.pass.Gathers();
}

static void KeepQuestion(LightSampleState& state, const ShadingSampleRec& sample, const Vec3& normal,
                         float threshold) {
  state.facet = sample.facet;
  state.column = sample.sampleColumn;
  state.row = sample.sampleRow;
  state.point = sample.point;
  state.normal = normal;
  state.threshold = threshold;
  state.behind = state.specular = {};
  state.isFiltered = false;
}

static bool IsLitFromAfar(const LightRec& light, const Vec3& normal, float threshold,
                          LightSampleState& state) {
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

static float ConeAndSquare(const LightRec& light, const Vec3& direction, double distance) {
  float rest = 1;
  if (light.flags & kLightSpot) {
    rest = ShdwSpotCone(light, direction);
    if (rest <= 0) return 0;
  }
  if (light.flags2 & kLightInverseSquare) {
    rest = float(rest * light.inverseSquareReference / (distance * distance));
  }
  return rest;
}

static float Attenuation(const LightRec& light, const Vec3& direction, double distance) {
  const float rest = ConeAndSquare(light, direction, distance);
  return light.flags & kLightRange ? rest * ShdwDistanceFalloff(light, distance) : rest;
}

static bool IsLitFromNearby(const Point& point, const LightRec& light, const Vec3& normal, float threshold,
                            LightSampleState& state) {
  // A sample this near lies on the light itself, which has no direction there.
  constexpr double kTouching = 1e-12;

  Point toLight;
  Vec3 way;
  Vec3FromPoint(way, PointSubtract(toLight, ShiningPoint(light, point), point));
  const double distance = PointLength(PointFromVec3(way));
  const float facing = Vec3Dot(normal, way);
  if (distance < kTouching || (facing <= 0 && threshold == 0)) return false;

  const float divisor = float(distance);
  state.direction = {way.x / divisor, way.y / divisor, way.z / divisor};
  state.cosine = facing / divisor;
  state.factor = Attenuation(light, state.direction, distance);
  return state.factor > 0;
}

// ---- Lights with a surface ----

static void TakeSums(const LightSampleSums& sums, LightSampleState& state) {
  constexpr double kGrazing = 1e-6;
  const LightSampleSum& front = sums.front;
  state.cosine = float(front.cosine);
  state.color = front.cosine > kGrazing ? front.color * float(1 / front.cosine) : Color3();
  Vec3FromPoint(state.direction, front.direction);
  state.behind = sums.back.color;
  state.specular = sums.specular.color;
}

// For what gathering rays hit, one ray to the middle will do.
static bool AskWholeArea(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal, bool castsRays,
                         LightSampleState& state) {
  WholeLight whole;
  if (!ShdwAreaLightForRay(light, sample.point, whole)) return false;
  state.color = whole.color;
  Vec3FromPoint(state.direction, whole.direction);
  state.cosine = Vec3Dot(normal, state.direction);
  return !castsRays || RaytShadowTest(sample, light);
}

template <class Attenuate>
static float FromMiddle(const LightRec& light, const Point& place, Attenuate attenuate) {
  Point way;
  PointSubtract(way, light.position, place);
  const double distance = PointLength(way);
  if (!(distance > 0)) return 0;
  Vec3 direction;
  return attenuate(light, Vec3FromPoint(direction, PointScale(way, way, 1 / distance)), distance);
}

float AttenuationFromMiddle(const LightRec& light, const Point& place) {
  return FromMiddle(light, place, Attenuation);
}

float AttenuationOfAllParts(const LightRec& light, const Point& place) {
  return FromMiddle(light, place, ConeAndSquare);
}

bool ShdwAreaLightAtSample(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal,
                           bool castsRays, LightSampleState& state) {
  AreaLightQuery query(sample, light, normal);
  if (!query.MayReach()) return false;
  state.factor = AttenuationOfAllParts(light, sample.point);
  if (state.factor <= 0) return false;
  const bool isMesh = light.flags3 & kLightMesh;
  if (frame.pass.Gathers() && !isMesh) return AskWholeArea(sample, light, normal, castsRays, state);
  if (!(frame.pass.Gathers() ? MeshLightEvaluateFromAfar(query, castsRays) : query.Evaluate(castsRays))) {
    return false;
  }
  TakeSums(query.sums, state);
  return true;
}

static bool IsLitFromArea(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal,
                          LightSampleState& state) {
  const bool hasShadows = sample.flags & kFeatureShadows;
  if (!ShdwAreaLightAtSample(sample, light, normal, hasShadows && light.flags & kLightRayTracedShadows,
                             state))
    return false;
  if (!hasShadows || !light.shadow) return true;
  Color3 passing{1, 1, 1};
  if (!ShdoApplyShadow(sample, *light.shadow, state.factor, passing)) return false;
  for (Color3* color : {&state.color, &state.behind, &state.specular}) *color *= passing;
  return true;
}

// ---- All lights ----

bool PassesRayShadows(ShadingSampleRec& sample, const LightRec& light) {
  if (!LightsThroughBody(sample, light)) return RaytShadowTest(sample, light);
  return TraceLightShadow(sample, light, sample.flags & kFeatureTranslucency ? -1 : 0);
}

static bool PassesShadows(ShadingSampleRec& sample, const LightRec& light) {
  if (!(sample.flags & kFeatureShadows)) return true;
  LightSampleState& state = AnswerOf(sample, light);
  if (light.flags & kLightShadowBuffer) {
    return ShdoApplyShadow(sample, *light.shadow, state.factor, state.color);
  }
  return !(light.flags & kLightRayTracedShadows) || PassesRayShadows(sample, light);
}

bool LightReaches(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal) {
  LightSampleState& state = AnswerOf(sample, light);
  if (!LightActiveInPass(light)) {
    state.color = {};
    state.lit = 0;
    return false;
  }
  const float threshold = CosineThreshold(sample, light);
  if (IsSameQuestion(state, sample, normal, threshold)) return state.lit && threshold <= state.cosine;
  KeepQuestion(state, sample, normal, threshold);
  state.lit = 0;

  if (!MayShineOn(light, *sample.group)) return false;

  state.factor = 1;
  state.color = light.color;
  if (light.sampler) {
    state.lit = IsLitFromArea(sample, light, normal, state);
    return state.lit;
  }
  const bool isFaced = light.flags & kLightParallel
                           ? IsLitFromAfar(light, normal, threshold, state)
                           : IsLitFromNearby(sample.point, light, normal, threshold, state);
  state.lit = isFaced && PassesShadows(sample, light);
  return state.lit;
}

bool LightContribution(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal) {
  if (light.photonSettings < 0 || !PhmpLightContribution(sample, light)) {
    return LightReaches(sample, light, normal);
  }
  AnswerOf(sample, light) = {};
  return false;
}

bool PassOverBlackLight(ShadingSampleRec& sample, const LightRec& light) {
  const bool isBlack =
      LargestPart(light.color) == 0 && !(light.map || light.gel || light.sampler || light.responseCurve);
  if (!isBlack || light.flags & kLightRayTracedShadows) return false;
  if (light.shadow && ShdoLeavesTraces(sample, *light.shadow)) return false;
  LightSampleState& state = AnswerOf(sample, light);
  state.facet = nullptr;
  state.lit = 0;
  return true;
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
