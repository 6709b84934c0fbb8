#pragma once

#include <cstdint>

#include "engine/runtime/file_spec.h"
#include "engine/runtime/math_types.h"

// Images that the engine samples live in pages of 16 KB, backed by a file that outlives the run. As many
// pages as the memory budget allows are held in frames; the one not used for longest makes room.
namespace engine {

struct CachedMapRec;
struct PageFrame;
struct ShadowBufferRec;

inline constexpr uint32_t kPageSize = 16384;

// One page of an image, which keeps an array of them, tile by tile from the top left.
struct PageDesc {
  static constexpr uint64_t kDirty = 1;         // in the low bits of the offset: newer than the file,
  static constexpr uint64_t kNeverWritten = 2;  // and all zeros, whatever the file holds there

  PageFrame* frame = nullptr;  // while the page is in memory
  uint64_t offset = 0;         // in the file
  uint64_t stamp = 0;          // the use counter at which the page is due to be touched again

  uint64_t FileOffset() const { return offset & ~(kDirty | kNeverWritten); }
};

struct PageFrame {
  PageFrame *previous = nullptr, *next = nullptr;
  PageDesc* owner = nullptr;  // unless the frame is free
  alignas(16) uint8_t data[kPageSize];
};

// Consecutive pages of the file, all of one image, or free for the next image of exactly that many pages.
struct PageRun {
  PageRun *previous = nullptr, *next = nullptr;
  uint32_t pageCount = 0;
  bool isEmptied = false;  // free, and takes no room on the disk
  uint64_t offset = 0;
};

template <class Record>
struct RecordList {
  Record* head = nullptr;
  Record* tail = nullptr;
  uint32_t count = 0;

  void AddFirst(Record* record) { Insert(record, nullptr, head); }
  void AddLast(Record* record) { Insert(record, tail, nullptr); }
  void Insert(Record* record, Record* previous, Record* next) {
    record->previous = previous;
    record->next = next;
    (previous ? previous->next : head) = record;
    (next ? next->previous : tail) = record;
    ++count;
  }
  void Remove(Record* record) {
    (record->previous ? record->previous->next : head) = record->next;
    (record->next ? record->next->previous : tail) = record->previous;
    --count;
  }
};

// What the file tells about its pages.
struct PageDirectory {
  uint32_t runClock = 0;     // differs from run to run and is never 0: stamps the entries that a run uses
  uint64_t end = kPageSize;  // of the pages, and the place of the next run of them
  RecordList<PageRun> freeRuns{};
  RecordList<CachedMapRec> maps{};
  RecordList<ShadowBufferRec> shadowBuffers{};
};
inline PageDirectory pageDirectory;

// When an image was asked for last.
struct LastUse {
  uint32_t runClock = 0;  // 0: in an earlier run
  uint32_t frame = 0;

  void Renew();
  bool IsInRun() const { return runClock == pageDirectory.runClock; }
  bool IsInFrame() const;
};

inline uint64_t pageUseCounter = 0;  // grows with every page that takes a frame

// ---- The life of the cache ----

void CacbInit();            // once per call of the engine
void CacbLoadPageFile();    // a run begins: takes over what an earlier run with the same key has left
void CacbSetFrameBudget();  // a frame begins, and sets memory aside for its maps
void CacbFitFrameBudget();  // they are loaded: leaves to others what none of them fills
void CacbFlushAll();        // a run ends: no page may be used any more
void CacbSavePageFile();

void CacbSetPurgeLock(bool locked);  // while set, the cache gives no memory to others
bool CacbGiveMemory();               // as much as one frame takes; false when it keeps what it has

// ---- Pages ----

PageRun* CacbAllocRun(uint32_t pageCount);  // null and reported when there is no memory
void CacbFreeRun(PageRun* pageRun);
void CacbInitPageRun(PageDesc* pages, uint64_t offset, uint32_t count);

// Bytes of a page are good until the next page is asked for or memory is allocated: both may take its frame.
void CacbMapFrame(PageDesc& page);  // attaches a frame, whatever it holds
void CacbLoadPage(PageDesc& page);
uint8_t* CacbPageForWrite(PageDesc& page);
void CacbTouchPage(PageDesc& page);
void CacbDropFrame(PageFrame* pageFrame);  // forgets what it holds

// For readers: the page's bytes, loaded when they are not there.
inline const uint8_t* CacbPageBytes(PageDesc& page) {
  if (!page.frame) [[unlikely]] {
    CacbLoadPage(page);
  } else if (page.stamp <= pageUseCounter) {
    CacbTouchPage(page);
  }
  return page.frame->data;
}

// Whole pages past the frames; false once the run stops.
bool CacbReadPages(uint64_t offset, void* bytes, uint32_t count);
bool CacbWritePages(uint64_t offset, const void* bytes, uint32_t count);

// Copies rows of an image, from the first row of a tile on, into its pages.
void CacbStoreRows(PageDesc* pages, uint32_t tilesAcross, const uint8_t* rows, uint64_t rowBytes,
                   uint32_t rowCount, uint32_t depthCode);
// Of pixels of four bytes only the first, the alpha.
void CacbStoreChannelRows(PageDesc* pages, uint32_t tilesAcross, const uint8_t* rows, uint64_t rowBytes,
                          uint32_t rowCount);

}  // namespace engine
