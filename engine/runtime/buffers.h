#pragma once

#include <cstdint>

// Large buffers, cleared and filled in pieces so that the host gets its turn in between, and arrays of blocks
// that exist whole or not at all.
namespace engine {

void ClearBuffer(void* start, uint64_t wordCount);
void FillBuffer(void* start, uint64_t wordCount, uint32_t value);

uint8_t** AllocBlockArray(uint32_t blockCount, uint64_t blockSize);  // null when there is no room for all
void FreeBlockArray(uint8_t** blocks, uint32_t blockCount);
void ClearBlockArray(uint8_t** blocks, uint32_t blockCount, uint64_t blockSize);

}  // namespace engine
