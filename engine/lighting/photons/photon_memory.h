#pragma once

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/growable_array.h"
#include "engine/runtime/kept.h"

// Arrays of photons and baked light. Without memory for them the run stops.
namespace engine {

// Also while a file is tried that may fail.
inline void ReportNoMemoryForPhotons(uint64_t size) {
  const Kept<bool> isQuiet(errors.QuietFlag);
  errors.QuietFlag = false;
  ReportOutOfMemory(FourCC("PHMP"), 1, size);
}

// Room for so many items, all alike.
template <class Item>
bool MakeRoom(GrowArray<Item>& array, int64_t count, const Item& item = {}) {
  if (!array.Reserve(count)) {
    ReportNoMemoryForPhotons(uint64_t(count) * sizeof(Item));
    return false;
  }
  std::fill_n(array.items, count, item);
  array.count = count;
  return true;
}

template <class Item>
bool AddTo(GrowArray<Item>& array, const Item& item) {
  if (array.Append(item)) return true;
  ReportNoMemoryForPhotons(uint64_t(array.count + 1) * sizeof(Item));
  return false;
}

}  // namespace engine
