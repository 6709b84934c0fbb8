#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/raytracing/tree/leaf_filter.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- A ray and a facet ----

static bool SameNormal(const FacetRec& facetA, const VertexRec& a, const FacetRec& facetB,
                       const VertexRec& b) {
  if (!(facetA.group->flags & facetB.group->flags & kGroupHasNormals)) return false;
  const Vec3 &first = a.At<Vec3>(facetA.group->normalPlace), &second = b.At<Vec3>(facetB.group->normalPlace);
  return first.x == second.x && first.y == second.y && first.z == second.z;
}

// Whether the facets meet in a vertex without an edge.
static bool AreSmoothNeighbors(const FacetRec& a, const FacetRec& b) {
  for (int i = 0; i < a.VertexCount(); ++i) {
    for (int j = 0; j < b.VertexCount(); ++j) {
      const VertexRec &first = *a.vertex[i], &second = *b.vertex[j];
      if (&first == &second) return true;
      const Point &p = first.InSpace(), &q = second.InSpace();
      if (p.x == q.x && p.y == q.y && p.z == q.z && SameNormal(a, first, b, second)) return true;
    }
  }
  return false;
}

static Point Difference(const Point& a, const Point& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }

static Point Cross(const Point& a, const Point& b) {
  Point cross;
  return PointCross(cross, a, b);
}

// Where the ray meets a triangle of the shape, by Cramer's rule.
static bool MeetTriangle(const RayContextRec& ray, const FacetShape& shape, uint32_t lastVertex,
                         RayHit& hit) {
  const Point& corner = shape.corners[0];
  const Point a = Difference(shape.corners[lastVertex - 1], corner),
              b = Difference(shape.corners[lastVertex], corner), start = Difference(ray.origin, corner);
  const Point normal = Cross(a, b), across = Cross(ray.direction, start);
  const double slope = PointDot(normal, ray.direction), inverse = 1 / slope;
  if (slope * slope <= 1e-20 * PointDot(normal, normal)) return false;
  hit.lastVertex = lastVertex;
  hit.distance = -PointDot(normal, start) * inverse;
  hit.u = PointDot(across, b) * inverse;
  hit.v = -PointDot(across, a) * inverse;
  return (hit.u >= -kFacetTolerance) & (hit.v >= -kFacetTolerance) & (hit.u + hit.v <= 1 + kFacetTolerance);
}

static bool SeesSide(const RayContextRec& ray, const FacetShape& shape) {
  if (shape.group->seenSides == SeenSides::both) return true;
  const Point &a = shape.corners[0], &b = shape.corners[1], &c = shape.corners[2];
  const double slope = PointDot(Cross(Difference(b, a), Difference(c, a)), ray.direction);
  return shape.group->seenSides == SeenSides::averted ? slope > 0 : slope < 0;
}

// Closer than that a ray does not meet anything, so that it leaves the surface that it starts on.
constexpr double kLeastDistance = 1e-6;

// Beyond `limit` is no hit.
static bool HitFacet(const RayContextRec& ray, const FacetShape& shape, double limit, RayHit& hit) {
  if (shape.facet == ray.skipFacet || !(shape.group->flags & ray.kind)) return false;
  if (!MeetTriangle(ray, shape, 2, hit) && !(bsp.hasQuadrangles && MeetTriangle(ray, shape, 3, hit)))
    return false;
  if (!(hit.distance > kLeastDistance && hit.distance < limit) || !SeesSide(ray, shape)) return false;
  hit.facet = shape.facet;
  hit.group = shape.group;
  hit.point = {ray.origin.x + hit.distance * ray.direction.x, ray.origin.y + hit.distance * ray.direction.y,
               ray.origin.z + hit.distance * ray.direction.z};
  const FacetRec* start = ray.checksNeighbors ? ray.startFacet : nullptr;
  return !start || start->VertexCount() < 3 || !AreSmoothNeighbors(*start, *shape.facet);
}

// ---- A ray and a leaf ----

// Calls visit(i, shape) for the facets of a leaf that the ray may hit, in the order of the list, until it
// returns true.
template <class Visit>
static bool ForEachCloseFacet(const LeafFilter& filter, const BspLeaf& leaf, Visit visit) {
  for (uint32_t first = 0; first < leaf.count; first += 4) {
    for (uint32_t close = filter.CloseFacets(first); close != 0; close &= close - 1) {
      const uint32_t i = first + uint32_t(__builtin_ctz(close));
      if (visit(i, bsp.shapes[leaf.facets[i]])) return true;
    }
  }
  return false;
}

static Vectors DirectionOf(const Point& direction) {
  return {FourOf(direction.x), FourOf(direction.y), FourOf(direction.z)};
}

// ---- The nearest facet ----

// The groups whose surfaces a ray meets at the distance of its hit. The ray crosses them all, since it goes
// on behind them.
class CrossedSurfaces {
 public:
  void Clear() { count = 0; }

  // False for a group that is there already.
  bool Add(const GroupRec* group, double distance) {
    const auto end = surfaces + count;
    if (std::find_if(surfaces, end, [=](const Surface& surface) { return surface.group == group; }) != end) {
      return false;
    }
    if (count < std::size(surfaces)) surfaces[count++] = {group, distance};
    return true;
  }

