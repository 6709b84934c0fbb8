#pragma once

#include "engine/runtime/growable_array.h"
#include "engine/scene/group_records.h"
#include "engine/scene/shading_sample.h"

// Baked light between the vertices of a group: a finer mesh on its facets keeps it at vertices of its own.
namespace engine {

// The facets have their words one after the other, as in files:
//   point       its vertex
//   line        the vertices of its ends
//   triangle    the vertices of its corners, then how it is divided
//   quadrangle  the same for its corners 0, 1 and 2, then for 0, 2 and 3
// A triangle falls into halves along a line from the middle of an edge, and they may again. A single 0 stands
// for one that stays whole, else there are
//   edge | (2 + size 1) << 2 | size 2 << 17, the vertex in the middle of the edge, the halves
// or, where a size needs more than 15 bits,
//   3 | edge << 2, 4 + size 1, size 2, the vertex in the middle of the edge, the halves
// with the halves' sizes in words. Whole halves have none.
struct BakedMesh {
  GrowArray<ColorARGB> colors;  // of each vertex: front and back, packed
  GrowArray<uint32_t> words;

  int64_t VertexCount() const { return colors.count / 2; }
};

struct MeshSplit {
  // Of corners. The first half keeps the one where the edge starts.
  struct Edge {
    uint8_t start, end;
  };
  static constexpr Edge kEdges[3] = {{0, 1}, {1, 2}, {0, 2}};
  static constexpr int kMostLevels = 200;

  uint32_t edge = 0, middle = 0;
  int64_t headSize = 0, sizes[2] = {};

  explicit MeshSplit(const uint32_t* words) {
    const uint32_t head = words[0];
    if (IsLong(head)) {
      edge = head >> 2, middle = words[3], headSize = 4;
      sizes[0] = int64_t(words[1]) - headSize, sizes[1] = words[2];
    } else {
      edge = head & 3, middle = words[1], headSize = 2;
      sizes[0] = int64_t(head >> 2 & 0x7FFF) - headSize, sizes[1] = head >> 17;
    }
  }
  static bool IsLong(uint32_t head) { return (head & 3) == 3; }
  int64_t Size() const { return headSize + sizes[0] + sizes[1]; }
};

// Of a triangle's words, with its corners.
inline int64_t TriangleSize(const uint32_t* words) {
  return 3 + (words[3] ? MeshSplit(words + 3).Size() : 1);
}

// Whether they belong to the facets of the group, and name no other vertices than the mesh has.
bool AreMeshWordsSound(const GroupRec& group, const GrowArray<uint32_t>& words, int64_t vertexCount);

// Tells the facets where their words are. The group has the mesh then.
void AttachMesh(GroupRec& group, BakedMesh* mesh);

inline const uint32_t* WordsOf(const BakedMesh& mesh, const FacetRec& facet) {
  const auto* record = reinterpret_cast<const uint8_t*>(&facet);
  return &mesh.words[*reinterpret_cast<const uint32_t*>(record + facet.group->facetLightPlace)];
}

// A point of a facet as the mean of three corners. Points and lines leave some without weight.
struct PlaceOnFacet {
  uint32_t corners[3] = {};
  double weights[3] = {1, 0, 0};
};

Color3 MeshLightAt(const ShadingSampleRec& sample, const PlaceOnFacet& place);

}  // namespace engine
