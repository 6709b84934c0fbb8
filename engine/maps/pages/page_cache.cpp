#include "engine/maps/pages/page_cache.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <utility>

#include "common/four_char_code.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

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
  const bool wasLocked = std::exchange(cache.purgeLocked, true);
  void* block = CacheAlloc(sizeof(PageFrame));
  cache.purgeLocked = wasLocked;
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
  WriteBack(*cache.used.tail);
  CacbDropFrame(cache.used.tail);
}

PageFrame* TakeFrame() {
  if (!cache.free.head && HeapReserve(-FrameFootprint())) AddFrame();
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

void CacbSetPurgeLock(bool locked) { cache.purgeLocked = locked; }

// Half of what is free, so that the frame itself has room, but never less than a tenth of all. The budget is
// set aside at once, and frames are made out of it as pages need them.
void CacbSetFrameBudget() {
  const int64_t footprint = FrameFootprint();
  if (cache.wantedCount == 0) {
    const uint64_t budget = std::max(HeapFreeBudget() / 2, HeapGetStats().budget / 10);
    cache.wantedCount = std::max<uint64_t>(budget / uint64_t(footprint), 1);
  }
  while (cache.Count() > cache.wantedCount && CheckHostCallback()) ReleaseFrame();
  if (cache.Count() < cache.wantedCount) {
    HeapReserve(int64_t(cache.wantedCount - cache.Count()) * footprint - int64_t(HeapReserved()));
  }
}

bool CacbPurgeHook(uint64_t) {
  if (control.pool) {
    CtrlReleaseDataPool();
    return true;
  }
  if (cache.purgeLocked) return false;
  if (HeapReserve(-FrameFootprint())) return true;
  if (cache.Count() <= 1) return false;
  ReleaseFrame();
  return true;
}

// In the order of the file where there is memory to sort them.
static void WriteAllBack() {
  using Frames = std::unique_ptr<PageFrame*[], decltype(&EngineFree)>;
  const Frames frames(static_cast<PageFrame**>(EngineAlloc(cache.used.count * sizeof(PageFrame*))),
                      EngineFree);
  if (frames) {
    PageFrame** end = frames.get();
    for (PageFrame* pageFrame = cache.used.head; pageFrame; pageFrame = pageFrame->next) *end++ = pageFrame;
    std::sort(frames.get(), end,
              [](auto* a, auto* b) { return a->owner->FileOffset() < b->owner->FileOffset(); });
    std::for_each(frames.get(), end, [](PageFrame* pageFrame) { WriteBack(*pageFrame); });
  }
  for (PageFrame* pageFrame = cache.used.head; pageFrame; pageFrame = pageFrame->next) WriteBack(*pageFrame);
}

void CacbFlushAll() {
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
