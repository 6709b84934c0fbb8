#pragma once

#include "common/byte_reader.h"

// Rows of pictures packed with PackBits: a header n from 0 to 127 comes before n + 1 bytes, one from -1 to
// -127 before a byte to repeat 1 - n times. -128 stands for nothing: some programs end rows with it.

// The room that a packed row takes at most.
constexpr int64_t PackedRowLimit(int64_t width) { return 2 * width + 16; }

uint8_t* PackRow(const uint8_t* row, int64_t width, uint8_t* packed);  // the end of what was packed

// In some pictures, units of two bytes take the place of bytes. Gives how many bytes there were, those beyond
// the row too; 0 when the last packet is cut short.
size_t UnpackRow(Bytes packed, size_t unitSize, std::span<uint8_t> row);
