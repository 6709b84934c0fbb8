#pragma once

#include "engine/raytracing/tree/space_box.h"
#include "engine/scene/group_records.h"

// How the finished tree lies in memory. Rays walk it in single precision, with every rounding on the safe
// side, and test a facet in double precision only when they pass it closely.
namespace engine {

// Up to eight parts of space, each shrunk to what it holds of the facets.
struct alignas(64) BspNode {
  static constexpr uint32_t kParts = 8;
  float bounds[6][kParts];      // minimum x, y and z, then maximum x, y and z; no ray meets unused parts
  uint32_t content[kParts];     // another node, or the start of a leaf's list
  uint32_t facetCount[kParts];  // 0 for a node
};

// All that decides whether a ray hits a facet.
struct alignas(64) FacetShape {
  Point corners[4];  // in camera space; triangles repeat the last one
  FacetRec* facet;
  const GroupRec* group;
  uint32_t vertexCount;
};

struct BspTree {
  BspNode* nodes = nullptr;  // the root first; null without facets
  FacetShape* shapes = nullptr;
  uint32_t* lists = nullptr;  // the shapes of each leaf; the one that was hit last comes first
  bool hasQuadrangles = false;
  const FacetShape* lastBlockers[8] = {};  // of a few lights
  SpaceBox box;
  double rayLength = 0;
};
inline BspTree bsp;

constexpr uint32_t kBspDepth = 48;
constexpr float kBspRounding = 0x1p-21f;  // above the sum of a few steps in single precision

}  // namespace engine
