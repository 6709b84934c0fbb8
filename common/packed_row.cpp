#include "common/packed_row.h"

#include <algorithm>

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
