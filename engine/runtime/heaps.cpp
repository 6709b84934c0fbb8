#include "engine/runtime/heaps.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <numeric>
#include <utility>

#include "platform/system.h"

namespace engine {
namespace {

constexpr uint64_t kLargestBlock = uint64_t{1} << 62;  // leaves room to add sizes without wrapping

constexpr uint64_t kLargePages = 4 << 20;

// Stands in front of the caller's bytes and keeps them aligned for any data.
struct alignas(16) Block {
  Block* newer;
  Block* older;
  uint64_t size;
};
static_assert(sizeof(Block) == 32);

struct Heap {
  Block* newest = nullptr;
};

struct HeapState {
  Heap general, plugins, cache;
  HeapStats stats;
  uint64_t reservedBytes = 0;
  uint64_t lastRefused = 0;
  PurgeCallback purge = nullptr;
};
HeapState heaps;

Block* BlockOf(void* bytes) { return static_cast<Block*>(bytes) - 1; }

// Makes the neighbours of a block see another one in its place.
void Relink(Heap& heap, const Block& block, Block* seenByNewer, Block* seenByOlder) {
  (block.newer ? block.newer->older : heap.newest) = seenByNewer;
  if (block.older) block.older->newer = seenByOlder;
}

// Whether the budget has room for that much, a request of a size.
bool MakeRoom(uint64_t footprint, uint64_t size) {
  const HeapStats& stats = heaps.stats;
  if (footprint > stats.budget) return false;
  while (stats.usedBytes + footprint > stats.budget) {
    if (!heaps.purge || !heaps.purge(size)) return false;
  }
  return true;
}

// Behind another block, or as the newest.
void* HeapAlloc16(Heap& heap, uint64_t size, Block* newer = nullptr) {
  HeapStats& stats = heaps.stats;
  const uint64_t footprint = HeapFootprint(size);
  if (size == 0) return nullptr;
  auto* block = MakeRoom(footprint, size) ? static_cast<Block*>(std::malloc(sizeof(Block) + size)) : nullptr;
  if (!block) {
    heaps.lastRefused = size;
    return nullptr;
  }
  if (size >= kLargePages) platform::PreferLargePages(block, size);
  *block = {newer, newer ? newer->older : heap.newest, size};
  Relink(heap, *block, block, block);
  stats.usedBytes += footprint;
  stats.requestedBytes += size;
  ++stats.blockCount;
  return block + 1;
}

void HeapFree16(Heap& heap, void* bytes) {
  if (!bytes) return;
  Block* block = BlockOf(bytes);
  Relink(heap, *block, block->older, block->newer);
  heaps.stats.usedBytes -= HeapFootprint(block->size);
  heaps.stats.requestedBytes -= block->size;
  --heaps.stats.blockCount;
  std::free(block);
}

void* HeapRealloc16(Heap& heap, void* bytes, uint64_t size) {
  if (!bytes) return HeapAlloc16(heap, size);
  if (size == 0) HeapFree16(heap, bytes);
  if (size == 0 || size > kLargestBlock) return nullptr;
  void* moved;
  while (!(moved = std::realloc(BlockOf(bytes), sizeof(Block) + size))) {
    if (!heaps.purge || !heaps.purge(size)) return nullptr;
  }
  auto* block = static_cast<Block*>(moved);
  Relink(heap, *block, block, block);
  heaps.stats.usedBytes += HeapFootprint(size) - HeapFootprint(block->size);
  heaps.stats.requestedBytes += size - block->size;
  block->size = size;
  return block + 1;
}

void HeapFreeAll(Heap& heap, void* mark) {
  for (bool done = false; heap.newest && !done;) {
    void* newest = heap.newest + 1;
    done = newest == mark;
    HeapFree16(heap, newest);
  }
}

}  // namespace

void* EngineAlloc(uint64_t size) { return HeapAlloc16(heaps.general, size); }
void* EngineAllocPart(void* whole, uint64_t size) { return HeapAlloc16(heaps.general, size, BlockOf(whole)); }
void* PluginAlloc(uint64_t size) { return HeapAlloc16(heaps.plugins, size); }
void* CacheAlloc(uint64_t size) { return HeapAlloc16(heaps.cache, size); }
void* EngineCopy(const void* block) {
  const uint64_t size = HeapBlockSize(block);
  void* copy = block ? EngineAlloc(size) : nullptr;
  return copy ? std::memcpy(copy, block, size) : nullptr;
}

void EngineFree(void* block) { HeapFree16(heaps.general, block); }
void PluginFree(void* block) { HeapFree16(heaps.plugins, block); }
void CacheFree(void* block) { HeapFree16(heaps.cache, block); }
void* EngineResize(void* block, uint64_t size) {
  if (!block) return EngineAlloc(size);
  const uint64_t before = HeapFootprint(HeapBlockSize(block)), after = HeapFootprint(size);
  const bool hasRoom = after <= before || MakeRoom(after - before, size);
  void* const resized = hasRoom ? EngineRealloc(block, size) : nullptr;
  if (!resized) heaps.lastRefused = size;
  return resized;
}
void* EngineRealloc(void* block, uint64_t size) { return HeapRealloc16(heaps.general, block, size); }
void* PluginRealloc(void* block, uint64_t size) { return HeapRealloc16(heaps.plugins, block, size); }
void EngineFreeAll(void* mark) { HeapFreeAll(heaps.general, mark); }
void PluginFreeAll(void* mark) { HeapFreeAll(heaps.plugins, mark); }

// ---- Accounts ----

uint64_t HeapBlockSize(const void* block) { return block ? static_cast<const Block*>(block)[-1].size : 0; }

uint64_t HeapFootprint(uint64_t size) {
  constexpr uint64_t kCountedHeader = 16;
  return size > kLargestBlock ? UINT64_MAX : ((size + 15) & ~uint64_t{15}) + kCountedHeader;
}

HeapStats HeapGetStats() { return heaps.stats; }

// Blocks that grew may have passed the budget.
static uint64_t BudgetLeft() {
  const HeapStats& stats = heaps.stats;
  return stats.budget - std::min(stats.usedBytes, stats.budget);
}

bool HeapReserve(int64_t size) {
  const bool give = size < 0;
  const uint64_t wanted = give ? 0 - uint64_t(size) : uint64_t(size);
  const uint64_t amount = std::min(wanted, give ? heaps.reservedBytes : BudgetLeft());
  const uint64_t change = give ? 0 - amount : amount;
  heaps.reservedBytes += change;
  heaps.stats.usedBytes += change;
  return amount == wanted;
}

uint64_t HeapReserved() { return heaps.reservedBytes; }
uint64_t HeapLastRefused() { return heaps.lastRefused; }

uint64_t HeapFreeBudget() {
  const uint64_t left = BudgetLeft() & ~uint64_t{15};
  return left - std::min(left, HeapFootprint(0));
}

bool MemoryShare::Take(uint64_t size) {
  if (!MakeRoom(size, size)) return false;
  heaps.stats.usedBytes += size;
  taken += size;
  return true;
}

MemoryShare::~MemoryShare() { heaps.stats.usedBytes -= std::min(taken, heaps.stats.usedBytes); }

// ---- The largest block ----

void* AllocLargestBlock(uint64_t minimum, uint64_t* size) {
  if (void* whole = EngineAlloc(*size)) return whole;
  void* block = EngineAlloc(minimum);
  if (!block) return nullptr;
  uint64_t low = minimum, high = *size;
  for (int i = 0; i < 10; ++i) {
    EngineFree(block);
    const uint64_t middle = std::midpoint(low, high);
    block = EngineAlloc(middle);
    (block ? low : high) = middle;
  }
  *size = low;
  return block ? block : EngineAlloc(low);
}

void* AllocLargestNoPurge(uint64_t minimum, uint64_t* size) {
  const PurgeCallback purge = std::exchange(heaps.purge, nullptr);
  void* block = AllocLargestBlock(minimum, size);
  heaps.purge = purge;
  return block;
}

// ---- Life of the heaps ----

void SetPurgeCallback(PurgeCallback callback) { heaps.purge = callback; }

void InitHeaps(uint64_t budget) {
  heaps = HeapState();
  heaps.stats.budget = std::min(budget ? budget : MemoryBudget(0), kLargestBlock);
}

void FreeAllHeaps() {
  for (Heap* heap : {&heaps.general, &heaps.plugins, &heaps.cache}) HeapFreeAll(*heap, nullptr);
  heaps.stats.usedBytes = heaps.reservedBytes = 0;
}

static uint64_t ComputeBudget(uint64_t reserve) {
  constexpr uint64_t kDefaultReserve = 131072;
  if (reserve == 0) reserve = kDefaultReserve;
  const auto share = uint64_t(double(platform::PhysicalMemory()) * 0.8);
  return share < reserve ? 1 : share - reserve;
}

uint64_t MemoryBudget(uint64_t reserve) {
  static const uint64_t budget = ComputeBudget(reserve);
  return budget;
}

uint64_t AvailableVirtualMemory() { return platform::AvailableMemory(); }

}  // namespace engine
