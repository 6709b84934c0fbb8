#include "engine/lighting/area_lights/ball_light.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/area_light_query.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

// The disc across the line between the light and the place.
class FacingDisc {
 public:
  FacingDisc(const LightRec& light, const Point& place, const Point& towards)
      : light(light), place(place), towards(towards) {
    // The shortest turn from the z axis, so that the nodes turn as little as they can from place to place.
    Point turn{towards.y, -towards.x, 0}, side;
    if (!PointNormalize(turn)) turn = {1, 0, 0};
    PointCross(side, towards, turn);
    axisX = {turn.y * side.x + turn.x * turn.x, turn.y * side.y + turn.x * turn.y, turn.y * side.z};
    axisY = {-turn.x * side.x + turn.y * turn.x, -turn.x * side.y + turn.y * turn.y, -turn.x * side.z};
  }

  Point At(double x, double y) const {
    const Point& center = light.position;
    return {center.x + x * axisX.x + y * axisY.x, center.y + x * axisX.y + y * axisY.y,
            center.z + x * axisX.z + y * axisY.z};
  }

  SeenPart See(const AreaLightNode& node) const {
    constexpr double kNearby = 3;  // half sides
    SeenPart part;
    if (!part.Find(light, At(node.x, node.y), place)) return part;
    if (!light.falloff) {
      part.light = ShareWithoutCurve(light, node.Area(), part.distance);
      return part;
    }
    const double strength =
        part.distance < kNearby * node.halfWidth
            ? part.FindNearby(CornersOf(node, *this), towards, node.Area(), place)
            : std::fabs(PointDot(towards, part.direction)) * node.Area() / (part.distance * part.distance);
    part.light = FalloffNormalised(*light.falloff, part.distance) * strength / kHalfSpace;
    return part;
  }

 private:
  const LightRec& light;
  const Point &place, &towards;  // the place, and its direction from the light
  Point axisX, axisY;
};

}  // namespace

bool EvaluateDisc(AreaLightQuery& query) {
  Point towards;
  if (!PointNormalize(PointSubtract(towards, query.place, query.light.position))) return false;
  const FacingDisc disc(query.light, query.place, towards);
  const AreaLightSampler& sampler = query.sampler;
  if (sampler.nodes.count > 0) {
    const double reach = 1.0001 * (query.light.radius + sampler.nodes[0].halfWidth);
    query.SetOutline(
        {disc.At(-reach, -reach), disc.At(reach, -reach), disc.At(reach, reach), disc.At(-reach, reach)});
  }
  bool castsRays = query.castsRays;
  Color3 passing;  // of all rays so far
  for (int64_t i = 0; i < sampler.nodes.count && CheckHostNowAndThen(i); ++i) {
    if (castsRays && i == sampler.activeCount) {
      const int64_t lit = int64_t(query.sums.front.count) + query.sums.back.count;
      if (lit == 0) return false;
      castsRays = lit < i;
      const auto count = float(lit);
      query.passing = {passing.red / count, passing.green / count, passing.blue / count};
    }
    const AreaLightNode& node = sampler.nodes[i];
    SeenPart part = disc.See(node);
    part.cosine = PointDot(part.direction, query.normal);
    if (!(part.light > 0) || !(part.cosine > 0 || query.takesBack)) continue;
    Color3 color = node.color;
    if (castsRays) {
      const double x = node.x + query.random.Offset() * node.halfWidth;
      const Point from = disc.At(x, node.y + query.random.Offset() * node.halfHeight);
      if (!query.IsFaced(from) || !query.PassesShadows(from, color)) continue;
      passing += query.passing;
    } else {
      color *= query.passing;
    }
    query.Add(part, color * float(part.light), query.sums);
  }
  return query.sums.front.count + query.sums.back.count > 0;
}

}  // namespace engine
