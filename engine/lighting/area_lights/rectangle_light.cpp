#include "engine/lighting/area_lights/rectangle_light.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/area_light_query.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/light_gels.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"

namespace engine {

// ---- How a node looks ----

RectangleView::RectangleView(const LightRec& light)
    : light(light),
      shape(*light.sampler->shape),
      axisX{light.transform[0][0], light.transform[0][1], light.transform[0][2]} {
  PointSetLength(axisX, 1);
}

Point RectangleView::At(double x, double y) const {
  Point point{x, y, 0};
  TransformPoint4d(point.x, point.y, point.z, light.transform);
  return point;
}

std::array<Point, 4> RectangleView::Outline() const {
  const double x = 0.5001 * shape.width, y = 0.5001 * shape.height;
  return {At(-x, -y), At(x, -y), At(x, y), At(-x, y)};
}

AreaLightNode RectangleView::Node(float x, float y, float halfWidth, float halfHeight,
                                  const Color3& color) const {
  AreaLightNode node{x, y, halfWidth, halfHeight, color, LargestPart(color), {}};
  Vec3FromPoint(node.place, At(x, y));
  return node;
}

static double Power(double base, double exponent) {
  if (exponent == 0) return 1;
  if (exponent == 1) return base;
  return exponent == 2 ? base * base : std::pow(base, exponent);
}

double RectangleView::Lobe(const Point& direction) const {
  double exponent = shape.exponentX;
  if (shape.exponentX != shape.exponentY) {
    const double along = std::min(std::fabs(PointDot(direction, axisX)), 1.0);
    const double across = std::sqrt(1 - along * along);
    exponent = (across * shape.exponentY + along * shape.exponentX) / (across + along);
  }
  return Power(std::fabs(PointDot(direction, light.direction)), exponent);
}

SeenPart RectangleView::See(const AreaLightNode& node, const Point& place) const {
  constexpr double kNearby = 3;  // half sides
  constexpr double kEdgeOn = 1e-6;
  SeenPart part;
  if (!part.Find(light, PointFromVec3(node.place), place)) return part;
  if (!light.falloff) {
    part.light = part.weight = ShareWithoutCurve(light, node.Area(), part.distance) * Lobe(part.direction);
    return part;
  }
  double size;  // in the view
  if (part.distance < kNearby * std::max(node.halfWidth, node.halfHeight)) {
    part.weight = part.FindNearby(CornersOf(node, *this), light.direction, node.Area(), place) / kHalfSpace;
    size = part.weight / std::max(std::fabs(PointDot(light.direction, part.direction)), kEdgeOn);
  } else {
    size = node.Area() / (kHalfSpace * part.distance * part.distance);
    part.weight = size * std::fabs(PointDot(light.direction, part.direction));
  }
  part.light = shape.isShaped ? size * Lobe(part.direction) : part.weight;
  return part;
}

// ---- What it gives to one place ----

namespace {

class RectangleSampling {
 public:
  RectangleSampling(AreaLightQuery& query, const RectangleView& view, SeenParts& seen)
      : query(query), view(view), seen(seen), hasGel(GelTargetOf(query.light) == GelTarget::seenParts) {}

  // Flat, as each place looks at all parts.
  [[gnu::flatten]] bool Run() {
    const GrowArray<AreaLightNode>& nodes = query.sampler.nodes;
    double light = 0, weight = 0, distance = 0;
    const bool hasSeenAll = ForEachWithTurns(nodes.count, [&](int64_t i) {
      // Made in its place: a copy would have to wait for it.
      const SeenPart& part = *new (&seen.parts[size_t(i)]) SeenPart(See(nodes[i]));
      light += part.light;
      distance += part.distance * part.light;
      weight += part.weight;
    });
    if (!hasSeenAll || !(weight > 0)) return false;
    if (query.light.falloff) falloff = FalloffNormalised(*query.light.falloff, distance / light);

    const double rays = query.RayBudget(double(nodes.count), weight);
    const PartSampling sampling{query.random, rays, weight, light, query.GroupingShare()};
    sampling.Run(seen, query.castsRays, query.takesBack, *this);
    return query.sums.front.count + query.sums.back.count > 0;
  }

  bool Sample(int64_t i, bool castsRay) {
    return Sample(query.sampler.nodes[i], seen.parts[size_t(i)], castsRay);
  }

  void SampleOften(int64_t i, int64_t count) {
    const AreaLightNode& node = query.sampler.nodes[i];
    const auto columns = int64_t(std::sqrt(double(count))), rows = count / columns;
    const float halfWidth = node.halfWidth / float(columns), halfHeight = node.halfHeight / float(rows);
    for (int64_t row = 0; row < rows && CheckHostCallback(); ++row) {
      for (int64_t column = 0; column < columns; ++column) {
        const AreaLightNode cell = view.Node(node.x - node.halfWidth + float(2 * column + 1) * halfWidth,
                                             node.y - node.halfHeight + float(2 * row + 1) * halfHeight,
                                             halfWidth, halfHeight, node.color);
        const SeenPart part = See(cell);
        if (part.cosine >= 0 || query.takesBack) Sample(cell, part, query.castsRays);
      }
    }
  }

  bool EndsGroup(int64_t) const { return false; }

 private:
  SeenPart See(const AreaLightNode& node) const {
    SeenPart part = view.See(node, query.place);
    part.cosine = PointDot(part.direction, query.normal);
    part.weight *= node.brightness * (query.takesBack ? std::fabs(part.cosine) : std::max(part.cosine, 0.0));
    return part;
  }

  bool Sample(const AreaLightNode& node, const SeenPart& part, bool castsRay) {
    Color3 color = node.color;
    Point from;
    if (castsRay) {
      const double x = node.x + query.random.Offset() * node.halfWidth;
      const double y = node.y + query.random.Offset() * node.halfHeight;
      from = view.At(x, y);
      if (!query.IsFaced(from)) return false;
    }
    if (hasGel) {
      Vec3FromPoint(AnswerOf(query.sample, query.light).direction, part.direction);
      ShdwApplyGelColour(ShdwEvaluateLightGel(query.sample, query.light), color);
      if (LargestPart(color) <= 0) return false;
    }
    if (!castsRay) {
      color *= query.passing;
    } else if (!query.PassesShadows(from, color)) {
      return false;
    }
    query.Add(part, color * float(part.light * falloff), query.sums);
    return true;
  }

  AreaLightQuery& query;
  const RectangleView& view;
  SeenParts& seen;
  bool hasGel;
  double falloff = 1;
};

}  // namespace

bool EvaluateRectangle(AreaLightQuery& query) {
  const RectangleView view(query.light);
  query.SetOutline(view.Outline());
  SeenParts seen(query.sampler.nodes.count);
  return !seen.parts.empty() && RectangleSampling(query, view, seen).Run();
}

}  // namespace engine
