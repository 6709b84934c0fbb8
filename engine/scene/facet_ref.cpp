#include "engine/scene/facet_ref.h"

#include <algorithm>

#include "engine/runtime/heaps.h"

namespace engine {

uint32_t AddFacetBlock(uint8_t* facets, uint32_t stride) {
  const uint32_t number = std::max(facetTable.count, 1u);
  if (number >= FacetTable::kMaximumBlocks) return 0;
  if (number >= facetTable.capacity) {
    const uint32_t capacity = std::max(facetTable.capacity * 2, 64u);
    void* blocks = EngineRealloc(facetTable.blocks, uint64_t(capacity) * sizeof(FacetBlockEntry));
    if (!blocks) return 0;
    facetTable.blocks = static_cast<FacetBlockEntry*>(blocks);
    facetTable.capacity = capacity;
  }
  facetTable.blocks[number] = {facets, stride};
  facetTable.count = number + 1;
  return number;
}

void ResetFacetTable() {
  EngineFree(facetTable.blocks);
  facetTable = FacetTable();
}

}  // namespace engine
