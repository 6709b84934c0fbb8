#include "engine/lighting/photons/facet_edges.h"

#include <algorithm>
#include <functional>

#include "engine/lighting/photons/photon_memory.h"
#include "engine/runtime/long_sorting.h"
#include "engine/scene/record_stores.h"

namespace engine {

bool AddPolygonEdges(std::span<const uint32_t> vertices, GrowArray<uint64_t>& edges) {
  if (vertices.size() < 3) return true;
  uint32_t start = vertices.back();
  for (const uint32_t end : vertices) {
    if (!AddTo(edges, uint64_t{start} << 32 | end)) return false;
    start = end;
  }
  return true;
}

bool AddTriangleEdges(std::span<const uint32_t> vertices, GrowArray<uint64_t>& edges) {
  for (size_t last = 2; last < vertices.size(); ++last) {
    const uint32_t a = vertices[0], b = vertices[last - 1], c = vertices[last];
    for (const uint64_t edge : {EdgeBetween(a, b), EdgeBetween(b, c), EdgeBetween(a, c)}) {
      if (!AddTo(edges, edge)) return false;
    }
  }
  return true;
}

bool ListEdges(GroupRec& group, decltype(AddPolygonEdges)& add, GrowArray<uint64_t>& edges) {
  ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
    uint32_t vertices[4];
    const int count = facet.VertexCount();
    for (int i = 0; i < count; ++i) vertices[i] = ClcsVertexIndex(&group, facet.vertex[i]);
    return add({vertices, size_t(count)}, edges);
  });
  SortWithTurns(edges.count, std::less<>(), [&](auto isBefore) { std::ranges::sort(edges, isBefore); });
  return !errors.AbortFlag;
}

}  // namespace engine
