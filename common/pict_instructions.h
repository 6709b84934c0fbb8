#pragma once

#include "common/byte_reader.h"

// What an instruction of a PICT file that draws no pixels is followed by: some bytes, and where these end
// with a length, as many more.
struct PictSkip {
  uint32_t first, last;
  uint32_t size, lengthSize;
};

// Passes over what follows an instruction. Those that a reader lists itself are its own affair; of the others
// the usual ones are known. False for any other, of which nothing is taken.
bool SkipPictInstruction(std::span<const PictSkip> own, uint32_t opcode, ByteReader& in);
