#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>

// All memory of a run comes from three heaps under one budget: the general heap, the pool of the plug-ins and
// the cache heap. A heap frees all its blocks in one sweep, or those made since a mark. Heaps report nothing:
// a failed allocation gives null, and its caller reports it.
namespace engine {

void* EngineAlloc(uint64_t size);
void* PluginAlloc(uint64_t size);
void* CacheAlloc(uint64_t size);
void EngineFree(void* block);
void PluginFree(void* block);
void CacheFree(void* block);

// The block with another size, which moves only where it has to. Null, and nothing changed, without memory.
void* EngineResize(void* block, uint64_t size);

// A null block allocates, size 0 frees. The budget is not tested when a block grows.
void* EngineRealloc(void* block, uint64_t size);
void* PluginRealloc(void* block, uint64_t size);

// Frees the mark and every newer block of the heap; a null mark frees them all.
void EngineFreeAll(void* mark);
void PluginFreeAll(void* mark);

// A part of an older block of the general heap, whenever it is made: each sweep frees both or neither. What
// lives for the whole run gets its parts here, since a frame may ask for them and then sweep its own memory.
void* EngineAllocPart(void* whole, uint64_t size);

void* EngineCopy(const void* block);  // a new block with the same bytes; null for null, or without memory

uint64_t HeapBlockSize(const void* block);  // the size asked for, 0 for null
uint64_t HeapFootprint(uint64_t size);      // what a block of that size takes of the budget

struct HeapStats {
  uint64_t budget = 0;
  uint64_t usedBytes = 0;       // footprints and reserved bytes
  uint64_t requestedBytes = 0;  // sizes that callers asked for
  uint64_t blockCount = 0;
};
HeapStats HeapGetStats();

// Takes budget without a block, or gives it back; false when only a part could be taken or given.
bool HeapReserve(int64_t size);
uint64_t HeapReserved();
uint64_t HeapFreeBudget();   // the largest request that one more block can satisfy
uint64_t HeapLastRefused();  // the size of the last request that failed, for who has not made it himself

// Budget for memory that does not come from the heaps, taken as long as this lives.
class MemoryShare {
 public:
  MemoryShare() = default;
  ~MemoryShare();
  MemoryShare(const MemoryShare&) = delete;
  MemoryShare& operator=(const MemoryShare&) = delete;

  bool Take(uint64_t size);  // more of it; false when there is not that much

 private:
  uint64_t taken = 0;
};

// The largest block between a minimum and the size wanted, found in ten halvings; the size is written back.
void* AllocLargestBlock(uint64_t minimum, uint64_t* size);
void* AllocLargestNoPurge(uint64_t minimum, uint64_t* size);

// Called when an allocation would pass the budget, with the size asked for. It may free cache blocks, must
// not allocate, and answers whether it freed something.
using PurgeCallback = bool (*)(uint64_t size);
void SetPurgeCallback(PurgeCallback callback);

void InitHeaps(uint64_t budget);  // 0: MemoryBudget(0)
void FreeAllHeaps();

uint64_t MemoryBudget(uint64_t reserve);  // computed once per process
uint64_t AvailableVirtualMemory();

// A record of the general heap with its fields at their initial values.
template <class Record>
Record* EngineNew() {
  static_assert(std::is_trivially_destructible_v<Record>, "heaps free records without destroying them");
  void* block = EngineAlloc(sizeof(Record));
  return block ? new (block) Record() : nullptr;
}

// The same as a part of another block.
template <class Record>
Record* EngineNewPart(void* whole) {
  static_assert(std::is_trivially_destructible_v<Record>, "heaps free records without destroying them");
  void* block = EngineAllocPart(whole, sizeof(Record));
  return block ? new (block) Record() : nullptr;
}

// The same in the cache heap.
template <class Record>
Record* CacheNew() {
  static_assert(std::is_trivially_destructible_v<Record>, "heaps free records without destroying them");
  void* block = CacheAlloc(sizeof(Record));
  return block ? new (block) Record() : nullptr;
}

}  // namespace engine
