#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/raytracing/tree/bsp_nodes.h"
#include "engine/runtime/heaps.h"

// The tree while it grows.
namespace engine {

// Grows within the memory budget, and never at the cost of cached maps.
template <class Item>
class GrowingArray {
 public:
  GrowingArray() = default;
  GrowingArray(const GrowingArray&) = delete;
  ~GrowingArray() { Free(); }

  void Swap(GrowingArray& other) {
    std::swap(items, other.items);
    std::swap(count, other.count);
    std::swap(capacity, other.capacity);
  }
  void Free() { EngineFree(std::exchange(items, nullptr)), count = capacity = 0; }
  bool Reserve(uint64_t wanted) {
    if (wanted <= capacity) return true;
    if (wanted > UINT32_MAX || (wanted - capacity) * sizeof(Item) > HeapFreeBudget()) return false;
    void* grown = EngineRealloc(items, wanted * sizeof(Item));
    if (!grown) return false;
    items = static_cast<Item*>(grown);
    capacity = wanted;
    return true;
  }
  // And for more, where that takes little of what is left.
  bool MakeRoom(uint64_t added) {
    const uint64_t more = std::min(capacity / 2, HeapFreeBudget() / sizeof(Item) / 8);
    return count + added <= capacity || Reserve(std::max(count + added, capacity + more)) ||
           Reserve(count + added);
  }

  // There must be room.
  uint32_t Append(const Item& item) {
    items[count] = item;
    return uint32_t(count++);
  }
  // For items that were written behind the last one.
  void SetCount(uint64_t wanted) { count = wanted; }
  Item& operator[](uint32_t i) { return items[i]; }
  const Item& operator[](uint32_t i) const { return items[i]; }
  uint32_t Count() const { return uint32_t(count); }

 private:
  Item* items = nullptr;
  uint64_t count = 0, capacity = 0;
};

// The box around what a cell holds of its facets, larger by more than rays may round, in single precision or
// in double.
struct CellBounds {
  float low[3], high[3];

  static CellBounds Around(const SpaceBox& box) {
    const auto roundDown = [](double value) {
      return float(value - std::fabs(value) * kBspRounding - 1e-10);
    };
    const Point &low = box.minimum, &high = box.maximum;
    return {{roundDown(low.x), roundDown(low.y), roundDown(low.z)},
            {-roundDown(-high.x), -roundDown(-high.y), -roundDown(-high.z)}};
  }
  void Include(const CellBounds& other) {
    for (int axis = 0; axis < 3; ++axis) {
      low[axis] = std::min(low[axis], other.low[axis]);
      high[axis] = std::max(high[axis], other.high[axis]);
    }
  }
  double HalfSurface() const {
    const double x = double(high[0]) - low[0], y = double(high[1]) - low[1], z = double(high[2]) - low[2];
    return x * y + y * z + z * x;
  }
};

struct BspCell {
  enum Kind : uint8_t { kWaiting, kLeaf, kParent };

  CellBounds bounds = {};
  // Of a leaf's facets among all lists, of a parent's two children, or its own place in the queue.
  uint32_t first = 0;
  uint32_t count = 0;     // of a leaf's facets, or of the leaves below a parent
  uint16_t crowding = 0;  // of a parent, before it was split
  Kind kind = kWaiting;
  bool isOpen = true;  // something below it waits

  uint32_t LeafCount() const { return kind == kParent ? count : 1; }
};

// A part of an array that many lists share.
struct FacetList {
  uint32_t first = 0, count = 0;
};

// The root comes first, and parents come before their children. The children above a plane, and their lists,
// come before those below it.
struct CellTree {
  GrowingArray<BspCell> cells;
  GrowingArray<uint32_t> lists;   // facets by their numbers, in the order of the scene
  GrowingArray<FacetRef> facets;  // by number; bit 0 is set for quadrangles

  // What parents know of their children.
  void SumUp();
};

}  // namespace engine
