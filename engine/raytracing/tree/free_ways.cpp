#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/raytracing/tree/bsp_walk.h"
#include "engine/raytracing/tree/facet_hits.h"
#include "engine/runtime/lanes.h"

// Is the way free for many rays at once? Most are, and one walk tells it for all.
namespace engine {

// ---- The beam ----

// Whether a beam around the ray meets a facet of which all.MayMeet(facet) holds, in a leaf of which the same
// does.
template <class BoxTests, class Ways>
static bool MeetBeam(const Ray& ray, const BeamWidth& width, Ways& all) {
  BspWalk<BoxTests> walk(ray, width);
  return walk.Run([&](BspLeaf& leaf, const LeafWay& way) {
    if (!all.MayMeet(leaf)) return false;
    const Point first = width.At(walk.ShareAt(way.entry)), last = width.At(walk.ShareAt(way.exit));
    const Point widest{std::max(first.x, last.x), std::max(first.y, last.y), std::max(first.z, last.z)};
    const LeafFilter<typename BoxTests::Lanes, true> filter(leaf, walk.PointAt(way.entry), walk.Direction(),
                                                            way.exit - way.entry, widest);
    return ForEachCloseFacet(
        filter, leaf, [&](uint32_t, FacetRec& facet) { return MayHit(ray, facet) && all.MayMeet(facet); });
  });
}

// The ray in the middle of all from one box to the other. False when they are far too wide or out of reach,
// or no numbers.
static bool FindBeam(const SpaceBox& starts, const SpaceBox& ends, Ray& middle, BeamWidth& width) {
  constexpr double kWidest = 1000;
  middle.origin = starts.Middle();
  middle.direction = Difference(ends.Middle(), middle.origin);
  PointScale(width.start, starts.Size(), 0.5);
  PointScale(width.end, ends.Size(), 0.5);
  const double widest = PointLength(width.start) + PointLength(width.end);
  return IsWithinReach(middle.origin) && widest < kWidest * bsp.rayLength &&
         widest < kWidest * PointLength(middle.direction);
}

// ---- Four points side by side ----

using FourNumbers = SideBySide<double, 4>;
using FourTruths = decltype(FourNumbers() < FourNumbers());

struct FourPoints {
  FourNumbers x, y, z;

