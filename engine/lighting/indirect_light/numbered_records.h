#pragma once

#include <cstdint>
#include <memory>

#include "engine/runtime/growable_array.h"

namespace engine {

// Records that stay where they are, and go by numbers half as long as pointers. Number 0 stands for none,
// but leads to a record too. The heap frees them with the rest of its memory.
template <class Record>
class NumberedRecords {
 public:
  static constexpr uint32_t kInBlock = 4096, kMost = 1u << 30;

  // Makes the one without a number, before all others. False without memory.
  bool Begin() {
    Add();
    return count > 0;
  }

  // The number of a new record, 0 without memory.
  uint32_t Add() {
    if (count % kInBlock == 0 && !AddBlock()) return 0;
    std::construct_at(&(*this)[count]);
    return count++;
  }

  Record& operator[](uint32_t number) const { return blocks[number / kInBlock][number % kInBlock]; }

 private:
  bool AddBlock() {
    auto* block = count < kMost ? static_cast<Record*>(EngineAlloc(kInBlock * sizeof(Record))) : nullptr;
    if (block && blocks.Append(block)) return true;
    EngineFree(block);
    return false;
  }

  GrowArray<Record*> blocks;
  uint32_t count = 0;
};

}  // namespace engine
