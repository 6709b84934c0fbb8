#include "engine/lighting/area_lights/mesh_clusters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "engine/runtime/axes.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

constexpr int kMostClusters = 16;

// What tells facets apart: where they are, and where they face.
using Traits = std::array<double, 6>;

double SquaredDistance(const Traits& a, const Traits& b) {
  double square = 0;
  for (size_t i = 0; i < a.size(); ++i) square += (a[i] - b[i]) * (a[i] - b[i]);
  return square;
}

// Cuts the facets in two, again and again, where they differ most.
class Clustering {
 public:
  explicit Clustering(const GrowArray<MeshLightFacet>& facets) : facets(facets) {
    Point least = facets[0].center, most = least;
    for (const MeshLightFacet& facet : facets) {
      for (const auto axis : kCoordinates) {
        least.*axis = std::min(least.*axis, facet.center.*axis);
        most.*axis = std::max(most.*axis, facet.center.*axis);
      }
    }
    middle = {(least.x + most.x) / 2, (least.y + most.y) / 2, (least.z + most.z) / 2};
    size = std::max(PointDistance(least, most) / 2, std::numeric_limits<double>::min());
  }
  ~Clustering() { clusterOf.Free(); }
  Clustering(const Clustering&) = delete;

  bool Run(GrowArray<MeshLightCluster>& clusters) {
    if (!clusterOf.Reserve(facets.count) || !clusters.Reserve(kMostClusters)) return false;
    clusterOf.count = facets.count;
    std::ranges::fill(clusterOf, uint8_t{0});
    std::array<Spread, kMostClusters> spreads = {Measure(0)};
    int count = 1;
    while (count < kMostClusters && CheckHostCallback()) {
      const auto widest = std::max_element(spreads.begin(), spreads.begin() + count,
                                           [](auto& a, auto& b) { return a.deviation < b.deviation; });
      if (!(widest->deviation > 0)) break;
      const int number = int(widest - spreads.begin());
      Split(number, *widest, count);
      *widest = Measure(number);
      spreads[size_t(count)] = Measure(count);
      ++count;
    }
    for (int i = 0; i < count; ++i) {
      if (!CheckHostCallback()) return false;
      clusters[i] = Join(i, spreads[size_t(i)]);
    }
    clusters.count = count;
    return true;
  }

 private:
  struct Spread {
    Traits mean = {};
    size_t trait = 0;  // that differs most
    double deviation = 0;
  };

  Traits TraitsOf(const MeshLightFacet& facet) const {
    const Point place = Difference(facet.center, middle);
    return {place.x / size, place.y / size, place.z / size, facet.normal.x, facet.normal.y, facet.normal.z};
  }

  template <class Visit>
  void ForEachOf(int cluster, Visit visit) const {
    for (int64_t i = 0; i < facets.count; ++i) {
      if (clusterOf[i] == cluster) visit(facets[i], i);
    }
  }

  Spread Measure(int cluster) const {
    Spread spread;
    Traits squares = {};
    double area = 0;
    ForEachOf(cluster, [&](const MeshLightFacet& facet, int64_t) {
      const Traits traits = TraitsOf(facet);
      for (size_t i = 0; i < traits.size(); ++i) {
        spread.mean[i] += facet.area * traits[i];
        squares[i] += facet.area * traits[i] * traits[i];
      }
      area += facet.area;
    });
    constexpr double kRounding = 1e-9;
    for (size_t i = 0; i < squares.size(); ++i) {
      spread.mean[i] /= area;
      const double deviation = squares[i] - spread.mean[i] * spread.mean[i] * area;
      if (deviation <= std::max(spread.deviation, kRounding * area)) continue;
      spread.deviation = deviation;
      spread.trait = i;
    }
    return spread;
  }

  void Split(int cluster, const Spread& spread, int next) {
    ForEachOf(cluster, [&](const MeshLightFacet& facet, int64_t i) {
      if (TraitsOf(facet)[spread.trait] > spread.mean[spread.trait]) clusterOf[i] = uint8_t(next);
    });
  }

  MeshLightCluster Join(int number, const Spread& spread) const {
    MeshLightCluster cluster;
    Point center, normal;  // the latter as long as the area that shows from the front
    Color3 color;
    double area = 0, nearest = std::numeric_limits<double>::max();
    int64_t count = 0;
    ForEachOf(number, [&](const MeshLightFacet& facet, int64_t i) {
      center = PointAlong(center, Difference(facet.center, middle), facet.area);
      normal = PointAlong(normal, PointFromVec3(facet.normal), facet.area);
      color += facet.color * facet.area;
      area += facet.area;
      ++count;
      const double distance = SquaredDistance(TraitsOf(facet), spread.mean);
      if (distance >= nearest) return;
      nearest = distance;
      cluster.facet = i;
    });
    if (count == 1) {
      cluster.shape = facets[cluster.facet];
      return cluster;
    }
    center = PointAlong(middle, center, 1 / area);
    cluster.shape = Square(center, normal, color * float(1 / area));
    ForEachOf(number, [&](const MeshLightFacet& facet, int64_t) {
      cluster.radius = std::max(cluster.radius, PointDistance(facet.center, center) + facet.longestEdge / 2);
    });
    return cluster;
  }

  static MeshLightFacet Square(const Point& center, const Point& normal, const Color3& color) {
    MeshLightFacet square;
    square.center = center;
    square.area = float(PointLength(normal));
    square.longestEdge = std::sqrt(square.area);
    square.color = color;
    square.isQuad = true;
    Point direction = normal;
    Normalize3d(direction.x, direction.y, direction.z);
    Vec3FromPoint(square.normal, direction);
    const Axes axes = AxesUpright(direction);
    const double half = square.longestEdge / 2;
    const auto corner = [&](double x, double y) {
      return PointAlong(PointAlong(center, axes.x, x * half), axes.y, y * half);
    };
    const Point corners[] = {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)};
    std::ranges::copy(corners, square.vertices);
    return square;
  }

  const GrowArray<MeshLightFacet>& facets;
  GrowArray<uint8_t> clusterOf;
  Point middle;  // of the mesh, and half its size
  double size;
};

}  // namespace

bool MeshLightFindClusters(const GrowArray<MeshLightFacet>& facets, GrowArray<MeshLightCluster>& clusters) {
  clusters.count = 0;
  return facets.count == 0 || Clustering(facets).Run(clusters);
}

}  // namespace engine
