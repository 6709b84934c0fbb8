#include "engine/lighting/caustics/group_balls.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/raytracing/tree/facet_parts.h"
#include "engine/runtime/error_state.h"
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
  int64_t round = 0;
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    if (facet.VertexCount() >= 3) visit(facet);
    return CheckHostNowAndThen(round++);
  });
}

// ---- Several balls ----

static bool Overlap(const SpaceBox& a, const SpaceBox& b) {
  return std::ranges::all_of(kCoordinates, [&](const auto axis) {
    return a.minimum.*axis <= b.maximum.*axis && b.minimum.*axis <= a.maximum.*axis;
  });
}

static double RadiusOf(const SpaceBox& box) { return box.IsEmpty() ? 0 : PointLength(box.Size()) / 2; }

namespace {

// Polygons, and the box around what a cell holds of them.
struct Cluster {
  std::vector<FacetRec*> polygons;
  SpaceBox box;

  void Include(FacetRec& polygon, const SpaceBox& cell) {
    const FacetShape shape = ShapeOf(polygon);
    if (!Overlap(BoxOf(shape), cell)) return;
    box.Include(PartOfFacet(shape, cell));
    polygons.push_back(&polygon);
  }
  Cluster Within(const SpaceBox& cell) const {
    Cluster part;
    for (size_t i = 0; i < polygons.size() && CheckHostNowAndThen(int64_t(i)); ++i) {
      part.Include(*polygons[i], cell);
    }
    return part;
  }
};

}  // namespace

// Halves the box as long as that leaves out much of what its ball takes of the view.
static void Divide(const Cluster& cluster, int levels, std::vector<Ball>& balls) {
  constexpr double kWorthwhile = 0.7;
  const SpaceBox& box = cluster.box;
  const Point size = box.Size();
  const auto longest = size.x >= size.y && size.x >= size.z ? &Point::x
                       : size.y >= size.z                   ? &Point::y
                                                            : &Point::z;
  SpaceBox lower = box, upper = box;
  lower.maximum.*longest = upper.minimum.*longest = box.Middle().*longest;
  if (levels > 0) {
    const Cluster halves[] = {cluster.Within(lower), cluster.Within(upper)};
    const double whole = RadiusOf(box), a = RadiusOf(halves[0].box), b = RadiusOf(halves[1].box);
    if (a * a + b * b < kWorthwhile * whole * whole) {
      for (const Cluster& half : halves) {
        if (!half.box.IsEmpty()) Divide(half, levels - 1, balls);
      }
      return;
    }
  }
  balls.push_back({box.Middle(), RadiusOf(box)});
}

std::vector<Ball> BallsAround(const GroupRec& group) {
  constexpr int kLevels = 7;
  constexpr double kBeside = 1e-6;  // a ray hits polygons a little beyond their edges too
  Cluster all;
  ForEachPolygon(group, [&](FacetRec& polygon) {
    all.box.Include(BoxOf(ShapeOf(polygon)));
    all.polygons.push_back(&polygon);
  });
  std::vector<Ball> balls;
  if (!all.polygons.empty()) Divide(all, kLevels, balls);
  for (Ball& ball : balls) ball.radius += kBeside * RadiusOf(all.box);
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
  ForEachPolygon(group, [&](FacetRec& polygon) {
    const FacetShape shape = ShapeOf(polygon);
    const auto& [a, b, c, d] = shape.corners;
    nearest = std::min(nearest, DistanceToTriangle(place, a, b, c));
    if (shape.vertexCount > 3) nearest = std::min(nearest, DistanceToTriangle(place, a, c, d));
  });
  return nearest;
}

}  // namespace engine
