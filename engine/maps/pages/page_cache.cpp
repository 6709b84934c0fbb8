#include "engine/maps/pages/page_cache.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

#include "common/four_char_code.h"
#include "engine/maps/frame_memory.h"
#include "engine/maps/images/map_cache.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/run_state.h"

namespace engine {
namespace {

// There is always at least one frame.
struct FrameCache {
  RecordList<PageFrame> used;  // the latest used first
  RecordList<PageFrame> free;
  uint64_t wantedCount = 0;  // 0 until a frame of the animation begins
  bool purgeLocked = false;

  uint64_t Count() const { return uint64_t{used.count} + free.count; }
};
FrameCache cache;

int64_t FrameFootprint() { return int64_t(HeapFootprint(sizeof(PageFrame))); }

// ---- Frames ----

bool AddFrame() {
  const Kept wasLocked(cache.purgeLocked);
  cache.purgeLocked = true;
  void* block = CacheAlloc(sizeof(PageFrame));
  if (block) cache.free.AddFirst(new (block) PageFrame);
  return block;
}

void WriteBack(PageFrame& pageFrame) {
  PageDesc& page = *pageFrame.owner;
  if (!(page.offset & PageDesc::kDirty)) return;
  page.offset = page.FileOffset();
  CacbWritePages(page.offset, pageFrame.data, 1);
}

void FreeOldestFrame() {
  PageFrame* const oldest = cache.used.tail;
  WriteBack(*oldest);
  const bool isUsed = oldest->owner;  // a full disk may have cost its image
  if (isUsed) CacbDropFrame(oldest);
}

PageFrame* TakeFrame() {
  if (!cache.free.head && (HeapReserve(-FrameFootprint()) || cache.Count() < cache.wantedCount)) AddFrame();
  if (!cache.free.head) FreeOldestFrame();
  PageFrame* pageFrame = cache.free.head;
  cache.free.Remove(pageFrame);
  return pageFrame;
}

void ReleaseFrame() {
  if (!cache.free.head) FreeOldestFrame();
  PageFrame* pageFrame = cache.free.head;
  cache.free.Remove(pageFrame);
  CacheFree(pageFrame);
}

// While nothing is loaded no page falls due, and otherwise one does only after a good part of the frames has
// changed hands: the order stays right enough, and pages in steady use cost nothing.
void SetDueTime(PageDesc& page) { page.stamp = pageUseCounter + 1 + cache.Count() / 8; }

}  // namespace

void LastUse::Renew() { *this = {pageDirectory.runClock, run.animation.frameCounter}; }
bool LastUse::IsInFrame() const { return IsInRun() && frame == run.animation.frameCounter; }

void CacbMapFrame(PageDesc& page) {
  PageFrame* pageFrame = TakeFrame();
  cache.used.AddFirst(pageFrame);
  pageFrame->owner = &page;
  page.frame = pageFrame;
  ++pageUseCounter;
  SetDueTime(page);
}

void CacbTouchPage(PageDesc& page) {
  cache.used.Remove(page.frame);
  cache.used.AddFirst(page.frame);
  SetDueTime(page);
}

void CacbDropFrame(PageFrame* pageFrame) {
  PageDesc& page = *pageFrame->owner;
  page.frame = nullptr;
  page.offset &= ~PageDesc::kDirty;
  pageFrame->owner = nullptr;
  cache.used.Remove(pageFrame);
  cache.free.AddFirst(pageFrame);
}

void CacbLoadPage(PageDesc& page) {
  CacbMapFrame(page);
  if (page.offset & PageDesc::kNeverWritten) {
    std::memset(page.frame->data, 0, kPageSize);
  } else {
    CacbReadPages(page.FileOffset(), page.frame->data, 1);
  }
}

uint8_t* CacbPageForWrite(PageDesc& page) {
  CacbPageBytes(page);
  page.offset = page.FileOffset() | PageDesc::kDirty;
  return page.frame->data;
}

// ---- Memory ----

void CacbInit() {
  cache = FrameCache();
  pageUseCounter = 0;
  if (!AddFrame()) ReportOutOfMemory(FourCC("CACB"), 2, sizeof(PageFrame));
}

// Sets the budget of so many frames aside, those that there are counted. They are made out of it as pages
// need them.
static void ReserveFrames(uint64_t count) {
  const uint64_t missing = count - std::min(count, cache.Count());
  HeapReserve(int64_t(missing) * FrameFootprint() - int64_t(HeapReserved()));
}

void CacbSetFrameBudget() {
  if (cache.wantedCount == 0) {
    cache.wantedCount = std::max<uint64_t>(MostMemoryOfPages() / uint64_t(FrameFootprint()), 1);
  }
  while (cache.Count() > cache.wantedCount && CheckHostCallback()) ReleaseFrame();
  ReserveFrames(cache.wantedCount);
}

template <class Record>
static uint64_t PagesInUse(const RecordList<Record>& images) {
  uint64_t count = 0;
  for (const Record* image = images.head; image; image = image->next) {
    if (image->pageRun && image->lastUse.IsInFrame()) count += image->pageRun->pageCount;
  }
  return count;
}

void CacbFitFrameBudget() {
  // The frame's own depths may go there too, row by row.
  const uint64_t acrossPicture =
      uint64_t(frame.settings.raster.sampleRect.width) / TexelFormatOf(32).tileWidth + 1;
  const uint64_t filled = PagesInUse(pageDirectory.maps) + PagesInUse(pageDirectory.shadowBuffers);
  ReserveFrames(std::min(filled + acrossPicture, cache.wantedCount));
}

void CacbSetPurgeLock(bool locked) { cache.purgeLocked = locked; }

bool CacbGiveMemory() {
  if (cache.purgeLocked) return false;
  if (HeapReserve(-FrameFootprint())) return true;
  if (cache.Count() <= 1) return false;
  ReleaseFrame();
  return true;
}

// In the order of the file where there is memory to sort them, and until the host has enough of it.
static void WriteAllBack() {
  const auto writeInTurn = [](PageFrame* pageFrame) {
    if (CheckHostCallback()) WriteBack(*pageFrame);
  };
  using Frames = std::unique_ptr<PageFrame*[], decltype(&EngineFree)>;
  const Frames frames(static_cast<PageFrame**>(EngineAlloc(cache.used.count * sizeof(PageFrame*))),
                      EngineFree);
  if (frames) {
    PageFrame** end = frames.get();
    for (PageFrame* pageFrame = cache.used.head; pageFrame; pageFrame = pageFrame->next) *end++ = pageFrame;
    std::sort(frames.get(), end,
              [](auto* a, auto* b) { return a->owner->FileOffset() < b->owner->FileOffset(); });
    std::for_each(frames.get(), end, writeInTurn);
  }
  for (PageFrame* pageFrame = cache.used.head; pageFrame; pageFrame = pageFrame->next) writeInTurn(pageFrame);
}

void CacbFlushAll() {
  AnioSetDiskRoomCallback(nullptr);  // or images might go while their pages are written
  if (!errors.AbortFlag) WriteAllBack();
  while (PageFrame* pageFrame = cache.used.head) {  // the pages themselves may be gone when the run stopped
    cache.used.Remove(pageFrame);
    cache.free.AddFirst(pageFrame);
  }
  while (cache.free.count > 1) ReleaseFrame();
  cache.purgeLocked = false;
}

// ---- Rows of images ----

// The bytes of a row are spread over the tiles that lie side by side.
template <class CopyPiece>
static void StoreTiles(PageDesc* pages, uint32_t tilesAcross, const uint8_t* rows, uint64_t rowBytes,
                       uint64_t rowCount, uint32_t depthCode, CopyPiece copyPiece) {
  const TexelFormat format = TexelFormatOf(depthCode);
  for (; rowCount > 0; pages += tilesAcross) {
    const uint64_t tileRows = std::min<uint64_t>(rowCount, format.tileRows);
    uint64_t left = 0;
    for (uint32_t tile = 0; tile < tilesAcross && left < rowBytes; ++tile, left += format.tileRowBytes) {
      const uint64_t pieceBytes = std::min<uint64_t>(rowBytes - left, format.tileRowBytes);
      uint8_t* page = CacbPageForWrite(pages[tile]);
      for (uint64_t row = 0; row < tileRows; ++row) {
        copyPiece(page + row * format.tileRowBytes, rows + row * rowBytes + left, pieceBytes);
      }
      if (!CheckHostCallback()) return;
    }
    rows += tileRows * rowBytes;
    rowCount -= tileRows;
  }
}

void CacbStoreRows(PageDesc* pages, uint32_t tilesAcross, const uint8_t* rows, uint64_t rowBytes,
                   uint32_t rowCount, uint32_t depthCode) {
  StoreTiles(pages, tilesAcross, rows, rowBytes, rowCount, depthCode, std::memcpy);
}

void CacbStoreChannelRows(PageDesc* pages, uint32_t tilesAcross, const uint8_t* rows, uint64_t rowBytes,
                          uint32_t rowCount) {
  const auto copyFirstBytes = [](uint8_t* to, const uint8_t* from, uint64_t count) {
    for (uint64_t i = 0; i < count; i += 4) to[i] = from[i];
  };
  StoreTiles(pages, tilesAcross, rows, rowBytes, rowCount, 32, copyFirstBytes);
}

}  // namespace engine
