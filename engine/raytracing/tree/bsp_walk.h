#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "engine/raytracing/tree/beam.h"
#include "engine/raytracing/tree/box_tests.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

struct BspLeaf {
  uint32_t* facets;
  uint32_t count;
  float entry, exit;  // the ray's way through it
};

// Takes a ray through the leaves that it meets, the nearest first. What waits for its turn is the walk's own,
// so that another ray may start in the middle. Distances are measured from where the ray enters the scene,
// along the longest coordinate of its direction.
template <class BoxTests>
class BspWalk {
 public:
  explicit BspWalk(const Ray& ray) : ray(ray) {
    const Point &origin = ray.origin, &direction = ray.direction;
    const Point inverse{1 / direction.x, 1 / direction.y, 1 / direction.z};
    double exit = ray.length;
    meetsScene =
        bsp.nodes && RaytClipRayToBox(origin, direction, bsp.box.minimum, bsp.box.maximum, sceneEntry, exit);

    const Point start = PointAt(0);
    meetsScene &=
        std::isfinite(start.x + start.y + start.z);  // else it would meet all boxes, even unused ones
    planes.SetAxis(0, start.x, inverse.x * scale);
    planes.SetAxis(1, start.y, inverse.y * scale);
    planes.SetAxis(2, start.z, inverse.z * scale);
    SetLimit(exit);
  }

  // For a beam around the ray, which starts in the scene.
  BspWalk(const Ray& ray, const BeamWidth& width) : ray(ray), meetsScene(bsp.nodes) {
    const Point direction = Direction();
    const auto setAxis = [&](uint32_t number, double Point::*axis) {
      const double growth = (width.end.*axis - width.start.*axis) * inverseScale;
      planes.SetAxis(number, ray.origin.*axis, width.start.*axis, direction.*axis + growth,
                     direction.*axis - growth);
    };
    setAxis(0, &Point::x);
    setAxis(1, &Point::y);
    setAxis(2, &Point::z);
    SetLimit(ray.length);
    planes.limit = std::min(planes.limit, std::numeric_limits<float>::max());  // before unused boxes
  }

  // What lies farther away, in lengths of the ray's direction, is no longer met.
  void SetLimit(double distance) {
    planes.limit = float((distance - sceneEntry) * scale) * (1 + kBspRounding);
  }

  // In lengths of the ray's direction.
  double ShareAt(float distance) const { return sceneEntry + distance * inverseScale; }

  Point PointAt(float distance) const { return PointAlong(ray.origin, ray.direction, ShareAt(distance)); }

  Point Direction() const {
    return {ray.direction.x * inverseScale, ray.direction.y * inverseScale, ray.direction.z * inverseScale};
  }

  // Until visit(leaf) returns true. Any sample can take millions of rays, so each begins with the host's
  // turn. Once the run stops, rays meet nothing, and whoever sends them comes to an end soon.
  template <class Visit>
  bool Run(Visit visit) {
    uint64_t waiting[kBspDepth * (BspNode::kParts - 1) + 1];
    uint64_t* top = waiting;
    if (!meetsScene || !CheckHostCallback()) return false;
    for (uint32_t node = 0;;) {
      uint64_t next;
      if (!MeetNode(node, top, next) && !TakeWaiting(waiting, top, next)) return false;
      for (;;) {
        const BspNode& parent = bsp.nodes[uint32_t(next) / BspNode::kParts];
        const uint32_t part = uint32_t(next) % BspNode::kParts;
        node = parent.content[part];
        if (parent.facetCount[part] == 0) break;
        const BspLeaf leaf{bsp.lists + node, parent.facetCount[part],
                           std::bit_cast<float>(uint32_t(next >> 32)), planes.ExitOf(parent, part)};
        if (visit(leaf)) return true;
        if (!TakeWaiting(waiting, top, next)) return false;
      }
    }
  }

 private:
  // A part that waits is its entry, whose bits are in order since it isn't negative, and its place among the
  // parts of all nodes. The nearest part goes into `next`, the others wait with the nearest on top.
  bool MeetNode(uint32_t number, uint64_t*& top, uint64_t& next) const {
    const BspNode& node = bsp.nodes[number];
    alignas(32) float entry[BspNode::kParts];
    uint32_t met = BoxTests::MeetParts(planes, node, entry);
    if (met == 0) return false;
    const auto takePart = [&] {
      const auto i = uint32_t(std::countr_zero(met));
      met &= met - 1;
      Prefetch(node, i);
      return uint64_t{std::bit_cast<uint32_t>(entry[i])} << 32 | (number * BspNode::kParts + i);
    };
    next = takePart();
    // Branches that depend on how near the parts are would cost more than comparisons that are not needed.
    for (uint64_t* const bottom = top; met != 0; ++top) {
      uint64_t part = takePart();
      const auto swapIf = [&part](bool isSwapped, uint64_t& other) {
        const uint64_t kept = isSwapped ? part : other;
        part = isSwapped ? other : part;
        other = kept;
      };
      swapIf(part >> 32 < next >> 32, next);
      const uint64_t partEntry = part >> 32;
      for (uint64_t* place = bottom; place < top; ++place) swapIf(*place >> 32 < partEntry, *place);
      *top = part;
    }
    return true;
  }

  // What a part leads to is on its way while the others are put in order.
  static void Prefetch(const BspNode& node, uint32_t part) {
    if (node.facetCount[part] != 0) return __builtin_prefetch(bsp.lists + node.content[part]);
    const char* content = reinterpret_cast<const char*>(bsp.nodes + node.content[part]);
    for (int line = 0; line < 4; ++line) __builtin_prefetch(content + 64 * line);
  }

  bool TakeWaiting(const uint64_t* bottom, uint64_t*& top, uint64_t& next) const {
    const uint64_t beyond = (uint64_t{std::bit_cast<uint32_t>(std::max(planes.limit, 0.0f))} + 1) << 32;
    while (top > bottom) {
      next = *--top;
      if (next < beyond) return true;
    }
    return false;
  }

  const Ray& ray;
  BoxTests::Planes planes;
  const double scale =
      std::max({std::fabs(ray.direction.x), std::fabs(ray.direction.y), std::fabs(ray.direction.z)});
  const double inverseScale = 1 / scale;
  double sceneEntry = 0;
  bool meetsScene;
};

}  // namespace engine
