#include "engine/maps/pages/shadow_buffer_record.h"

#include "engine/maps/images/map_cache.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

ShadowBufferRec* NewShadowBuffer(const FileSpec* file, uint32_t moduleTag) {
  auto* buffer = CacheNew<ShadowBufferRec>();
  if (!buffer) {
    ReportOutOfMemory(moduleTag, 1, sizeof(ShadowBufferRec));
    return nullptr;
  }
  buffer->file = AnioPathHash(file);
  buffer->fileStamp = FileStamp(file);
  buffer->lastUse.Renew();
  pageDirectory.shadowBuffers.AddFirst(buffer);
  return buffer;
}

bool AllocateBufferPages(ShadowBufferRec& buffer, uint32_t moduleTag, int32_t errorNumber) {
  constexpr TexelFormat kFormat = TexelFormatOf(32);
  const auto tiles = [](int32_t side, uint32_t tileSide) {
    return (uint32_t(side) + tileSide - 1) / tileSide;
  };
  buffer.tilesAcross = tiles(buffer.rect.width, kFormat.tileWidth);
  const uint32_t pageCount = buffer.tilesAcross * tiles(buffer.rect.height, kFormat.tileRows);
  buffer.pageRun = CacbAllocRun(pageCount);
  if (!buffer.pageRun) return false;
  const uint64_t size = pageCount * sizeof(PageDesc);
  buffer.pages = static_cast<PageDesc*>(CacheAlloc(size));
  if (!buffer.pages) {
    ReportOutOfMemory(moduleTag, errorNumber, size);
    return false;
  }
  CacbInitPageRun(buffer.pages, buffer.pageRun->offset, pageCount);
  return true;
}

void ShdoFreeShadowBuffer(ShadowBufferRec* buffer) {
  for (uint32_t i = 0; buffer->pages && i < buffer->pageRun->pageCount; ++i) {
    if (buffer->pages[i].frame) CacbDropFrame(buffer->pages[i].frame);
  }
  CacheFree(buffer->pages);
  if (buffer->pageRun) CacbFreeRun(buffer->pageRun);
  pageDirectory.shadowBuffers.Remove(buffer);
  CacheFree(buffer);
}

template <class Condition>
static void FreeBuffersIf(Condition condition) {
  for (ShadowBufferRec *buffer = pageDirectory.shadowBuffers.head, *next; buffer && !errors.AbortFlag;
       buffer = next) {
    next = buffer->next;
    if (condition(*buffer)) ShdoFreeShadowBuffer(buffer);
  }
}

void ShdoDropBuffersOfFile(const FileSpec* file) {
  FreeBuffersIf([hash = AnioPathHash(file)](const ShadowBufferRec& buffer) { return buffer.file == hash; });
}

void ShdoDropUnusedBuffers() {
  FreeBuffersIf([](const ShadowBufferRec& buffer) { return !buffer.lastUse.IsInRun(); });
}

// One that was rendered lies nowhere else, and a later frame may ask for it again.
static bool IsNeeded(const ShadowBufferRec& buffer) {
  return buffer.isFromFile ? buffer.lastUse.IsInFrame() : buffer.lastUse.IsInRun();
}

void ShdoDropPastBuffers() {
  FreeBuffersIf([](const ShadowBufferRec& buffer) { return !buffer.isInherited && !IsNeeded(buffer); });
}

void ShdoDropInheritedBuffers() {
  FreeBuffersIf([](const ShadowBufferRec& buffer) { return buffer.isInherited && !IsNeeded(buffer); });
}

}  // namespace engine
