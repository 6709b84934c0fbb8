#pragma once

#include <algorithm>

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
  void Clear() { count = 0; }
  Item& operator[](uint32_t i) { return items[i]; }
  const Item& operator[](uint32_t i) const { return items[i]; }
  uint32_t Count() const { return uint32_t(count); }

 private:
  Item* items = nullptr;
  uint64_t count = 0, capacity = 0;
};

struct FacetPart {
  SpaceBox box;
  FacetRec* facet;
  uint32_t shape = kNone;  // its number in the finished tree
};

// The lists of all cells share one array, so that a split moves facets without copying their entries.
struct FacetReference {
  uint32_t facet;
  uint32_t next;
};

struct FacetList {
  uint32_t first = kNone, last = kNone, count = 0;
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
  GrowingArray<FacetPart> facets;
  GrowingArray<FacetReference> references;
  GrowingArray<BspCell> cells;

  // All facets in a single cell.
  void Restart() {
    references.Clear();
    cells.Clear();
    for (uint32_t i = 0; i < facets.Count(); ++i) references.Append({i, i + 1});
    cells.Append({.box = bsp.box, .facets = {0, facets.Count() - 1, facets.Count()}});
  }

  // The host gets its turn on the way, since the first cells hold all facets of the scene.
  template <class Visit>
  void ForEachFacet(const FacetList& list, Visit visit) {
    for (uint32_t i = list.first, left = list.count; left > 0; --left) {
      CheckHostCallback();
      const FacetReference reference = references[i];
      visit(facets[reference.facet], i);
      i = reference.next;
    }
  }
};

// Puts the finished tree where rays find it.
void LayOutBsp(CellTree& tree);
uint64_t LayoutSize(uint64_t facetCount, uint64_t leafCount, uint64_t referenceCount);  // at most

}  // namespace engine
