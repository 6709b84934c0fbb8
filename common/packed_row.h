#pragma once

#include <cstdint>

// Rows of pictures packed with PackBits: a header n from 0 to 127 comes before n + 1 bytes, one from -1 to
// -127 before a byte to repeat 1 - n times.

// The room that a packed row takes at most.
constexpr int64_t PackedRowLimit(int64_t width) { return 2 * width + 16; }

uint8_t* PackRow(const uint8_t* row, int64_t width, uint8_t* packed);  // the end of what was packed
