#include "engine/lighting/photons/facet_edges.h"

#include <algorithm>

#include "engine/lighting/photons/photon_memory.h"
#include "engine/scene/record_stores.h"

namespace engine {

static bool AddEdge(uint32_t start, uint32_t end, bool isOfPolygon, GrowArray<FacetEdge>& edges) {
  const bool isUpwards = start < end;
  return AddTo(edges, {.lower = std::min(start, end),
                       .upper = std::max(start, end),
                       .triangles = 1,
                       .upwards = isOfPolygon && isUpwards,
                       .downwards = isOfPolygon && !isUpwards});
}

bool AddFacetEdges(std::span<const uint32_t> vertices, GrowArray<FacetEdge>& edges) {
  for (size_t last = 2; last < vertices.size(); ++last) {
    const uint32_t a = vertices[0], b = vertices[last - 1], c = vertices[last];
    if (!AddEdge(a, b, last == 2, edges) || !AddEdge(b, c, true, edges) ||
        !AddEdge(c, a, last + 1 == vertices.size(), edges)) {
      return false;
    }
  }
  return true;
}

void JoinFacetEdges(GrowArray<FacetEdge>& edges) {
  std::ranges::sort(edges, {}, &FacetEdge::Key);
  FacetEdge* joined = edges.begin();
  const auto add = [](uint8_t& count, uint8_t more) { count = uint8_t(std::min(count + more, 2)); };
  for (const FacetEdge& edge : edges) {
    if (joined > edges.begin() && joined[-1].Key() == edge.Key()) {
      add(joined[-1].triangles, edge.triangles);
      add(joined[-1].upwards, edge.upwards);
      add(joined[-1].downwards, edge.downwards);
    } else {
      *joined++ = edge;
    }
  }
  edges.count = joined - edges.begin();
}

bool FindFacetEdges(GroupRec& group, GrowArray<FacetEdge>& edges) {
  ForEachRecord<const FacetRec>(group.facets, [&](const FacetRec& facet) {
    uint32_t vertices[4];
    const int count = facet.VertexCount();
    for (int i = 0; i < count; ++i) vertices[i] = ClcsVertexIndex(&group, facet.vertex[i]);
    return AddFacetEdges({vertices, size_t(count)}, edges);
  });
  JoinFacetEdges(edges);
  return !errors.AbortFlag;
}

}  // namespace engine
