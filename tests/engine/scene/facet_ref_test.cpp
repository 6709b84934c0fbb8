#include "engine/scene/facet_ref.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/runtime/heaps.h"

using namespace engine;

TEST(FacetRef, LeadsToItsFacetInEveryBlock) {
  InitHeaps(1 << 20);
  std::vector<std::vector<uint8_t>> blocks;
  for (uint32_t i = 0; i < 200; ++i) {
    const uint32_t stride = 112 + 8 * (i % 3);
    blocks.emplace_back(FacetTable::kFacetsPerBlock * stride);
    const uint32_t block = AddFacetBlock(blocks.back().data(), stride);
    for (const uint32_t facet : {0u, 63u}) {
      const FacetRef ref = MakeFacetRef(block, facet);
      EXPECT_NE(ref, 0u);
      EXPECT_EQ(ref % 4, 0u);
      EXPECT_EQ(reinterpret_cast<uint8_t*>(FacetOfRef(ref)), blocks.back().data() + facet * stride);
    }
  }
  ResetFacetTable();
  EXPECT_EQ(HeapGetStats().blockCount, 0u);
}
