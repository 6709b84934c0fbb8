#include "engine/scene/record_stores.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

class RecordStores : public testing::Test {
 protected:
  RecordStores() { Begin(1 << 30); }
  ~RecordStores() override {
    ResetFacetTable();
    FreeAllHeaps();
    ResetErrorState();
    frame = {};
  }

  void Begin(uint64_t budget) {
    ResetErrorState();
    InitHeaps(budget);
    facetTable = {};
    group.facets = {.stride = sizeof(FacetRec) + 24};
    group.vertices = {.stride = 48};
    frame.settings.rayTracing = true;
  }

  FacetRec* AppendFacet(int32_t mark) {
    FacetRec facet;
    facet.group = &group;
    facet.firstRow = mark;
    facet.plane[3] = mark;
    return ClcsAppendFacet(facet);
  }

  GroupRec group;
};

TEST_F(RecordStores, KeepFacetsWhereTheyAreFound) {
  std::set<FacetRef> refs;
  for (int32_t i = 0; i < 200; ++i) {
    FacetRec* facet = AppendFacet(i);
    ASSERT_EQ(ClcsFacetAt(&group, i), facet);
    EXPECT_EQ(FacetOfRef(facet->self), facet);
    refs.insert(facet->self);
  }
  EXPECT_EQ(refs.size(), 200u);
  int32_t number = 0;
  ForEachRecord<FacetRec>(group.facets, [&](FacetRec& facet) {
    EXPECT_EQ(facet.firstRow, number);
    EXPECT_EQ(facet.plane[3], number);
    return ++number < 190;
  });
  EXPECT_EQ(number, 190);
}

TEST_F(RecordStores, KeepOnlyThePlainPartOfFacetsWithoutRayTracer) {
  frame.settings.rayTracing = false;
  group.facets.stride = kPlainFacetSize;
  for (int32_t i = 0; i < 64; ++i) AppendFacet(i + 1);
  for (int32_t i = 0; i < 64; ++i) {
    const FacetRec facet = CopyOfFacet(*ClcsFacetAt(&group, i));
    EXPECT_EQ(facet.firstRow, i + 1);
    EXPECT_EQ(facet.plane[3], 0);
  }
}

TEST_F(RecordStores, TrimmedGiveBackBlocksAndGoOn) {
  for (int32_t i = 0; i < 130; ++i) AppendFacet(i);
  const uint64_t blocks = HeapGetStats().blockCount;
  group.facets.count = 64;
  ClcsTrimFacetBlocks(&group);
  EXPECT_EQ(HeapGetStats().blockCount, blocks - 2);

  FacetRec* next = AppendFacet(1000);
  EXPECT_EQ(ClcsFacetAt(&group, 64), next);
  EXPECT_EQ(ClcsFacetAt(&group, 63)->firstRow, 63);
  group.facets.count = 0;
  ClcsTrimFacetBlocks(&group);
  FacetRec* first = AppendFacet(2000);
  EXPECT_EQ(ClcsFacetAt(&group, 0), first);
}

TEST_F(RecordStores, KnowTheNumberOfAVertex) {
  EXPECT_EQ(ClcsVertexIndex(&group, nullptr), 0u);
  for (uint32_t i = 0; i < 1000; ++i) {
    VertexRec* vertex = ClcsAppendVertex(&group);
    EXPECT_EQ(vertex->position.x, 0);
    ASSERT_EQ(ClcsVertexIndex(&group, vertex), i);  // in the last block, which the lookup has yet to learn
  }
  for (uint32_t i = 0; i < 1000; ++i) ASSERT_EQ(ClcsVertexIndex(&group, ClcsVertexAt(&group, i)), i);

  auto* lastOfBlock = reinterpret_cast<uint8_t*>(ClcsVertexAt(&group, 127));
  EXPECT_EQ(ClcsVertexIndex(&group, reinterpret_cast<VertexRec*>(lastOfBlock + 48)), 0u);
  RecordBlock* secondBlock = group.vertices.head->next;
  EXPECT_EQ(ClcsVertexIndex(&group, reinterpret_cast<VertexRec*>(&secondBlock->next)), 0u);
  EXPECT_EQ(ClcsVertexIndex(&group, reinterpret_cast<VertexRec*>(UINTPTR_MAX - 7)), 0u);
}

TEST_F(RecordStores, CountOnlyWhatHasRoom) {
  Begin(12000);  // holds one block
  for (int32_t i = 0; i < 64; ++i) ASSERT_TRUE(AppendFacet(i));
  EXPECT_EQ(AppendFacet(64), nullptr);
  EXPECT_EQ(group.facets.count, 64u);
  EXPECT_EQ(errors.number, 5);

  ResetErrorState();
  EXPECT_EQ(ClcsAppendVertex(&group), nullptr);
  EXPECT_EQ(group.vertices.count, 0u);
  EXPECT_EQ(errors.number, 6);
}

TEST_F(RecordStores, LeaveNothingWhenFreed) {
  for (int32_t i = 0; i < 70; ++i) AppendFacet(i);
  ClcsFacetAt(&group, 1);
  FreeRecordStore(group.facets);
  ResetFacetTable();
  EXPECT_EQ(HeapGetStats().blockCount, 0u);
  EXPECT_TRUE(AppendFacet(1));
}

}  // namespace
}  // namespace engine
