#pragma once

#include <cstring>

#include "engine/runtime/progress.h"
#include "engine/scene/record_stores.h"

namespace engine {

inline void BeginPass(const char* title, const char* unit, uint32_t total) {
  BeginProgress(TempPString(title), TempPString(unit), 0, int32_t(total), 0, total, 0);
}

// Drops the facets for which keep(facet) is false, and moves the others together in order.
template <class Keep>
void FilterFacets(GroupRec* group, const char* title, Keep keep) {
  RecordStore& store = group->facets;
  BeginPass(title, "Facet", store.count);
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
