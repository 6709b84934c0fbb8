#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/raytracing/tree/bsp_tree.h"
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

  explicit BspWalk(const RayContextRec& ray) : ray_(ray) {
    const Point &origin = ray.origin, &direction = ray.direction;
    const Point slope{1 / direction.x, 1 / direction.y, 1 / direction.z};
    scale_ = std::max({std::fabs(direction.x), std::fabs(direction.y), std::fabs(direction.z)});
    inverseScale_ = 1 / scale_;

    double exit = ray.length;
    meetsScene_ =
        bsp.nodes && RaytClipRayToBox(origin, direction, bsp.box.minimum, bsp.box.maximum, start_, exit);

    const Point start = PointAt(0);
    SetPlanes(0, start.x, slope.x);
    SetPlanes(1, start.y, slope.y);
    SetPlanes(2, start.z, slope.z);
    SetLimit(exit);
  }

  Point PointAt(float distance) const {
    const double t = start_ + distance * inverseScale_;
    return {ray_.origin.x + t * ray_.direction.x, ray_.origin.y + t * ray_.direction.y,
            ray_.origin.z + t * ray_.direction.z};
  }

  Point Direction() const {
    return {ray_.direction.x * inverseScale_, ray_.direction.y * inverseScale_,
            ray_.direction.z * inverseScale_};
  }

  // What lies farther away, in lengths of the ray's direction, is no longer met.
  void SetLimit(double distance) { limit_ = float((distance - start_) * scale_) * (1 + kBspRounding); }

  // Until visit(leaf) returns true.
  template <class Visit>
  bool Run(Visit visit) {
    Part waiting[kBspDepth * (BspNode::kParts - 1) + 1];
    Part* top = waiting;
    Part next;
    if (!meetsScene_) return false;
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
    slope = std::max(-kSteepest, std::min(kSteepest, slope * scale_));
    const double margin = std::copysign(start * kBspRounding, slope);
    near_[axis] = FourOf(start + margin);
    far_[axis] = FourOf(start - margin);
    slope_[axis] = FourOf(slope);
    nearRow_[axis] = axis + std::signbit(slope) * 3;
  }

  uint32_t MeetHalf(const BspNode& node, uint32_t half, float* entry, float* exit) const {
    const auto nearPlane = [&](uint32_t axis) -> Floats {
      return (_mm_load_ps(node.bounds[nearRow_[axis]] + half) - near_[axis]) * slope_[axis];
    };
    const auto farPlane = [&](uint32_t axis) -> Floats {
      return (_mm_load_ps(node.bounds[2 * axis + 3 - nearRow_[axis]] + half) - far_[axis]) * slope_[axis];
    };
    const Floats first =
        _mm_max_ps(_mm_max_ps(nearPlane(0), nearPlane(1)), _mm_max_ps(nearPlane(2), Floats{}));
    const Floats last =
        _mm_min_ps(_mm_min_ps(farPlane(0), farPlane(1)), _mm_min_ps(farPlane(2), _mm_set1_ps(limit_)));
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
      if (next.entry <= limit_) return true;
    }
    return false;
  }

  const RayContextRec& ray_;
  double start_ = 0, scale_, inverseScale_;
  float limit_ = 0;
  bool meetsScene_;
  Floats near_[3], far_[3], slope_[3];
  uint32_t nearRow_[3];  // of a node's bounds
};

}  // namespace engine
