#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// A group's facets and vertices: appending, finding and giving back. Failed allocations are reported under
// 'CLCS' and answered with null, 0 or false.
namespace engine {

// Copies the record to the end of its group's store, and gives it its reference. Parts that the group's
// facets carry behind the record start as zeros.
FacetRec* ClcsAppendFacet(const FacetRec& facet);
VertexRec* ClcsAppendVertex(GroupRec* group);  // filled with zeros

FacetRec* ClcsFacetAt(GroupRec* group, uint32_t number);
VertexRec* ClcsVertexAt(GroupRec* group, uint32_t number);
uint32_t ClcsVertexIndex(GroupRec* group, const VertexRec* vertex);  // 0 for a vertex of another group

// Without a ray tracer facets end before its plane.
uint32_t FacetRecordSize();
FacetRec CopyOfFacet(const FacetRec& stored);  // a whole record all the same

void ClcsTrimFacetBlocks(GroupRec* group);  // frees what lies past the facet count
void FreeRecordStore(RecordStore& store);   // leaves the stride

// All records of a store in order, without a lookup:
//   ForEachRecord<FacetRec>(group->facets, [](FacetRec& facet) { ...; return goOn; });
template <class Record, class Visit>
void ForEachRecord(const RecordStore& store, Visit visit) {
  uint32_t left = store.count;
  for (RecordBlock* block = store.head; left > 0; block = block->next) {
    for (uint32_t i = 0; i < RecordBlock::kRecords && left > 0; ++i, --left) {
      if (!visit(*reinterpret_cast<Record*>(block->Record(i, store.stride)))) return;
    }
  }
}

}  // namespace engine
