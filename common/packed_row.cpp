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

size_t UnpackRow(Bytes packed, size_t unitSize, std::span<uint8_t> row) {
  size_t at = 0;
  while (at < row.size() && !packed.empty()) {
    const auto code = int8_t(packed[0]);
    packed = packed.subspan(1);
    if (code == -128) continue;
    const size_t size = (code < 0 ? 1 - code : code + 1) * unitSize;
    const size_t stored = code < 0 ? unitSize : size;
    if (stored > packed.size()) return 0;
    const auto target = row.subspan(at, std::min(size, row.size() - at));
    for (size_t i = 0; i < target.size(); ++i) target[i] = packed[i < stored ? i : i % unitSize];
    packed = packed.subspan(stored);
    at += size;
  }
  return at;
}
