#include "engine/lighting/light_gels.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/sky/map_stack.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"

namespace engine {

GelTarget GelTargetOf(const LightRec& light) {
  if (!light.gel || !light.gel->maps) return GelTarget::none;  // or its file is missing
  if (!(light.flags3 & kLightArea)) return GelTarget::wholeLight;
  return light.flags3 & kLightGelPerReceiver ? GelTarget::seenParts : GelTarget::nodes;
}

// The point along the light's axes, or, where the light comes from a point, the same at depth 1.
static GelPlace PlaceOnGel(const Point& place, const LightRec& light) {
  constexpr float kNearest = 1e-6f;
  Point way;
  PointSubtract(way, place, light.position);
  const auto along = [&](int axis) {
    const double* row = light.transform[axis];
    return float(row[0] * way.x + row[1] * way.y + row[2] * way.z);
  };
  const Vec3 point = {along(0), along(1), along(2)};
  if (light.flags & kLightParallel) return {.point = point, .shaderPoint = point};
  const float depth = std::copysign(std::max(std::fabs(point.z), kNearest), point.z);
  Normalize3d(way.x, way.y, way.z);
  GelPlace result = {{point.x / depth, point.y / depth, 0}, {}, true};
  Vec3FromPoint(result.shaderPoint, way);
  return result;
}

AlphaColor ShdwEvaluateLightGel(const ShadingSampleRec& sample, const LightRec& light) {
  if (!(light.flags3 & kLightArea)) return LookThroughGel(*light.gel, PlaceOnGel(sample.point, light));
  const Vec3& towards = AnswerOf(sample, light).direction;
  return SkyEvaluateEnvironment(*light.gel, Opposite(towards), StackUse::sky);
}

void ShdwApplyGelColour(const AlphaColor& gel, Color3& color) {
  if (gel.alpha <= 0) return;
  const float rest = gel.alpha < 1 ? 1 - gel.alpha : 0, share = 1 - rest;
  color = color * (gel.color * share + Color3{rest, rest, rest});
}

void ShdwLuminousObjectLight(ShadingSampleRec& sample, const LightRec& light) {
  const GelTarget target = GelTargetOf(light);
  // What gathering rays hit sees an area as one part.
  const bool isOnePart = target == GelTarget::seenParts && frame.pass.Gathers();
  if (target != GelTarget::wholeLight && !isOnePart) return;
  LightSampleState& state = AnswerOf(sample, light);
  const AlphaColor gel = ShdwEvaluateLightGel(sample, light);
  for (Color3* color : {&state.color, &state.behind}) ShdwApplyGelColour(gel, *color);
  if (LargestPart(state.color + state.behind) <= 0) state.lit = 0;
}

}  // namespace engine
