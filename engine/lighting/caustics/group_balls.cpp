#include "engine/lighting/caustics/group_balls.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/raytracing/tree/bsp_cells.h"
#include "engine/raytracing/tree/facet_parts.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"

namespace engine {

Ball BallAround(const GroupRec& group) {
  SpaceBox box;
  ForEachRecord<VertexRec>(group.vertices, [&](const VertexRec& vertex) {
    box.Include(vertex.InSpace());
    return true;
  });
  Ball ball{box.Middle()};
  ForEachRecord<VertexRec>(group.vertices, [&](const VertexRec& vertex) {
    ball.radius = std::max(ball.radius, PointDistance(vertex.InSpace(), ball.middle));
    return true;
  });
  return ball;
}

template <class Visit>
static void ForEachPolygon(const GroupRec& group, Visit visit) {
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    if (facet.VertexCount() >= 3) visit(ShapeOf(facet));
    return true;
  });
}

// ---- Several balls ----

static bool Overlap(const SpaceBox& a, const SpaceBox& b) {
  return std::ranges::all_of(kCoordinates, [&](const auto axis) {
    return a.minimum.*axis <= b.maximum.*axis && b.minimum.*axis <= a.maximum.*axis;
  });
}

// Around what the cell holds of the group.
static SpaceBox BoxIn(const GroupRec& group, const SpaceBox& cell) {
  SpaceBox box;
  ForEachPolygon(group, [&](const FacetShape& shape) {
    SpaceBox whole;
    for (const Point& corner : shape.corners) whole.Include(corner);
    if (Overlap(whole, cell)) box.Include(PartOfFacet(shape, whole, cell));
  });
  return box;
}

static double RadiusOf(const SpaceBox& box) { return box.IsEmpty() ? 0 : PointLength(box.Size()) / 2; }

// Halves the box as long as that leaves out much of what its ball takes of the view.
static void Divide(const GroupRec& group, const SpaceBox& box, int levels, std::vector<Ball>& balls) {
  constexpr double kWorthwhile = 0.7;
  const Point size = box.Size();
  const auto longest = size.x >= size.y && size.x >= size.z ? &Point::x
                       : size.y >= size.z                   ? &Point::y
                                                            : &Point::z;
  SpaceBox first = box, second = box;
  first.maximum.*longest = second.minimum.*longest = box.Middle().*longest;
  if (levels > 0) {
    first = BoxIn(group, first);
    second = BoxIn(group, second);
    const double whole = RadiusOf(box), a = RadiusOf(first), b = RadiusOf(second);
    if (a * a + b * b < kWorthwhile * whole * whole) {
      for (const SpaceBox& half : {first, second}) {
        if (!half.IsEmpty()) Divide(group, half, levels - 1, balls);
      }
      return;
    }
  }
  balls.push_back({box.Middle(), RadiusOf(box)});
}

std::vector<Ball> BallsAround(const GroupRec& group) {
  constexpr int kLevels = 7;
  constexpr double kBeside = 1e-6;  // a ray hits polygons a little beyond their edges too
  SpaceBox box;
  ForEachPolygon(group, [&](const FacetShape& shape) {
    for (const Point& corner : shape.corners) box.Include(corner);
  });
  std::vector<Ball> balls;
  if (!box.IsEmpty()) Divide(group, box, kLevels, balls);
  for (Ball& ball : balls) ball.radius += kBeside * RadiusOf(box);
  return balls;
}

// ---- The nearest polygon ----

static double DistanceToEdge(const Point& place, const Point& a, const Point& b) {
  const Point edge = Difference(b, a);
  const double square = PointDot(edge, edge);
  const double share = square > 0 ? std::clamp(PointDot(Difference(place, a), edge) / square, 0.0, 1.0) : 0;
  return PointDistance(place, PointAlong(a, edge, share));
}

static double DistanceToTriangle(const Point& place, const Point& a, const Point& b, const Point& c) {
  const Point first = Difference(b, a), second = Difference(c, a), way = Difference(place, a);
  const Point normal = Cross(first, second);
  const double square = PointDot(normal, normal);
  const double u = PointDot(Cross(way, second), normal), v = PointDot(Cross(first, way), normal);
  if (square > 0 && u >= 0 && v >= 0 && u + v <= square) {
    return std::fabs(PointDot(way, normal)) / std::sqrt(square);
  }
  return std::min({DistanceToEdge(place, a, b), DistanceToEdge(place, b, c), DistanceToEdge(place, c, a)});
}

double DistanceToSurface(const GroupRec& group, const Point& place) {
  double nearest = std::numeric_limits<double>::max();
  ForEachPolygon(group, [&](const FacetShape& shape) {
    const auto& [a, b, c, d] = shape.corners;
    nearest = std::min(nearest, DistanceToTriangle(place, a, b, c));
    if (shape.vertexCount > 3) nearest = std::min(nearest, DistanceToTriangle(place, a, c, d));
  });
  return nearest;
}

}  // namespace engine
