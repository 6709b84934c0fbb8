#include "engine/lighting/area_lights/mesh_connection.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "engine/runtime/long_sorting.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

// An edge of a facet has the number 4 × facet + edge.
constexpr int64_t kNone = -1;

struct Edge {
  Point lower, higher;  // its ends, in steps that rounding does not pass
  int64_t number;

  auto Ends() const { return std::tie(lower.x, lower.y, lower.z, higher.x, higher.y, higher.z); }
  bool operator<(const Edge& other) const {
    return Ends() != other.Ends() ? Ends() < other.Ends() : number < other.number;
  }
};

struct Connections {
  MeshLightFacet* facets;
  int64_t count;
  GrowArray<Edge> edges;
  GrowArray<int64_t> neighbors;  // of each edge, the same edge of the next facet
  GrowArray<int64_t> waiting;    // facets whose neighbours have still to be visited

  Connections(MeshLightFacet* facets, int64_t count) : facets(facets), count(count) {}
  Connections(const Connections&) = delete;
  ~Connections() {
    edges.Free();
    neighbors.Free();
    waiting.Free();
  }

  bool Allocate() {
    return edges.Reserve(4 * count) && neighbors.Reserve(4 * count) && waiting.Reserve(count);
  }
  bool FindNeighbors();  // false when the run stops
  void FindComponents(int32_t& nextComponent);
  void MergeTriangles();  // leaves facets without a source
};

Point InSteps(const Point& place) {
  constexpr double kStep = 1e-5;
  const auto steps = [](double value) { return std::round(value / kStep); };
  return {steps(place.x), steps(place.y), steps(place.z)};
}

bool Connections::FindNeighbors() {
  for (int64_t i = 0; i < count && CheckHostNowAndThen(i); ++i) {
    const MeshLightFacet& facet = facets[i];
    const std::span corners = facet.Corners();
    for (size_t edge = 0; edge < corners.size(); ++edge) {
      Edge& next = edges[edges.count++];
      next = {InSteps(corners[edge]), InSteps(corners[(edge + 1) % corners.size()]), 4 * i + int64_t(edge)};
      const auto [a, b] = std::tie(next.lower, next.higher);
      if (std::tie(b.x, b.y, b.z) < std::tie(a.x, a.y, a.z)) std::swap(next.lower, next.higher);
    }
  }
  std::fill_n(neighbors.items, 4 * count, kNone);
  const auto sort = [&](auto isBefore) { std::sort(edges.begin(), edges.end(), isBefore); };
  if (!SortWithTurns(edges.count, std::less<Edge>(), sort)) return false;
  for (int64_t i = 1; i < edges.count && CheckHostNowAndThen(i); ++i) {
    const int64_t a = edges[i - 1].number, b = edges[i].number;
    if (edges[i - 1].Ends() != edges[i].Ends() || a / 4 == b / 4 || neighbors[a] != kNone) continue;
    neighbors[a] = b;
    neighbors[b] = a;
  }
  return true;
}

void Connections::FindComponents(int32_t& nextComponent) {
  const auto visit = [&](int64_t facet) {
    facets[facet].component = nextComponent;
    waiting[waiting.count++] = facet;
  };
  int64_t visited = 0;
  for (int64_t i = 0; i < count && !errors.AbortFlag; ++i) {
    if (facets[i].component >= 0) continue;
    for (visit(i); waiting.count > 0 && CheckHostNowAndThen(visited++);) {
      const int64_t facet = waiting[--waiting.count];
      for (int edge = 0; edge < 4; ++edge) {
        const int64_t neighbor = neighbors[4 * facet + edge];
        if (neighbor != kNone && facets[neighbor / 4].component < 0) visit(neighbor / 4);
      }
    }
    ++nextComponent;
  }
}

int LongestEdge(const MeshLightFacet& triangle) {
  const auto squaredLength = [&](int edge) {
    Point way;
    PointSubtract(way, triangle.vertices[(edge + 1) % 3], triangle.vertices[edge]);
    return PointDot(way, way);
  };
  const double lengths[] = {squaredLength(0), squaredLength(1), squaredLength(2)};
  return int(std::ranges::max_element(lengths) - lengths);
}

// A triangle joins the one behind its longest edge, when both lie in one plane.
void Connections::MergeTriangles() {
  constexpr float kInPlane = 0.98f;
  const auto isFree = [](const MeshLightFacet& facet) { return facet.source[0] && !facet.isQuad; };
  for (int64_t i = 0; i < count && CheckHostNowAndThen(i); ++i) {
    MeshLightFacet& facet = facets[i];
    if (!isFree(facet)) continue;
    const int longest = LongestEdge(facet);
    const int64_t edge = neighbors[4 * i + longest];
    if (edge == kNone) continue;
    MeshLightFacet& neighbor = facets[edge / 4];
    if (!isFree(neighbor) || Vec3Dot(facet.normal, neighbor.normal) < kInPlane) continue;
    facet.MergeTriangle(neighbor, longest, int(edge % 4));
    neighbor.source[0] = nullptr;
  }
}

}  // namespace

bool MeshLightConnect(GrowArray<MeshLightFacet>& facets, int64_t first, int32_t& nextComponent) {
  Connections connections(facets.items + first, facets.count - first);
  if (!connections.Allocate() || !connections.FindNeighbors()) return false;
  connections.FindComponents(nextComponent);
  connections.MergeTriangles();
  facets.KeepIf([](const MeshLightFacet& facet) { return facet.source[0] != nullptr; }, first);

  const std::span<MeshLightFacet> group(facets.begin() + first, facets.end());
  const auto isBefore = [](const MeshLightFacet& a, const MeshLightFacet& b) {
    return a.component < b.component;
  };
  return std::ranges::is_sorted(group, isBefore) ||
         SortWithTurns(int64_t(group.size()), isBefore,
                       [=](auto compare) { std::stable_sort(group.begin(), group.end(), compare); });
}

}  // namespace engine
