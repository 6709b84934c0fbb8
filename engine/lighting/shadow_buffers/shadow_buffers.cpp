#include "engine/lighting/shadow_buffers/shadow_buffers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/shadow_buffer_file.h"
#include "engine/maps/images/map_cache.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- The list of buffers ----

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

// ---- The buffer of a light ----

// Somebody may have replaced the file. Other lights of the frame keep what they have found.
static bool IsOutOfDate(const ShadowBufferRec& buffer, const FileSpec* file) {
  const uint32_t stamp = buffer.lastUse.IsInFrame() ? 0 : FileStamp(file);
  return stamp != 0 && stamp != buffer.fileStamp;
}

bool ShdoFindShadowBuffer(ShadowSettingsRec& settings) {
  const PathHash hash = AnioPathHash(settings.file);
  ShadowBufferRec* buffer = pageDirectory.shadowBuffers.head;
  while (buffer && buffer->file != hash) buffer = buffer->next;
  if (buffer && IsOutOfDate(*buffer, settings.file)) {
    ShdoFreeShadowBuffer(buffer);
    buffer = nullptr;
  }
  settings.buffer = buffer ? buffer : NewShadowBuffer(settings.file, FourCC("SHDO"));
  if (buffer) buffer->lastUse.Renew();
  return !buffer && settings.buffer;
}

// What lies in the frame's camera space, as the light saw it in the world.
static void SetProjection(ShadowSettingsRec& settings, const ShadowBufferRec& buffer) {
  const BufferProjection& view = buffer.projection;
  settings.isPerspective = view.perspective > 0;
  settings.nearDistance = float(view.nearDistance);
  settings.offsetX = float(view.centerX - buffer.rect.left);
  settings.offsetY = float(view.centerY - buffer.rect.top);
  settings.projection = MatrixProduct(frame.camera.inverseWorld, buffer.matrix);
  MatrixScale4d(settings.projection, view.xFactor * view.scale, view.yFactor * view.scale, 1);
  if (!settings.isPerspective) {
    MatrixTranslate4d(settings.projection, settings.offsetX, settings.offsetY, 0);
  }
}

// The bias becomes a share of what three texels cover at a depth of 1. Mirrored views have a negative scale.
static void SetTolerance(ShadowSettingsRec& settings, double scale) {
  constexpr float kSmallestBias = 5e-6f;
  const float bias = std::max(settings.bias, kSmallestBias);
  settings.softness /= bias;
  settings.bias = float(3 / std::abs(scale) * bias);
}

static void SetImage(ShadowSettingsRec& settings, const ShadowBufferRec& buffer) {
  settings.nearest = buffer.nearest;
  settings.farthest = buffer.farthest;
  settings.width = buffer.rect.width;
  settings.height = buffer.rect.height;
  settings.tilesAcross = buffer.tilesAcross;
  settings.pages = buffer.pages;
}

bool ShdoAttachShadowBuffer(ShadowSettingsRec& settings) {
  const bool isUnread = !settings.buffer->pages;
  // What is torn must not wait for a later run to be taken for the whole.
  if (isUnread && !ShdoReadShadowFile(*settings.buffer, settings.file)) {
    ShdoFreeShadowBuffer(std::exchange(settings.buffer, nullptr));
  }
  ShdoCloseShadowFile(settings);
  if (settings.buffer) {
    SetProjection(settings, *settings.buffer);
    SetTolerance(settings, settings.buffer->projection.scale);
    SetImage(settings, *settings.buffer);
  }
  return isUnread;
}

void ShdoCloseShadowFile(ShadowSettingsRec& settings) {
  AnioFreeFileSpec(std::exchange(settings.file, nullptr));
}

}  // namespace engine
