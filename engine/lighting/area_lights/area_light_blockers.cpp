#include "engine/lighting/area_lights/area_light_blockers.h"

#include <cmath>
#include <utility>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/mesh_light_build.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

// Looks for things right before a light.
class BlockerSearch {
 public:
  BlockerSearch(RayContextRec& ray, float distance) : ray(ray), distance(distance) {}

  bool IsBlocked(const Point& from, const Point& direction, const FacetRec* own = nullptr) {
    ray.origin = from;
    ray.direction = direction;
    ray.length = distance;
    ray.kind = kShadowRay;
    ray.startFacet = ray.skipFacet = own;
    ray.checksNeighbors = false;
    ray.hit = RayHit();
    return RaytTraceNearest(ray) && !(ray.hit.group->flags & kGroupTransparent);
  }

 private:
  RayContextRec& ray;
  const double distance;
};

struct Interval {
  float middle, half;
};

// The part of an interval that is free, by its ends and its middle. Empty when all three are blocked.
template <class IsBlocked>
Interval FreePart(const Interval& all, IsBlocked isBlocked) {
  constexpr int kSteps = 10;
  const float start = all.middle - all.half, end = all.middle + all.half;
  const bool startBlocked = isBlocked(start), middleBlocked = isBlocked(all.middle),
             endBlocked = isBlocked(end);
  const auto border = [&](float from, float to, bool fromBlocked) {
    for (int i = 0; i < kSteps; ++i) {
      const float between = (from + to) / 2;
      (isBlocked(between) == fromBlocked ? from : to) = between;
    }
    return (from + to) / 2;
  };
  const auto between = [](float from, float to) { return Interval{(from + to) / 2, (to - from) / 2}; };

  if (startBlocked == endBlocked && startBlocked == middleBlocked) {
    return startBlocked ? Interval{all.middle, 0} : all;
  }
  const float first = startBlocked != middleBlocked ? border(start, all.middle, startBlocked) : all.middle;
  const float last = endBlocked != middleBlocked ? border(all.middle, end, middleBlocked) : all.middle;
  if (startBlocked && endBlocked) return between(first, last);
  if (startBlocked) return between(middleBlocked ? last : first, end);
  if (endBlocked) return between(start, middleBlocked ? first : last);
  return first - start > end - last ? between(start, first) : between(last, end);
}

// False when too little of it is left.
bool ShrinkNode(BlockerSearch& search, const LightRec& light, AreaLightNode& node) {
  constexpr float kLeastShare = 0.2f;
  const RectangleView view(light);
  Point forwards;
  PointScale(forwards, light.direction, -1);
  const Interval across = FreePart({node.x, node.halfWidth},
                                   [&](float x) { return search.IsBlocked(view.At(x, node.y), forwards); });
  const Interval up = FreePart({node.y, node.halfHeight}, [&](float y) {
    return search.IsBlocked(view.At(across.middle, y), forwards);
  });
  const float area = node.Area();
  node = view.Node(across.middle, up.middle, across.half, up.half, node.color);
  return node.Area() >= kLeastShare * area;
}

bool IsFree(BlockerSearch& search, const MeshLightFacet& facet) {
  return !search.IsBlocked(facet.center, PointFromVec3(facet.normal), facet.source[0]);
}

}  // namespace

void CullBlockedNodes(LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  const float distance = std::exchange(sampler.shape->blockerDistance, 0.0f);
  if (distance == 0) return;
  if (RayContextRec* ray = RaytPushContext()) {
    BlockerSearch search(*ray, distance);
    sampler.nodes.KeepIf([&](AreaLightNode& node) { return ShrinkNode(search, light, node); });
    sampler.facets.KeepIf([&](const MeshLightFacet& facet) { return IsFree(search, facet); });
    RaytPopContext();
  }
  if (light.flags3 & kLightMesh) {
    MeshLightFinish(light);
  } else {
    FinishRectangle(light);
  }
}

}  // namespace engine
