#include "engine/runtime/buffers.h"

#include <algorithm>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

void ClearBuffer(void* start, uint64_t wordCount) { FillBuffer(start, wordCount, 0); }

void FillBuffer(void* start, uint64_t wordCount, uint32_t value) {
  constexpr uint64_t kPieceWords = 65536;
  auto* words = static_cast<uint32_t*>(start);
  while (wordCount > 0 && CheckHostCallback()) {
    const uint64_t piece = std::min(wordCount, kPieceWords);
    words = std::fill_n(words, piece, value);
    wordCount -= piece;
  }
}

uint8_t** AllocBlockArray(uint32_t blockCount, uint64_t blockSize) {
  auto** blocks = static_cast<uint8_t**>(EngineAlloc(std::max(blockCount, 1u) * sizeof(uint8_t*)));
  if (!blocks) return nullptr;
  for (uint32_t i = 0; i < blockCount; ++i) {
    blocks[i] = static_cast<uint8_t*>(EngineAlloc(blockSize));
    if (!blocks[i]) {
      FreeBlockArray(blocks, i);
      return nullptr;
    }
  }
  return blocks;
}

void FreeBlockArray(uint8_t** blocks, uint32_t blockCount) {
  if (!blocks) return;
  std::for_each_n(blocks, blockCount, EngineFree);
  EngineFree(blocks);
}

void ClearBlockArray(uint8_t** blocks, uint32_t blockCount, uint64_t blockSize) {
  for (uint32_t i = 0; i < blockCount && !errors.AbortFlag; ++i) ClearBuffer(blocks[i], blockSize / 4);
}

}  // namespace engine
