#pragma once

#include <algorithm>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

// The tree while it grows.
namespace engine {

constexpr uint32_t kNone = UINT32_MAX;

// Grows within the memory budget, and never at the cost of cached maps.
template <class Item>
class GrowingArray {
 public:
  GrowingArray() = default;
  GrowingArray(const GrowingArray&) = delete;
  ~GrowingArray() { EngineFree(items); }

  bool Reserve(uint64_t wanted) {
    if (wanted <= capacity) return true;
    if (wanted >= kNone || (wanted - capacity) * sizeof(Item) > HeapFreeBudget()) return false;
    void* grown = EngineRealloc(items, wanted * sizeof(Item));
    if (!grown) return false;
    items = static_cast<Item*>(grown);
    capacity = wanted;
    return true;
  }
  bool MakeRoom(uint64_t added) {
    return count + added <= capacity || Reserve(std::max(count + added, capacity + capacity / 2)) ||
           Reserve(count + added);
  }

  // There must be room.
  uint32_t Append(const Item& item) {
    items[count] = item;
    return uint32_t(count++);
  }
  // For items that were written behind the last one.
  void SetCount(uint64_t wanted) { count = wanted; }
  void Clear() { count = 0; }
  Item& operator[](uint32_t i) { return items[i]; }
  const Item& operator[](uint32_t i) const { return items[i]; }
  uint32_t Count() const { return uint32_t(count); }

 private:
  Item* items = nullptr;
  uint64_t count = 0, capacity = 0;
};

// A part of the array that the lists of all cells share.
struct FacetList {
  uint32_t first = 0, count = 0;
};

struct BspCell {
  SpaceBox box;
  FacetList facets;
  uint32_t parent = kNone;
  uint32_t children = kNone;  // the one below the plane that splits the cell, which the one above follows
  uint32_t depth = 0;
  uint32_t nextQueued = kNone;
  uint32_t leafCount = 0;  // with facets, in the finished tree
  uint32_t node = 0;       // in the finished tree
};

struct CellTree {
  GrowingArray<SpaceBox> facetBoxes;  // in the order of the tree's shapes
  GrowingArray<uint32_t> lists;       // of the facets in all cells, each in the order of the scene
  GrowingArray<BspCell> cells;
  uint64_t listed = 0;  // facets in the lists of all leaves

  // All facets in a single cell.
  void Restart() {
    lists.Clear();
    cells.Clear();
    listed = facetBoxes.Count();
    for (uint32_t i = 0; i < listed; ++i) lists.Append(i);
    cells.Append({.box = bsp.box, .facets = {0, facetBoxes.Count()}});
  }

  // The host gets its turn on the way, since the first cells hold all facets of the scene.
  template <class Visit>
  void ForEachFacet(const FacetList& list, Visit visit) {
    for (uint32_t i = 0; i < list.count; ++i) {
      if (i % 1024 == 0) CheckHostCallback();
      visit(lists[list.first + i]);
    }
  }
};

// The heap frees it with the frame.
template <class Item>
Item* AllocAligned(uint64_t count) {
  const uint64_t size = count * sizeof(Item) + alignof(Item);
  void* block = size > HeapFreeBudget() ? nullptr : EngineAlloc(size);
  if (!block) {
    RaytReportNoMemory(size);
    return nullptr;
  }
  return reinterpret_cast<Item*>((uintptr_t(block) + alignof(Item) - 1) / alignof(Item) * alignof(Item));
}

// Puts the finished tree where rays find it.
void LayOutBsp(CellTree& tree);
uint64_t LayoutSize(uint64_t leafCount, uint64_t listed);  // at most

}  // namespace engine
