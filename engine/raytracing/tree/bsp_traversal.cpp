#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/raytracing/tree/bsp_walk.h"
#include "engine/raytracing/tree/facet_hits.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/lanes.h"

namespace engine {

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
  walk.Run([&](BspLeaf& leaf, const LeafWay& way) {
    const LeafFilter<typename BoxTests::Lanes, false> filter(leaf, walk.PointAt(way.entry), walk.Direction(),
                                                             way.exit - way.entry);
    uint32_t found = 0;
    ForEachCloseFacet(filter, leaf, [&](uint32_t i, FacetRec& facet) {
      RayHit hit;
      if (&facet == ray.hit.facet || !HitFacet(ray, facet, far, hit)) return false;
      if (!walk.IsOn(way, hit.distance)) return false;
      const bool isNearer = hit.distance < near;
      if (isNearer) crossed.Clear();
      if (!crossed.Add(hit.group, hit.distance)) return false;
      if (isNearer) {
        near = hit.distance - hit.distance * kSameDistance;
        far = hit.distance + hit.distance * kSameDistance;
        walk.SetLimit(far);
      }
      const int newRank = RankOf(*hit.group, inside);
      if (!isNearer && newRank <= rank) return false;
      rank = newRank;
      ray.hit = hit;
      found = i;
      return false;
    });
    if (found > 0) leaf.MoveToFront(found);
    return false;
  });
  if (!ray.hit.facet) return false;
  RaytCopyInsideList(ray.sample.crossedList, inside);
  crossed.Cross(ray.hit.distance + ray.nearest, ray.sample.crossedList);
  return true;
}

// ---- Shadows ----

bool DimLight(Color3& light, float opacity, const Color3& transmission) {
  if (opacity <= 0) return true;
  const float most = HighestPart(transmission);
  const float share = most <= 0 ? 0 : most < 1 ? opacity / std::sqrt(most) : opacity;
  light *= Color3{1 - opacity, 1 - opacity, 1 - opacity} + transmission * share;
  return LargestPart(light) >= 0.003f;
}

// What stood before a light often stands before the next place too.
static FacetRec*& LastBlocker(const LightRec& light) {
  return bsp.lastBlockers[light.number % std::size(bsp.lastBlockers)];
}

static bool IsStillBlocked(RayContextRec& ray, const LightRec& light, Color3& passing) {
  FacetRec* const facet = LastBlocker(light);
  return facet && HitFacet(ray, *facet, ray.length, ray.hit) && !PassSurface(ray, light, passing);
}

template <class BoxTests>
static bool TraceShadow(RayContextRec& ray, const LightRec& light, Color3& passing) {
  if (IsStillBlocked(ray, light, passing)) return true;
  // A hit on the border of leaves is found in each, but dims the light once. There may be many in one place.
  const FacetRec* crossed[256];
  uint32_t crossedCount = 0;
  BspWalk<BoxTests> walk(ray);
  return walk.Run([&](BspLeaf& leaf, const LeafWay& way) {
    const LeafFilter<typename BoxTests::Lanes, false> filter(leaf, walk.PointAt(way.entry), walk.Direction(),
                                                             way.exit - way.entry);
    return ForEachCloseFacet(filter, leaf, [&](uint32_t i, FacetRec& facet) {
      if (!HitFacet(ray, facet, ray.length, ray.hit)) return false;
      if (!walk.IsOn(way, ray.hit.distance)) return false;
      const auto end = crossed + std::min<size_t>(crossedCount, std::size(crossed));
      if (std::find(crossed, end, &facet) != end) return false;
      // Traces no ray that could change the leaf's list meanwhile.
      if (PassSurface(ray, light, passing)) {
        crossed[crossedCount++ % std::size(crossed)] = &facet;
        return false;
      }
      if (!(facet.group->flags & kGroupTransparent)) LastBlocker(light) = &facet;
      leaf.MoveToFront(i);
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

bool RaytTraceNearest(RayContextRec& ray) {
  return hasEightLanes ? TraceNearestWide(ray) : TraceNearestPlain(ray);
}

bool RaytTraceShadow(RayContextRec& ray, const LightRec& light, Color3& passing) {
  return hasEightLanes ? TraceShadowWide(ray, light, passing) : TraceShadowPlain(ray, light, passing);
}

}  // namespace engine
