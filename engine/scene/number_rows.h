#pragma once

#include <algorithm>

#include "engine/runtime/buffered_file.h"

namespace engine {

// The numbers that a geometry file stores for each of many vertices, such as three coordinates. They are read
// in pieces that stay in the processor's cache.
template <Number T, int columns>
class NumberRows {
 public:
  static constexpr uint32_t kRowSize = columns * sizeof(T);

  NumberRows(FileSpec* file, uint64_t count) : file(file), left(count) {}

  // Must not be asked for more rows than there are.
  const T* Next() {
    if (next == end) ReadPiece();
    const T* row = next;
    next += columns;
    return row;
  }

 private:
  void ReadPiece() {
    const uint64_t rows = std::min(left, kRows);
    left -= rows;
    next = numbers;
    end = numbers + rows * columns;
    BfioReadNumbers(file, numbers, rows * columns);
    if constexpr (std::floating_point<T>) {
      for (T* number = numbers; number != end; ++number) *number = FiniteOrZero(*number);
    }
  }

  static constexpr uint64_t kRows = 512;
  FileSpec* file;
  uint64_t left;  // rows still in the file
  const T* next = nullptr;
  const T* end = nullptr;
  T numbers[kRows * columns];
};

}  // namespace engine
