#pragma once

#include <cstdint>

#include "engine/runtime/file_spec.h"

// Rows of bytes as layered documents hold them: a 16-bit length for each row, then the rows, each packed by
// itself.
namespace engine {

// Appends rows to a file; their lengths are known when this goes.
class PackedRows {
 public:
  PackedRows(FileSpec* file, int32_t width, int64_t count);
  ~PackedRows();
  PackedRows(const PackedRows&) = delete;

  // Rows above the count are dropped.
  template <class ByteAt>
  void Add(ByteAt byteAt) {
    if (added == count) return;
    for (int32_t x = 0; x < width; ++x) row[x] = byteAt(x);
    AddRow();
  }

 private:
  void AddRow();

  FileSpec* const file;
  const int64_t start;
  const int32_t width;
  int64_t count, added = 0;
  uint16_t* lengths;  // big-endian; the rows follow in the same block
  uint8_t *row = nullptr, *packed = nullptr;
};

}  // namespace engine
