#pragma once

#include <cstring>

#include "engine/runtime/progress.h"
#include "engine/scene/record_stores.h"

namespace engine {

// Calls work(vertex) for each vertex. The host gets its turn after every `round` of them.
template <uint32_t round = 256, class Work>
void ForEachVertex(const GroupRec* group, const char* title, Work work) {
  BeginProgress(title, "Coordinate", group->vertices.count);
  uint32_t done = 0;
  ForEachRecord<VertexRec>(group->vertices, [&](VertexRec& vertex) {
    work(vertex);
    return ++done % round != 0 || WorkStep(done, int32_t(done));
  });
  EndProgress();
}

// Drops the facets for which keep(facet) is false, and moves the others together in order.
template <class Keep>
void FilterFacets(GroupRec* group, const char* title, Keep keep) {
  RecordStore& store = group->facets;
  BeginProgress(title, "Facet", store.count);
  RecordBlock* block = store.head;
  uint32_t done = 0, place = 0;
  ForEachRecord<FacetRec>(store, [&](FacetRec& facet) {
    if (keep(facet)) {
      if (place == RecordBlock::kRecords) block = block->next, place = 0;
      auto* kept = reinterpret_cast<FacetRec*>(block->Record(place, store.stride));
      if (kept != &facet) {
        std::memcpy(static_cast<void*>(kept), &facet, store.stride);
        kept->self = MakeFacetRef(block->number, place);
      }
      ++place;
    } else {
      --store.count;
    }
    return ++done % 64 != 0 || WorkStep(done, int32_t(done));
  });
  if (!errors.AbortFlag) ClcsTrimFacetBlocks(group);
  EndProgress();
}

}  // namespace engine
