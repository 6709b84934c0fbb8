#pragma once

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/raytracing/tree/beam.h"
#include "engine/raytracing/tree/box_tests.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// A part of a node, and where a ray enters it, in one register.
class MetPart {
 public:
  MetPart() = default;
  MetPart(float entry, BspLink link)
      : bits(uint64_t{std::bit_cast<uint32_t>(entry)} << 32 | std::bit_cast<uint32_t>(link)) {}

  float Entry() const { return std::bit_cast<float>(uint32_t(bits >> 32)); }
  BspLink Link() const { return std::bit_cast<BspLink>(uint32_t(bits)); }

  // The bits of entries are in order, since none is negative.
  bool IsNearerThan(MetPart other) const { return bits >> 32 < other.bits >> 32; }

  // Without a branch.
  void SwapIf(bool isSwapped, MetPart& other) {
    const uint64_t difference = (bits ^ other.bits) & -uint64_t{isSwapped};
    bits ^= difference;
    other.bits ^= difference;
  }

 private:
  uint64_t bits;
};

// A ray's way through a leaf.
struct LeafWay {
  float entry, exit;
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
    meetsScene &= IsWithinReach(start);  // else it would meet all boxes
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
  }

  // What lies farther away, in lengths of the ray's direction, is no longer met.
  void SetLimit(double distance) {
    planes.limit = float((distance - sceneEntry) * scale) * (1 + kBspRounding);
  }

  // Whether what the ray hits at that distance lies on its way through a leaf, but for rounding. Another leaf
  // has it otherwise.
  bool IsOn(const LeafWay& way, double hitDistance) const {
    const double distance = (hitDistance - sceneEntry) * scale, margin = hitDistance * scale * kBspRounding;
    return !(distance < way.entry - margin || distance > way.exit + margin);
  }

  // In lengths of the ray's direction.
  double ShareAt(float distance) const { return sceneEntry + distance * inverseScale; }

  Point PointAt(float distance) const { return PointAlong(ray.origin, ray.direction, ShareAt(distance)); }

  Point Direction() const {
    return {ray.direction.x * inverseScale, ray.direction.y * inverseScale, ray.direction.z * inverseScale};
  }

  // Until visit(leaf, way) returns true. Any sample can take millions of rays, so each begins with the
  // host's turn. Once the run stops, rays meet nothing, and whoever sends them comes to an end soon.
  //
  // Whatever its numbers are, a ray meets each node once at most, on one way down the tree: parts lead to
  // nodes of their own or to leaves. So all that can wait are the other parts of the nodes on that way.
  template <class Visit>
  bool Run(Visit visit) {
    MetPart waiting[kBspDepth * (BspNode::kParts - 1)];
    MetPart* top = waiting;
    if (!meetsScene || !CheckHostCallback()) return false;
    for (MetPart next(0, BspLink::ToNode(0));;) {
      if (!next.Link().IsLeaf()) {
        if (MeetNode(bsp.nodes[next.Link().Place()], top, next)) continue;
      } else {
        BspLeaf& leaf = bsp.LeafOf(next.Link());
        if (visit(leaf, LeafWay{next.Entry(), planes.ExitOf(leaf.space)})) return true;
      }
      if (!TakeWaiting(waiting, top, next)) return false;
    }
  }

 private:
  // The nearest part goes into `next`, the others wait with the nearest on top. Branches that depend on how
  // near the parts are would cost more than comparisons that are not needed.
  bool MeetNode(const BspNode& node, MetPart*& top, MetPart& next) const {
    alignas(32) float entry[BspNode::kParts];
    uint32_t met = BoxTests::MeetParts(planes, node, entry);
    const auto takePart = [&] {
      const auto i = uint32_t(std::countr_zero(met));
      met &= met - 1;
      Prefetch(node.links[i]);
      return MetPart(entry[i], node.links[i]);
    };
    if (met == 0) return false;
    next = takePart();
    if (met == 0) return true;
    MetPart second = takePart();
    second.SwapIf(second.IsNearerThan(next), next);
    MetPart* const bottom = top;
    *top++ = second;
    while (met != 0) {
      MetPart part = takePart();
      part.SwapIf(part.IsNearerThan(next), next);
      const MetPart added = part;
      for (MetPart* place = bottom; place < top; ++place) part.SwapIf(place->IsNearerThan(added), *place);
      *top++ = part;
    }
    return true;
  }

  // What a part leads to is on its way from memory while the others are put in order and visited. Unless this
  // is inlined at once, the compiler drops it as a function without any effect.
  [[gnu::always_inline]] static void Prefetch(BspLink link) {
    const void* const start = link.IsLeaf() ? static_cast<const void*>(&bsp.LeafOf(link))
                                            : static_cast<const void*>(&bsp.nodes[link.Place()]);
#pragma GCC unroll 4
    for (int line = 0; line < 4; ++line) __builtin_prefetch(static_cast<const char*>(start) + line * 64);
  }

  bool TakeWaiting(const MetPart* bottom, MetPart*& top, MetPart& next) const {
    const MetPart last(std::max(planes.limit, 0.0f), BspLink());
    while (top > bottom) {
      next = *--top;
      if (!last.IsNearerThan(next)) return true;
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
