#include <algorithm>
#include <cmath>

#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/raytracing/tree/facet_hits.h"
#include "engine/runtime/lanes.h"

// Is the way free for many rays at once? Most are, and one walk tells it for all.
namespace engine {

// Whether a beam around the ray meets a facet for which isMet(shape) holds.
template <class BoxTests, class IsMet>
static bool MeetBeam(const Ray& ray, const BeamWidth& width, IsMet isMet) {
  BspWalk<BoxTests> walk(ray, width);
  return walk.Run([&](const BspLeaf& leaf) {
    const Point entry = width.At(walk.ShareAt(leaf.entry)), exit = width.At(walk.ShareAt(leaf.exit));
    const Point widest{std::max(entry.x, exit.x), std::max(entry.y, exit.y), std::max(entry.z, exit.z)};
    const LeafFilter<typename BoxTests::Facets, true> filter(leaf, walk.PointAt(leaf.entry), walk.Direction(),
                                                             widest);
    return ForEachCloseFacet(filter, leaf, [&](uint32_t, const FacetShape& shape) {
      return shape.facet != ray.skipFacet && shape.group->flags & ray.kind && isMet(shape);
    });
  });
}

// The ray in the middle of all from one box to the other. False when they are far too wide, or no numbers.
static bool FindBeam(const SpaceBox& starts, const SpaceBox& ends, Ray& middle, BeamWidth& width) {
  constexpr double kWidest = 1000;
  middle.origin = starts.Middle();
  middle.direction = Difference(ends.Middle(), middle.origin);
  PointScale(width.start, starts.Size(), 0.5);
  PointScale(width.end, ends.Size(), 0.5);
  const double widest = PointLength(width.start) + PointLength(width.end);
  return widest < kWidest * bsp.rayLength && widest < kWidest * PointLength(middle.direction);
}

template <class BoxTests>
static bool AreFree(const Ray& model, std::span<const RayPath> paths) {
  SpaceBox starts, ends;
  for (const auto& [start, way] : paths) {
    starts.Include(start);
    ends.Include(Point{start.x + way.x, start.y + way.y, start.z + way.z});
  }
  Ray middle = model, ray = model;
  BeamWidth width;
  return FindBeam(starts, ends, middle, width) &&
         !MeetBeam<BoxTests>(middle, width, [&](const FacetShape& shape) {
           return std::ranges::any_of(paths, [&](const RayPath& path) {
             RayHit hit;
             ray.origin = path.start;
             ray.direction = path.way;
             return HitFacet(ray, shape, ray.length, hit);
           });
         });
}

// All ways from a point to a quadrangle.
class Pyramid {
 public:
  // Ends at that share of the way, so that what lies in the quadrangle is not in its way.
  Pyramid(const Point& top, const Corners& corners, double length) : top(top), length(length) {
    for (size_t i = 0; i < edges.size(); ++i) {
      edges[i] = Difference(corners[i], top);
      longest = std::max(longest, PointLength(edges[i]));
    }
    const auto setSide = [this](size_t i, const Point& a, const Point& b, const Point& inner,
                                const Point& on) {
      Point& inwards = sides[i].inwards = Cross(a, b);
      PointScale(inwards, inwards, (PointDot(inwards, inner) < 0 ? -1 : 1) / PointLength(inwards));
      sides[i].distance = -PointDot(inwards, on);
    };
    for (size_t i = 0; i < 4; ++i) setSide(i, edges[i], edges[(i + 1) % 4], edges[(i + 2) % 4], {});
    const Point back{-edges[0].x, -edges[0].y, -edges[0].z};
    setSide(4, Difference(edges[1], edges[0]), Difference(edges[3], edges[0]), back, edges[0]);
  }

  bool MayMeet(const FacetShape& shape) const {
    return !IsBeside(shape) &&
           (MayMeetTriangle(shape, 2) || (bsp.hasQuadrangles && MayMeetTriangle(shape, 3)));
  }

 private:
  struct Side {
    Point inwards;  // of length 1
    double distance;
  };

  bool IsBeside(const FacetShape& shape) const {
    Point corners[4];
    for (int i = 0; i < 4; ++i) corners[i] = Difference(shape.corners[i], top);
    const double size = PointLength(Difference(corners[1], corners[0])) +
                        PointLength(Difference(corners[2], corners[0])) +
                        PointLength(Difference(corners[3], corners[0]));
    const double margin = 2 * kFacetTolerance * size + 1e-12 * PointLength(corners[0]);
    return std::ranges::any_of(sides, [&](const Side& side) {
      return std::ranges::all_of(corners, [&](const Point& corner) {
        return PointDot(side.inwards, corner) + side.distance < -margin;
      });
    });
  }

  // Each limit of a triangle's hits is a plane through the top or one along the base. All ways miss the
  // triangle when the four edges lie beyond the same limit.
  bool MayMeetTriangle(const FacetShape& shape, uint32_t lastVertex) const {
    const Point& corner = shape.corners[0];
    const Point a = Difference(shape.corners[lastVertex - 1], corner),
                b = Difference(shape.corners[lastVertex], corner), start = Difference(top, corner);
    const Point normal = Cross(a, b);
    const double height = PointDot(normal, start), side = height > 0 ? -1 : 1;
    const double rounding = 1e-12 * longest * PointLength(start) * (PointLength(a) + PointLength(b));
    bool mayReach = false, mayLeave = false, u = false, v = false, w = false;
    for (const Point& edge : edges) {
      const Point across = Cross(edge, start);
      const double slope = PointDot(normal, edge) * side, shareU = PointDot(across, b) * side,
                   shareV = -PointDot(across, a) * side;
      const double margin = 2 * kFacetTolerance * std::fabs(slope) + rounding;
      mayReach |= slope * (length + kNearestHit / 10) >= std::fabs(height);
      mayLeave |= std::fabs(height) >= 0.9 * kNearestHit * slope;
      u |= shareU >= -margin;
      v |= shareV >= -margin;
      w |= slope - shareU - shareV >= -margin;
    }
    return mayReach && mayLeave && u && v && w;
  }

  const Point& top;
  Corners edges;
  Side sides[5];  // the base last
  double longest = 0;
  const double length;
};

template <class BoxTests>
static bool IsViewFree(const Ray& model, const Corners& corners) {
  SpaceBox ends;
  for (const Point& corner : corners) ends.Include(corner);
  const Pyramid pyramid(model.origin, corners, model.length);
  Ray middle = model;
  BeamWidth width;
  return FindBeam({model.origin, model.origin}, ends, middle, width) &&
         !MeetBeam<BoxTests>(middle, width, [&](const FacetShape& shape) { return pyramid.MayMeet(shape); });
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
