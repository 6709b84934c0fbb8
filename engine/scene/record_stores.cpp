#include "engine/scene/record_stores.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("CLCS");
constexpr uint32_t kFacetTag = FourCC("FACT"), kVertexTag = FourCC("CORD");

uint32_t BlocksInUse(const RecordStore& store) {
  return uint32_t((uint64_t(store.count) + RecordBlock::kRecords - 1) / RecordBlock::kRecords);
}

// ---- Appending ----

// The index grows with the blocks, so that to look up a record never takes memory.
bool MakeRoomInIndex(RecordStore& store) {
  const uint64_t heldSize = HeapBlockSize(store.index);
  if ((store.indexLength + 1) * sizeof(RecordBlock*) <= heldSize) return true;
  void* grown = EngineRealloc(store.index, std::max(2 * heldSize, 2 * sizeof(RecordBlock*)));
  if (grown) store.index = static_cast<RecordBlock**>(grown);
  return grown;
}

bool AddBlock(RecordStore& store, uint32_t tag, int32_t errorNumber) {
  const uint64_t size = sizeof(RecordBlock) + uint64_t(RecordBlock::kRecords) * store.stride;
  auto* block = MakeRoomInIndex(store) ? static_cast<RecordBlock*>(EngineAlloc(size)) : nullptr;
  const uint32_t number = block && tag == kFacetTag ? AddFacetBlock(block->Record(0, 0), store.stride) : 0;
  if (!block || (tag == kFacetTag && number == 0)) {
    EngineFree(block);
    ReportOutOfMemory(kModule, errorNumber, size);
    return false;
  }
  *block = {tag, number, nullptr};
  (store.tail ? store.tail->next : store.head) = block;
  store.tail = store.index[store.indexLength++] = block;
  return true;
}

// The new record, all zeros; null when there is no room.
void* AppendRecord(RecordStore& store, uint32_t tag, int32_t errorNumber) {
  const uint32_t place = store.count % RecordBlock::kRecords;
  if (place == 0 && !AddBlock(store, tag, errorNumber)) return nullptr;
  ++store.count;
  return std::memset(store.tail->Record(place, store.stride), 0, store.stride);
}

}  // namespace

uint32_t FacetRecordSize() { return frame.settings.rayTracing ? sizeof(FacetRec) : kPlainFacetSize; }

FacetRec* ClcsAppendFacet(const FacetRec& facet) {
  if (errors.AbortFlag) return nullptr;
  RecordStore& store = facet.group->facets;
  const uint32_t place = store.count % RecordBlock::kRecords;
  auto* stored = static_cast<FacetRec*>(AppendRecord(store, kFacetTag, 5));
  if (!stored) return nullptr;
  std::memcpy(static_cast<void*>(stored), &facet, FacetRecordSize());
  stored->self = MakeFacetRef(store.tail->number, place);
  return stored;
}

VertexRec* ClcsAppendVertex(GroupRec* group) {
  return static_cast<VertexRec*>(AppendRecord(group->vertices, kVertexTag, 6));
}

FacetRec CopyOfFacet(const FacetRec& stored) {
  FacetRec facet;
  std::memcpy(static_cast<void*>(&facet), &stored, FacetRecordSize());
  return facet;
}

// ---- Finding ----

static void* RecordAt(RecordStore& store, uint32_t number) {
  if (number >= store.count) return nullptr;
  return store.index[number / RecordBlock::kRecords]->Record(number % RecordBlock::kRecords, store.stride);
}

FacetRec* ClcsFacetAt(GroupRec* group, uint32_t number) {
  return static_cast<FacetRec*>(RecordAt(group->facets, number));
}

VertexRec* ClcsVertexAt(GroupRec* group, uint32_t number) {
  return static_cast<VertexRec*>(RecordAt(group->vertices, number));
}

static bool ClcsBuildVertexLookup(RecordStore& store) {
  EngineFree(store.places);
  store.placeCount = BlocksInUse(store);
  const uint64_t size = store.placeCount * sizeof(BlockPlace);
  store.places = static_cast<BlockPlace*>(EngineAlloc(size));
  if (!store.places) {
    if (store.placeCount > 0) ReportOutOfMemory(kModule, 2, size);
    store.placeCount = 0;
    return false;
  }
  RecordBlock* block = store.head;
  for (uint32_t i = 0; i < store.placeCount; ++i, block = block->next) {
    store.places[i] = {block, i * RecordBlock::kRecords};
  }
  std::sort(store.places, store.places + store.placeCount,
            [](const BlockPlace& a, const BlockPlace& b) { return a.block < b.block; });
  return true;
}

uint32_t ClcsVertexIndex(GroupRec* group, const VertexRec* vertex) {
  RecordStore& store = group->vertices;
  if (store.placeCount != BlocksInUse(store) && !ClcsBuildVertexLookup(store)) return 0;

  const auto address = uintptr_t(vertex);
  BlockPlace* end = store.places + store.placeCount;
  BlockPlace* next = std::upper_bound(store.places, end, address, [](uintptr_t key, const BlockPlace& place) {
    return key < uintptr_t(place.block);
  });
  if (next == store.places) return 0;
  const BlockPlace& place = next[-1];
  const auto first = uintptr_t(place.block->Record(0, store.stride));
  if (address < first || address >= first + uint64_t(RecordBlock::kRecords) * store.stride) return 0;
  return place.firstRecord + uint32_t((address - first) / store.stride);
}

// ---- Giving back ----

static void FreeBlocks(RecordBlock* block) {
  while (block) {
    RecordBlock* next = block->next;
    EngineFree(block);
    block = next;
  }
}

static void DropPlaces(RecordStore& store) {
  EngineFree(store.places);
  store.places = nullptr;
  store.placeCount = 0;
}

void ClcsTrimFacetBlocks(GroupRec* group) {
  RecordStore& store = group->facets;
  store.indexLength = BlocksInUse(store);
  store.tail = store.indexLength > 0 ? store.index[store.indexLength - 1] : nullptr;
  FreeBlocks(std::exchange(store.tail ? store.tail->next : store.head, nullptr));
  DropPlaces(store);
}

void FreeRecordStore(RecordStore& store) {
  FreeBlocks(store.head);
  EngineFree(store.index);
  DropPlaces(store);
  store = {.stride = store.stride};
}

}  // namespace engine
