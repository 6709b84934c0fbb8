#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/four_floats.h"

namespace engine {

// Takes a ray through the leaves that it meets, the nearest first. What waits for its turn is the walk's own,
// so that another ray may start in the middle. Distances are measured from where the ray enters the scene,
// along the longest coordinate of its direction.
class BspWalk {
 public:
  struct Leaf {
    uint32_t* facets;
    uint32_t count;
    float entry, exit;  // the ray's way through it
  };

  explicit BspWalk(const RayContextRec& ray) : ray(ray) {
    const Point &origin = ray.origin, &direction = ray.direction;
    const Point inverse{1 / direction.x, 1 / direction.y, 1 / direction.z};
    scale = std::max({std::fabs(direction.x), std::fabs(direction.y), std::fabs(direction.z)});
    inverseScale = 1 / scale;

    double exit = ray.length;
    meetsScene =
        bsp.nodes && RaytClipRayToBox(origin, direction, bsp.box.minimum, bsp.box.maximum, sceneEntry, exit);

    const Point start = PointAt(0);
    SetPlanes(0, start.x, inverse.x);
    SetPlanes(1, start.y, inverse.y);
    SetPlanes(2, start.z, inverse.z);
    SetLimit(exit);
  }

  Point PointAt(float distance) const {
    const double t = sceneEntry + distance * inverseScale;
    return {ray.origin.x + t * ray.direction.x, ray.origin.y + t * ray.direction.y,
            ray.origin.z + t * ray.direction.z};
  }

  Point Direction() const {
    return {ray.direction.x * inverseScale, ray.direction.y * inverseScale, ray.direction.z * inverseScale};
  }

  // What lies farther away, in lengths of the ray's direction, is no longer met.
  void SetLimit(double distance) { limit = float((distance - sceneEntry) * scale) * (1 + kBspRounding); }

  // Until visit(leaf) returns true. Any sample can take millions of rays, so each begins with the host's
  // turn. Once the run stops, rays meet nothing, and whoever sends them comes to an end soon.
  template <class Visit>
  bool Run(Visit visit) {
    Part waiting[kBspDepth * (BspNode::kParts - 1) + 1];
    Part* top = waiting;
    Part next;
    if (!meetsScene || !CheckHostCallback()) return false;
    for (uint32_t node = 0;;) {
      if (!MeetNode(node, top, next) && !TakeWaiting(waiting, top, next)) return false;
      for (;;) {
        const BspNode& parent = bsp.nodes[next.place / BspNode::kParts];
        const uint32_t i = next.place % BspNode::kParts;
        node = parent.content[i];
        if (parent.facetCount[i] == 0) break;
        if (visit(Leaf{bsp.lists + node, parent.facetCount[i], next.entry, next.exit})) return true;
        if (!TakeWaiting(waiting, top, next)) return false;
      }
    }
  }

 private:
  struct Part {
    uint32_t place;  // among the parts of all nodes
    float entry, exit;
  };

  // The ray starts a little later for the planes where it enters, and a little earlier for those where it
  // leaves. With the margin around all boxes that covers every rounding.
  void SetPlanes(uint32_t axis, double start, double slope) {
    constexpr double kSteepest = 1e30;
    slope = std::max(-kSteepest, std::min(kSteepest, slope * scale));
    const double margin = std::copysign(start * kBspRounding, slope);
    nearStart[axis] = FourOf(start + margin);
    farStart[axis] = FourOf(start - margin);
    slopes[axis] = FourOf(slope);
    nearRow[axis] = axis + std::signbit(slope) * 3;
  }

  uint32_t MeetHalf(const BspNode& node, uint32_t half, float* entry, float* exit) const {
    const auto nearPlane = [&](uint32_t axis) -> Floats {
      return (_mm_load_ps(node.bounds[nearRow[axis]] + half) - nearStart[axis]) * slopes[axis];
    };
    const auto farPlane = [&](uint32_t axis) -> Floats {
      return (_mm_load_ps(node.bounds[2 * axis + 3 - nearRow[axis]] + half) - farStart[axis]) * slopes[axis];
    };
    const Floats first =
        _mm_max_ps(_mm_max_ps(nearPlane(0), nearPlane(1)), _mm_max_ps(nearPlane(2), Floats{}));
    const Floats last =
        _mm_min_ps(_mm_min_ps(farPlane(0), farPlane(1)), _mm_min_ps(farPlane(2), _mm_set1_ps(limit)));
    _mm_store_ps(entry + half, first);
    _mm_store_ps(exit + half, last);
    return uint32_t(_mm_movemask_ps(_mm_cmple_ps(first, last))) << half;
  }

  // The nearest part goes into `next`, the others wait with the nearest on top.
  bool MeetNode(uint32_t number, Part*& top, Part& next) const {
    const BspNode& node = bsp.nodes[number];
    alignas(16) float entry[BspNode::kParts], exit[BspNode::kParts];
    uint32_t met = MeetHalf(node, 0, entry, exit) | MeetHalf(node, 4, entry, exit);
    if (met == 0) return false;
    const auto takePart = [&] {
      const auto i = uint32_t(__builtin_ctz(met));
      met &= met - 1;
      return Part{number * BspNode::kParts + i, entry[i], exit[i]};
    };
    next = takePart();
    for (Part* const bottom = top; met != 0;) {
      Part part = takePart();
      if (part.entry < next.entry) std::swap(part, next);
      Part* place = top++;
      for (; place > bottom && place[-1].entry < part.entry; --place) *place = place[-1];
      *place = part;
    }
    return true;
  }

  bool TakeWaiting(const Part* bottom, Part*& top, Part& next) const {
    while (top > bottom) {
      next = *--top;
      if (next.entry <= limit) return true;
    }
    return false;
  }

  const RayContextRec& ray;
  double sceneEntry = 0, scale, inverseScale;
  float limit = 0;
  bool meetsScene;
  Floats nearStart[3], farStart[3], slopes[3];
  uint32_t nearRow[3];  // of a node's bounds
};

}  // namespace engine
