#pragma once

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

// A few bytes can claim millions of frames or pixels. While libraries work on a file, none of their blocks is
// larger than the budget. What is left of that does not count: the engine's own pixels may have taken most of
// it, and cached maps give back theirs only to the heaps.
class FileAtWork {
 public:
  explicit FileAtWork(const FileSpec* file) { current = file; }
  ~FileAtWork() { current = nullptr; }
  FileAtWork(const FileAtWork&) = delete;

  static uint64_t LargestBlock() { return HeapGetStats().budget; }

  // Reports a block that is too large.
  static bool Allows(uint64_t size) {
    if (size <= LargestBlock()) return true;
    ReportOutOfMemory(0, 12, size, current);
    return false;
  }

 private:
  static inline const FileSpec* current = nullptr;
};

}  // namespace engine