  void Set(int lane, const Point& point) { x[lane] = point.x, y[lane] = point.y, z[lane] = point.z; }
};

static bool IsAny(const FourTruths& truths) {
  const auto either =
      __builtin_shufflevector(truths, truths, 0, 1) | __builtin_shufflevector(truths, truths, 2, 3);
  return _mm_movemask_pd(__m128d(either)) != 0;
}

// At least the length, and at most twice that.
static double RoughLength(const Point& way) { return std::fabs(way.x) + std::fabs(way.y) + std::fabs(way.z); }

static FourPoints operator-(const FourPoints& a, const Point& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
static FourNumbers Dot(const FourPoints& a, const Point& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

template <class Other>
static FourPoints CrossAll(const FourPoints& a, const Other& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// ---- Many rays ----

namespace {

// Finds out whether a facet stands in any of the ways.
class ManyPaths {
 public:
  static constexpr size_t kMost = 64;

  ManyPaths(const Ray& model, std::span<const RayPath> paths) : ray(model), paths(paths) {}

  bool MayMeet(const BspLeaf&) const { return true; }
  bool MayMeet(FacetRec& facet) {
    if (count == 0) Collect();
    for (size_t i = 0; i < count; ++i) {
      const bool isClose = MeetTriangles(groups[i], facet, 2) ||
                           (facet.VertexCount() > 3 && MeetTriangles(groups[i], facet, 3));
      if (isClose && MeetOneOf(4 * i, facet)) return true;
    }
    return false;
  }

 private:
  struct Group {
    FourPoints start, way;
  };

  // The last group repeats the last path.
  void Collect() {
    for (; 4 * count < paths.size(); ++count) {
      for (int lane = 0; lane < 4; ++lane) {
        const RayPath& path = paths[std::min(4 * count + size_t(lane), paths.size() - 1)];
        groups[count].start.Set(lane, path.start);
        groups[count].way.Set(lane, path.way);
      }
    }
  }

  // As one ray does it.
  bool MeetTriangles(const Group& group, const FacetRec& facet, int lastVertex) const {
    const Point& corner = facet.vertex[0]->InSpace();
    const Point a = Difference(facet.vertex[lastVertex - 1]->InSpace(), corner),
                b = Difference(facet.vertex[lastVertex]->InSpace(), corner), normal = Cross(a, b);
    const FourPoints start = group.start - corner, across = CrossAll(group.way, start);
    const FourNumbers inverse = 1 / Dot(group.way, normal);
    const FourNumbers distance = -Dot(start, normal) * inverse, u = Dot(across, b) * inverse,
                      v = -Dot(across, a) * inverse;
    return IsAny((u >= -kFacetTolerance) & (v >= -kFacetTolerance) & (u + v <= 1 + kFacetTolerance) &
                 (distance > ray.nearest) & (distance < ray.length));
  }

  bool MeetOneOf(size_t first, FacetRec& facet) {
    return std::ranges::any_of(paths.subspan(first, std::min<size_t>(4, paths.size() - first)),
                               [&](const RayPath& path) {
                                 RayHit hit;
                                 ray.origin = path.start;
                                 ray.direction = path.way;
                                 return HitFacet(ray, facet, ray.length, hit);
                               });
  }

  Ray ray;
  const std::span<const RayPath> paths;
  size_t count = 0;  // of the groups, once a facet is near
  Group groups[kMost / 4];
};

}  // namespace

template <class BoxTests>
static bool AreFree(const Ray& model, std::span<const RayPath> paths) {
  SpaceBox starts, ends;
  for (const auto& [start, way] : paths) {
    starts.Include(start);
    ends.Include(Point{start.x + way.x, start.y + way.y, start.z + way.z});
  }
  Ray middle = model;
  BeamWidth width;
  ManyPaths all(model, paths);
  return paths.size() <= ManyPaths::kMost && FindBeam(starts, ends, middle, width) &&
         !MeetBeam<BoxTests>(middle, width, all);
}

// ---- A view ----

namespace {

// All ways from a point to a quadrangle.
class Pyramid {
 public:
  // As long as the rays that are like the model, so that what lies in the quadrangle is not in its way.
  Pyramid(const Ray& model, const Corners& corners)
      : top(model.origin), nearest(model.nearest), length(model.length) {
    Point way[4];
    for (int i = 0; i < 4; ++i) {
      way[i] = Difference(corners[size_t(i)], top);
      edges.Set(i, way[i]);
      longest = std::max(longest, RoughLength(way[i]));
    }
    const auto setSide = [this](size_t i, const Point& a, const Point& b, const Point& inner,
                                const Point& on) {
      Point& inwards = sides[i].inwards = Cross(a, b);
      PointScale(inwards, inwards, (PointDot(inwards, inner) < 0 ? -1 : 1) / PointLength(inwards));
      sides[i].distance = -PointDot(inwards, on);
    };
    for (size_t i = 0; i < 4; ++i) setSide(i, way[i], way[(i + 1) % 4], way[(i + 2) % 4], {});
    const Point back{-way[0].x, -way[0].y, -way[0].z};
    setSide(4, Difference(way[1], way[0]), Difference(way[3], way[0]), back, way[0]);
  }

  bool MayMeet(const BspLeaf& leaf) const {
    const auto& [middle, scale, half] = leaf.space;
    const Point way = Difference({middle[0], middle[1], middle[2]}, top);
    return std::ranges::all_of(sides, [&](const Side& side) {
      const auto& [x, y, z] = side.inwards;
      const double reach = std::fabs(x) * half[0] + std::fabs(y) * half[1] + std::fabs(z) * half[2];
      return !(PointDot(side.inwards, way) + side.distance < -reach);
    });
  }

  bool MayMeet(const FacetRec& facet) const {
    return !IsBeside(facet) &&
           (MayMeetTriangle(facet, 2) || (facet.VertexCount() > 3 && MayMeetTriangle(facet, 3)));
  }

 private:
  struct Side {
    Point inwards;  // of length 1
    double distance;
  };

  bool IsBeside(const FacetRec& facet) const {
    const Point& first = facet.vertex[0]->InSpace();
    FourPoints corners;
    double size = 0;
    for (int i = 0; i < 4; ++i) {
      const Point& corner = facet.vertex[std::min(i, facet.VertexCount() - 1)]->InSpace();
      corners.Set(i, Difference(corner, top));
      size += RoughLength(Difference(corner, first));
    }
    const double margin = 2 * kFacetTolerance * size + 1e-12 * RoughLength(Difference(first, top));
    return std::ranges::any_of(sides, [&](const Side& side) {
      return !IsAny(~(Dot(corners, side.inwards) + side.distance < -margin));
    });
  }

  // Each limit of a triangle's hits is a plane through the top or one along the base. All ways miss the
  // triangle when the four edges lie beyond the same limit.
  bool MayMeetTriangle(const FacetRec& facet, int lastVertex) const {
    const Point& corner = facet.vertex[0]->InSpace();
    const Point a = Difference(facet.vertex[lastVertex - 1]->InSpace(), corner),
                b = Difference(facet.vertex[lastVertex]->InSpace(), corner), start = Difference(top, corner);
    const Point normal = Cross(a, b);
    const double height = PointDot(normal, start), side = height > 0 ? -1 : 1;
    const double rounding = 1e-12 * longest * RoughLength(start) * (RoughLength(a) + RoughLength(b));
    const FourPoints across = CrossAll(edges, start);
    const FourNumbers slope = Dot(edges, normal) * side, u = Dot(across, b) * side,
                      v = -Dot(across, a) * side;
    const FourNumbers margin = 2 * kFacetTolerance * (slope < 0 ? -slope : slope) + rounding;
    return IsAny(slope * (length + kNearestHit / 10) >= std::fabs(height)) &&
           IsAny(std::fabs(height) >= 0.9 * nearest * slope) && IsAny(u >= -margin) && IsAny(v >= -margin) &&
           IsAny(slope - u - v >= -margin);
  }

  const Point& top;
  FourPoints edges;
  Side sides[5];  // the base last
  double longest = 0;
  const double nearest, length;
};

}  // namespace

template <class BoxTests>
static bool IsViewFree(const Ray& model, const Corners& corners) {
  SpaceBox ends;
  for (const Point& corner : corners) ends.Include(corner);
  const Pyramid pyramid(model, corners);
  Ray middle = model;
  BeamWidth width;
  return FindBeam({model.origin, model.origin}, ends, middle, width) &&
         !MeetBeam<BoxTests>(middle, width, pyramid);
}

// ---- What this processor can do ----

[[gnu::target("avx2"), gnu::flatten]] static bool AreFreeWide(const Ray& model,
                                                              std::span<const RayPath> paths) {
  return AreFree<BeamEightAtOnce>(model, paths);
}
[[gnu::flatten]] static bool AreFreePlain(const Ray& model, std::span<const RayPath> paths) {
  return AreFree<BeamFourAndFour>(model, paths);
}
[[gnu::target("avx2"), gnu::flatten]] static bool IsViewFreeWide(const Ray& model, const Corners& corners) {
  return IsViewFree<BeamEightAtOnce>(model, corners);
}
[[gnu::flatten]] static bool IsViewFreePlain(const Ray& model, const Corners& corners) {
  return IsViewFree<BeamFourAndFour>(model, corners);
}

bool RaytAreFree(const Ray& model, std::span<const RayPath> paths) {
  return hasEightLanes ? AreFreeWide(model, paths) : AreFreePlain(model, paths);
}

bool RaytIsViewFree(const Ray& model, const Corners& corners) {
  return hasEightLanes ? IsViewFreeWide(model, corners) : IsViewFreePlain(model, corners);
}

}  // namespace engine
