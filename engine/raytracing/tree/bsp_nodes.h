#pragma once

#include <span>

#include "engine/raytracing/tree/space_box.h"
#include "engine/scene/group_records.h"

// How the finished tree lies in memory. Rays walk it in single precision, with every rounding on the safe
// side, and test a facet in double precision only when they pass it closely.
namespace engine {

// What the processor fetches from memory at once.
struct alignas(64) CacheLine {
  uint8_t bytes[64];
};

// Where a part of a node leads: to another node, or to a leaf, which is known by its node and its place
// there.
class BspLink {
 public:
  static constexpr uint32_t kMostLines = 1 << 28;

  BspLink() = default;
  static BspLink ToNode(uint32_t line) { return BspLink(line * 16); }
  static BspLink ToLeaf(uint32_t line, uint32_t part) { return BspLink(line * 16 + 8 + part); }

  bool IsLeaf() const { return bits & 8; }
  uint32_t Line() const { return bits / 16; }
  uint32_t Part() const { return bits % 8; }

 private:
  explicit BspLink(uint32_t bits) : bits(bits) {}
  uint32_t bits;  // from the highest on: 28 for the line of the node, one for a leaf, 3 for its part
};

// Up to eight parts of space, each shrunk to what it holds of the facets. The lists of those that are leaves
// follow right behind it, so that they come from memory together.
struct alignas(CacheLine) BspNode {
  static constexpr uint32_t kParts = 8;
  float bounds[6][kParts];  // minimum x, y and z, then maximum x, y and z; no ray meets unused parts
  BspLink links[kParts];
  uint32_t listEnds[kParts];  // each list starts where the one before ends

  // Places among the tree's shapes. The one that was hit last comes first.
  std::span<uint32_t> ListOf(uint32_t part) {
    const uint32_t start = listEnds[(part - 1) % kParts] * (part > 0);  // without a branch
    return {reinterpret_cast<uint32_t*>(this + 1) + start, listEnds[part] - start};
  }
};

// All that decides whether a ray hits a facet.
struct alignas(64) FacetShape {
  Point corners[4];  // in camera space; triangles repeat the last one
  FacetRec* facet;
  const GroupRec* group;
  uint32_t vertexCount;
};

struct BspTree {
  CacheLine* lines = nullptr;  // of all nodes, the root first; null without facets
  FacetShape* shapes = nullptr;
  bool hasQuadrangles = false;
  const FacetShape* lastBlockers[8] = {};  // of a few lights
  SpaceBox box;
  double rayLength = 0;

  BspNode& NodeOf(BspLink link) const { return *reinterpret_cast<BspNode*>(lines + link.Line()); }
};
inline BspTree bsp;

constexpr uint32_t kBspDepth = 48;
constexpr float kBspRounding = 0x1p-21f;  // above the sum of a few steps in single precision

}  // namespace engine
