#pragma once

#include <algorithm>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/record_stores.h"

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

// A part of an array that many lists share.
struct FacetList {
  uint32_t first = 0, count = 0;
};

// A cell with facets: a leaf, or the parent of two cells.
struct BspCell {
  SpaceBox box;               // around what it holds of its facets
  FacetList facets;           // of a leaf
  uint32_t children = kNone;  // the one below the plane that splits the cell, which the one above follows
  uint32_t leafCount = 1;
  uint32_t line = 0;  // of its node, if it becomes one
};

struct CellTree {
  GrowingArray<BspCell> cells;   // the root first, and parents before their children
  GrowingArray<uint32_t> lists;  // of the facets in all leaves, each in the order of the scene
  uint32_t facetCount = 0;
};

template <class Visit>
void ForEachTraceableFacet(Visit visit) {
  for (GroupRec* group = groups.first; group; group = group->next) {
    ForEachRecord<FacetRec>(group->facets,
                            [&](FacetRec& facet) { return facet.VertexCount() < 3 || visit(facet); });
  }
}

inline FacetShape ShapeOf(FacetRec& facet) {
  const int count = facet.VertexCount();
  const auto corner = [&](int i) { return facet.vertex[i]->InSpace(); };
  return {{corner(0), corner(1), corner(2), corner(count - 1)}, &facet, facet.group, uint32_t(count)};
}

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
