#pragma once

#include <cstdint>
#include <new>
#include <span>
#include <utility>

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/scene/facet_ref.h"

namespace engine {

// A rough copy of a triangle in a leaf, in numbers of 16 bits. It takes little memory, and tells for eight
// triangles at a time which ones a ray may hit.
//
// A triangle is three linear functions of a place in the leaf: its height above the triangle's plane, and the
// coordinates u and v of what lies below it. Only signs and ratios count, so each function has a scale of its
// own, but for u and v, which share theirs with the number that stands for 1.
//
// A function ax + by + cz + d is two words: a and b, then c and d.
struct FacetSketch {
  static constexpr int32_t kMost = 16383;  // so that four products of two numbers have a sum of 32 bits
  enum Row : uint32_t { kHeight = 0, kU = 2, kV = 4, kOne = 6, kRows = 7 };
  int32_t words[kRows] = {};  // all zeros: a ray may always hit it
};

// The box of a leaf. Sketches see places from its middle on, in units that are one to two times as long as
// half its longest side.
struct LeafSpace {
  float middle[3];
  float scale;  // a power of two
  float half[3];
};

// The facets of a leaf. Behind this head follow their sketches: the first words of all, then their second
// ones, and so on; then the same for the second triangles of quadrangles, if there are any; then the facets
// themselves.
struct alignas(16) BspLeaf {
  LeafSpace space;
  uint32_t facetCount : 30;
  uint32_t hasQuadrangles : 1;
  uint32_t hasSketches : 1;  // else each ray that comes by may hit all facets

  int32_t* Sketches() { return reinterpret_cast<int32_t*>(&space) + kHeadWords; }
  uint32_t Rows() const { return (FacetSketch::kRows << hasQuadrangles) * hasSketches; }

  // The one that was hit last comes first.
  std::span<FacetRef> Facets() {
    return {reinterpret_cast<FacetRef*>(Sketches() + Rows() * facetCount), facetCount};
  }

  // The next ray finds that facet sooner, and sees it where others lie in the same place.
  void MoveToFront(uint32_t facet) {
    int32_t* words = Sketches();
    for (uint32_t row = 0; row < Rows() + 1; ++row, words += facetCount) std::swap(words[0], words[facet]);
  }

  // In units of its alignment.
  uint32_t Size() const { return SizeFor(facetCount, Rows()); }
  uint32_t SketchedSize() const { return SizeFor(facetCount, FacetSketch::kRows << hasQuadrangles); }
  static uint32_t SizeFor(uint64_t facets, uint32_t rows) {
    return uint32_t((kHeadWords + (rows + 1) * facets) * sizeof(int32_t) / alignof(BspLeaf)) + 1;
  }

 private:
  static constexpr uint32_t kHeadWords = 8;
};

// Where unused parts lead. Gives its size.
inline uint32_t PutEmptyLeaf(uint8_t* leaves) { return (new (leaves) BspLeaf{})->Size(); }

inline BspLeaf& BspTree::LeafOf(BspLink link) const {
  return *reinterpret_cast<BspLeaf*>(leaves + uint64_t{link.Place()} * alignof(BspLeaf));
}

}  // namespace engine
