#pragma once

#include <cmath>

#include "engine/raytracing/tree/space_box.h"
#include "engine/scene/group_records.h"

// How the finished tree lies in memory. Rays walk it in single precision, and look at rough sketches of the
// facets, with every rounding on the safe side. Only what they may hit is tested in double precision.
namespace engine {

// Where a part of a node leads: to another node, or to a leaf.
class BspLink {
 public:
  static constexpr uint64_t kMostPlaces = uint64_t{1} << 31;

  BspLink() = default;
  static BspLink ToNode(uint32_t place) { return BspLink(place * 2); }
  static BspLink ToLeaf(uint32_t place) { return BspLink(place * 2 + 1); }
  static BspLink ToNothing() { return ToLeaf(0); }  // the first leaf, which has no facets

  bool IsLeaf() const { return bits & 1; }
  bool IsNothing() const { return bits == ToNothing().bits; }
  uint32_t Place() const { return bits / 2; }  // of a node among all, or where the leaf starts

 private:
  explicit BspLink(uint32_t bits) : bits(bits) {}
  uint32_t bits;
};

// Up to eight parts of space, each shrunk to what it holds of the facets. Unused parts lie beyond the reach
// of rays, and lead to nothing.
struct alignas(32) BspNode {
  static constexpr uint32_t kParts = 8;
  float bounds[6][kParts];  // minimum x, y and z, then maximum x, y and z
  BspLink links[kParts];
};

struct BspLeaf;

struct BspTree {
  BspNode* nodes = nullptr;  // the root first; null without facets
  uint32_t nodeCount = 0;
  uint8_t* leaves = nullptr;
  FacetRec* lastBlockers[8] = {};  // of a few lights
  SpaceBox box;
  double rayLength = 0;

  BspLeaf& LeafOf(BspLink link) const;
};
inline BspTree bsp;

// The most nodes from the root down: enough to come from the horizon to a blade of grass.
constexpr uint32_t kBspDepth = 96;
constexpr float kBspRounding = 0x1p-21f;  // above the sum of a few steps in single precision

// How far from the origin rays may start, so that what they compute in single precision are numbers.
constexpr float kBspReach = 1e30f;
inline bool IsWithinReach(const Point& point) {
  return std::fabs(point.x) < kBspReach && std::fabs(point.y) < kBspReach && std::fabs(point.z) < kBspReach;
}

}  // namespace engine
