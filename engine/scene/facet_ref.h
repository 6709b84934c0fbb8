#pragma once

#include <cstdint>

// Rows of samples are 32-bit words that hold a visible facet, or with bit 0 set something else. So a facet is
// referred to by a number: a multiple of 4, 0 for none, resolved through the blocks of all facet stores of
// the frame. Blocks hold 64 facets and never move.
namespace engine {

struct FacetRec;

using FacetRef = uint32_t;

struct FacetBlockEntry {
  uint8_t* facets = nullptr;  // the block's first record
  uint32_t stride = 0;        // bytes between records
};

struct FacetTable {
  static constexpr uint32_t kFacetsPerBlock = 64;
  static constexpr uint32_t kMaximumBlocks = (UINT32_MAX >> 2) / kFacetsPerBlock;

  FacetBlockEntry* blocks =
      nullptr;  // of the general heap; entry 0 stays unused, so that 0 refers to nothing
  uint32_t count = 0;
  uint32_t capacity = 0;
};
inline FacetTable facetTable;

// The number of a new block, or 0 when there is no room. It is given back only with the whole frame.
uint32_t AddFacetBlock(uint8_t* facets, uint32_t stride);
void ResetFacetTable();

inline FacetRef MakeFacetRef(uint32_t block, uint32_t index) {
  return (block * FacetTable::kFacetsPerBlock + index) << 2;
}

inline FacetRec* FacetOfRef(FacetRef ref) {
  const FacetBlockEntry& block = facetTable.blocks[ref >> 8];
  return reinterpret_cast<FacetRec*>(block.facets + (ref >> 2 & 63) * block.stride);
}

}  // namespace engine
