#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

// Items in one block of the general heap. They move when it grows, and go with the heap's memory.
template <class Item>
struct GrowArray {
  static_assert(std::is_trivially_copyable_v<Item> && std::is_trivially_destructible_v<Item>);
  static constexpr int64_t kLeast = 16;

  Item* items = nullptr;
  int64_t count = 0, capacity = 0;

  // Keeps what fits. False, and nothing changed, without memory.
  bool Reserve(int64_t wanted) {
    wanted = std::max(wanted, kLeast);
    if (wanted == capacity) return true;
    constexpr int64_t kMost = INT64_MAX / int64_t(sizeof(Item));
    void* const resized = wanted <= kMost ? EngineResize(items, uint64_t(wanted) * sizeof(Item)) : nullptr;
    if (!resized) return false;
    items = static_cast<Item*>(resized);
    count = std::min(count, wanted);
    capacity = wanted;
    return true;
  }

  // False without memory.
  bool Append(const Item& item) {
    const Item copy = item;  // it may be one of the array's own
    if (count >= capacity && !Reserve(capacity + capacity / 2)) return false;
    items[count++] = copy;
    return true;
  }

  // Drops all others from the first one on; when the run stops, some that it would keep too.
  template <class Keeps>
  void KeepIf(Keeps keeps, int64_t first = 0) {
    int64_t kept = first;
    for (int64_t i = first; i < count && CheckHostNowAndThen(i); ++i) {
      if (keeps(items[i])) items[kept++] = items[i];
    }
    count = kept;
  }

  void Free() {
    EngineFree(items);
    *this = {};
  }

  Item* begin() { return items; }
  Item* end() { return items + count; }
  const Item* begin() const { return items; }
  const Item* end() const { return items + count; }
  Item& operator[](int64_t index) { return items[index]; }
  const Item& operator[](int64_t index) const { return items[index]; }
};

}  // namespace engine
