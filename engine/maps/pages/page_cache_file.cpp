#include <utility>

#include "common/four_char_code.h"
#include "engine/maps/images/map_cache.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/maps/pages/page_directory.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/run_state.h"
#include "platform/system.h"

// The cache page file stays open, and locked, from the begin of a run to its end. A renderer that finds it in
// the hands of another one works with a file of its own that nobody inherits.
namespace engine {
namespace {

struct PageFile {
  bool nameless = false;
  bool valid = false;  // the file is as an earlier run has left it, for the next one to take over
};
PageFile pageFile;

// Before anything else changes in the file, so that no later run trusts what a killed one leaves. The disk
// may reorder what it is not told to keep in order.
void InvalidateHeader(FileSpec* file) {
  if (!std::exchange(pageFile.valid, false)) return;
  constexpr uint32_t kNoMagic = 0;
  AnioWriteAt(file, &kNoMagic, sizeof kNoMagic, 0);
  AnioFlush(file);
}

}  // namespace

// ---- A full disk ----

// What the frame doesn't use is read from its source again when a later one asks for it.
static bool GiveDiskRoom() {
  const Kept wasQuiet(errors.QuietFlag), wasStopped(errors.AbortFlag);
  errors.QuietFlag = true;
  TrtnDropPastMaps();
  ShdoDropPastBuffers();
  FileSpec* const file = run.settings.cachePageFile;
  InvalidateHeader(file);
  bool hasGiven = false;
  for (PageRun* free = pageDirectory.freeRuns.head; free && !errors.AbortFlag; free = free->next) {
    if (free->isEmptied) continue;
    free->isEmptied = AnioEmptyPart(file, int64_t(free->offset), uint64_t{free->pageCount} * kPageSize);
    hasGiven |= free->isEmptied;
  }
  return hasGiven;
}

// Shadow buffers of earlier runs may lie nowhere else by now. So they stay until the job would fail without
// their room.
static bool GiveLastDiskRoom() {
  if (GiveDiskRoom()) return true;
  ShdoDropInheritedBuffers();
  return GiveDiskRoom();
}

// ---- Pages ----

bool CacbReadPages(uint64_t offset, void* bytes, uint32_t count) {
  AnioReadAt(run.settings.cachePageFile, bytes, uint64_t{count} * kPageSize, int64_t(offset));
  return !errors.AbortFlag;
}

bool CacbWritePages(uint64_t offset, const void* bytes, uint32_t count) {
  if (errors.AbortFlag) return false;
  InvalidateHeader(run.settings.cachePageFile);
  AnioWriteAt(run.settings.cachePageFile, bytes, uint64_t{count} * kPageSize, int64_t(offset));
  return !errors.AbortFlag;
}

static PageRun* TakeFreeRun(uint32_t pageCount) {
  PageRun* free = pageDirectory.freeRuns.head;
  while (free && free->pageCount != pageCount) free = free->next;
  if (!free) return nullptr;
  pageDirectory.freeRuns.Remove(free);
  free->isEmptied = false;
  return free;
}

// The file may take as much of the disk as it leaves to others.
static bool IsDiskScarce() {
  return pageDirectory.end > uint64_t(AnioFreeDiskSpace(run.settings.cachePageFile));
}

PageRun* CacbAllocRun(uint32_t pageCount) {
  PageRun* free = TakeFreeRun(pageCount);
  if (!free && IsDiskScarce() && GiveDiskRoom()) free = TakeFreeRun(pageCount);
  if (free) return free;
  auto* appended = CacheNew<PageRun>();
  if (!appended) {
    ReportOutOfMemory(FourCC("CACB"), 1, sizeof(PageRun));
    return nullptr;
  }
  appended->pageCount = pageCount;
  appended->offset = pageDirectory.end;
  pageDirectory.end += uint64_t{pageCount} * kPageSize;
  return appended;
}

void CacbFreeRun(PageRun* pageRun) { pageDirectory.freeRuns.AddFirst(pageRun); }

void CacbInitPageRun(PageDesc* pages, uint64_t offset, uint32_t count) {
  for (uint32_t i = 0; i < count; ++i, offset += kPageSize) {
    pages[i] = {.offset = offset | PageDesc::kNeverWritten};
  }
}

// ---- From run to run ----

static uint32_t NextRunClock() {
  auto clock = uint32_t(int64_t(platform::SteadySeconds() * 1000));
  while (clock == 0 || clock == pageDirectory.runClock) ++clock;
  return clock;
}

static bool TakeOver(FileSpec* file) {
  if (run.cacheStamp < 0 || !AnioOutputExists(file) || !AnioOpenReadWrite(file)) return false;
  if (ReadPageDirectory(file)) return true;
  CacbFreeDirectory();
  AnioClose(file);
  return false;
}

void CacbLoadPageFile() {
  pageDirectory = {.runClock = NextRunClock()};
  pageFile = {};
  if (errors.AbortFlag) return;

  FileSpec* file = run.settings.cachePageFile;
  const bool wasQuiet = std::exchange(errors.QuietFlag, true);
  pageFile.valid = TakeOver(file);
  errors.AbortFlag = false;
  pageFile.nameless = !pageFile.valid && !AnioCreateReadWrite(file);
  errors.AbortFlag = false;
  errors.QuietFlag = wasQuiet;
  if (pageFile.nameless) AnioOpenNameless(file);
  AnioSetDiskRoomCallback(GiveLastDiskRoom);
}

// With more free runs than used ones, or none at all, the file is not worth its place on the disk.
static void LeaveToNextRun(FileSpec* file) {
  const PageDirectory& directory = pageDirectory;
  const uint32_t usedRuns = directory.maps.count + directory.shadowBuffers.count;
  const bool worthwhile = usedRuns > 0 && directory.freeRuns.count <= usedRuns;
  if (worthwhile && !pageFile.valid) WritePageDirectory(file);
  AnioClose(file);
  if (!worthwhile || (!pageFile.valid && errors.AbortFlag)) AnioDelete(file);
}

void CacbSavePageFile() {
  FileSpec* file = run.settings.cachePageFile;
  if (pageFile.nameless) AnioClose(file);
  if (file && file->open) LeaveToNextRun(file);
  CacbFreeDirectory();
}

}  // namespace engine
