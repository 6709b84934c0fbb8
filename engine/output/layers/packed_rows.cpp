#include "engine/output/layers/packed_rows.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"

namespace engine {

uint8_t* PackRow(const uint8_t* row, int64_t width, uint8_t* packed) {
  constexpr int64_t kLongestPacket = 128;
  const uint8_t* const end = row + width;
  while (row < end) {
    const uint8_t* const last = row + std::min(end - row, kLongestPacket);
    const uint8_t* next = row + 1;
    if (next < last && *next == *row) {
      next = std::find_if(next, last, [=](uint8_t byte) { return byte != *row; });
      *packed++ = uint8_t(1 - (next - row));
      *packed++ = *row;
    } else {
      while (next < last && (next + 1 == end || next[0] != next[1])) ++next;
      *packed++ = uint8_t(next - row - 1);
      packed = std::copy(row, next, packed);
    }
    row = next;
  }
  return packed;
}

PackedRows::PackedRows(FileSpec* file, int32_t width, int64_t count)
    : file(file), start(BfioWriteLength(file)), width(width), count(count) {
  const uint64_t tableSize = uint64_t(count) * sizeof *lengths;
  lengths = static_cast<uint16_t*>(EngineAlloc(tableSize + uint64_t(width + PackedRowLimit(width))));
  if (!lengths) {
    ReportOutOfMemory(FourCC("LAYR"), 1, 0);
    this->count = 0;
    return;
  }
  row = reinterpret_cast<uint8_t*>(lengths + count);
  packed = row + width;
  BfioWriteZeros(file, tableSize);
}

PackedRows::~PackedRows() {
  BfioWriteAt(file, lengths, uint64_t(added) * sizeof *lengths, start);
  EngineFree(lengths);
}

void PackedRows::AddRow() {
  const auto length = uint64_t(PackRow(row, width, packed) - packed);
  lengths[added++] = SwappedWord(uint16_t(length));
  BfioWriteBytes(file, packed, length);
}

}  // namespace engine