  // What lies farther than that is met again.
  void Cross(double farthest, InsideList& list) const {
    for (uint32_t i = 0; i < count; ++i) {
      if (surfaces[i].distance <= farthest) RaytToggleInside(list, surfaces[i].group);
    }
  }

 private:
  struct Surface {
    const GroupRec* group;
    double distance;
  };
  Surface surfaces[8];
  uint32_t count = 0;
};

// Of surfaces at the same distance the ray shows one where it enters an object, opaque before transparent,
// and only without any such one where it leaves.
static int RankOf(const GroupRec& group, const InsideList& inside) {
  if (PlaceInside(inside, &group)) return 0;
  return group.flags & kGroupTransparent ? 1 : 2;
}

template <class BoxTests>
static bool TraceNearest(RayContextRec& ray) {
  constexpr double kSameDistance = 1e-6;  // the share by which distances may differ
  const InsideList& inside = ray.sample.insideList;
  CrossedSurfaces crossed;
  double near = ray.length, far = ray.length;
  int rank = 0;
  ray.hit.facet = nullptr;
  BspWalk<BoxTests> walk(ray);
  const Vectors direction = DirectionOf(walk.Direction());
  walk.Run([&](const BspLeaf& leaf) {
    const LeafFilter filter(leaf, walk.PointAt(leaf.entry), direction);
    uint32_t found = 0;
    ForEachCloseFacet(filter, leaf, [&](uint32_t i, const FacetShape& shape) {
      RayHit hit;
      if (shape.facet == ray.hit.facet || !HitFacet(ray, shape, far, hit)) return false;
      const bool isNearer = hit.distance < near;
      if (isNearer) crossed.Clear();
      if (!crossed.Add(shape.group, hit.distance)) return false;
      if (isNearer) {
        near = hit.distance - hit.distance * kSameDistance;
        far = hit.distance + hit.distance * kSameDistance;
        walk.SetLimit(far);
      }
      const int newRank = RankOf(*shape.group, inside);
      if (!isNearer && newRank <= rank) return false;
      rank = newRank;
      ray.hit = hit;
      found = i;
      return false;
    });
    if (found > 0) std::swap(leaf.facets[0], leaf.facets[found]);
    return false;
  });
  if (!ray.hit.facet) return false;
  RaytCopyInsideList(ray.sample.crossedList, inside);
  crossed.Cross(ray.hit.distance + kLeastDistance, ray.sample.crossedList);
  return true;
}

// ---- Shadows ----

bool DimLight(Color3& light, float opacity, const Color3& transmission) {
  if (opacity <= 0) return true;
  const float most = std::max({transmission.red, transmission.green, transmission.blue});
  const float share = most <= 0 ? 0 : most < 1 ? opacity / std::sqrt(most) : opacity;
  light *= Color3{1 - opacity, 1 - opacity, 1 - opacity} + transmission * share;
  return LargestPart(light) >= 0.003f;
}

template <class BoxTests>
static bool TraceShadow(RayContextRec& ray, const LightRec& light, Color3& passing) {
  // A hit on the border of two leaves is found in both, but dims the light once.
  std::array<const FacetRec*, 8> crossed = {};
  uint32_t crossedCount = 0;
  BspWalk<BoxTests> walk(ray);
  const Vectors direction = DirectionOf(walk.Direction());
  return walk.Run([&](const BspLeaf& leaf) {
    const LeafFilter filter(leaf, walk.PointAt(leaf.entry), direction);
    return ForEachCloseFacet(filter, leaf, [&](uint32_t i, const FacetShape& shape) {
      RayHit hit;
      if (!HitFacet(ray, shape, ray.length, hit)) return false;
      if (std::ranges::count(crossed, shape.facet) > 0) return false;
      crossed[crossedCount++ % crossed.size()] = shape.facet;
      ray.hit = hit;
      // Traces no ray that could change the leaf's list meanwhile.
      if (PassSurface(ray, light, passing)) return false;
      std::swap(leaf.facets[0], leaf.facets[i]);
      return true;
    });
  });
}

// ---- What this processor can do ----

[[gnu::target("avx2"), gnu::flatten]] static bool TraceNearestWide(RayContextRec& ray) {
  return TraceNearest<EightAtOnce>(ray);
}
[[gnu::target("avx2"), gnu::flatten]] static bool TraceShadowWide(RayContextRec& ray, const LightRec& light,
                                                                  Color3& passing) {
  return TraceShadow<EightAtOnce>(ray, light, passing);
}
[[gnu::flatten]] static bool TraceNearestPlain(RayContextRec& ray) { return TraceNearest<FourAndFour>(ray); }
[[gnu::flatten]] static bool TraceShadowPlain(RayContextRec& ray, const LightRec& light, Color3& passing) {
  return TraceShadow<FourAndFour>(ray, light, passing);
}

static const bool isWide = __builtin_cpu_supports("avx2");

bool RaytTraceNearest(RayContextRec& ray) { return isWide ? TraceNearestWide(ray) : TraceNearestPlain(ray); }

bool RaytTraceShadow(RayContextRec& ray, const LightRec& light, Color3& passing) {
  return isWide ? TraceShadowWide(ray, light, passing) : TraceShadowPlain(ray, light, passing);
}

}  // namespace engine
