#include "engine/output/pictures/z_buffer.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>

#include "common/four_char_code.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/media/texel_formats.h"
#include "engine/output/pictures/pixel_kinds.h"

namespace engine {

constexpr uint32_t kTag = FourCC("WRTI");

// Of the frame being written.
static struct ZBufferState { ShadowBufferRec* buffer = nullptr; } current;

// ---- Opening ----

static BufferProjection ProjectionOfFrame() {
  const Projection& view = frame.camera.projection;
  return {.nearDistance = frame.camera.nearDistance,
          .perspective = view.perspective ? 1.0 : 0.0,
          .scale = view.scale,
          .centerX = view.offsetX,
          .centerY = view.offsetY,
          .xFactor = 1,
          .yFactor = view.aspect};
}

void ZBufferBegin(FileSpec* file) {
  samplingState.minimumDepth = 0;
  samplingState.maximumDepth = -std::numeric_limits<float>::infinity();
  current.buffer = NewShadowBuffer(file, kTag);
  if (!current.buffer) return;
  ShadowBufferRec& buffer = *current.buffer;
  buffer.matrix = frame.camera.world;
  buffer.projection = ProjectionOfFrame();
  buffer.rect = frame.settings.raster.sampleRect;
  AllocateBufferPages(buffer, kTag, 5);
}

// ---- Rows ----

struct BufferDepth : Depth {
  static void Clear(uint32_t* row, int32_t width) { std::fill_n(row, width, 0u); }
};

static void StoreRow(const ShadowBufferRec& buffer, const uint32_t* depths, int32_t width, uint32_t row) {
  constexpr TexelFormat kTile = TexelFormatOf(32);
  PageDesc* page = buffer.pages + uint64_t{row / kTile.tileRows} * buffer.tilesAcross;
  const uint64_t place = uint64_t{row % kTile.tileRows} * kTile.tileRowBytes;
  for (int32_t left = 0; left < width; left += int32_t(kTile.tileWidth), ++page) {
    const int32_t count = std::min(width - left, int32_t(kTile.tileWidth));
    std::memcpy(CacbPageForWrite(*page) + place, depths + left, size_t(count) * sizeof(float));
  }
}

void WriteZBufferRows(FileSpec*, const FinishedBand& band) {
  const auto storeRow = [row = uint32_t(band.rect.top)](const uint32_t* depths, int32_t width, auto) mutable {
    StoreRow(*current.buffer, depths, width, row++);
  };
  WriteRows<BufferDepth>(band, storeRow, "Writing Z-Buffer");
}

// ---- Closing ----

void ZBufferEnd(FileSpec*) {
  ShadowBufferRec* buffer = std::exchange(current.buffer, nullptr);
  if (!buffer) return;
  // What is torn must not wait for a later run to be taken for the whole.
  if (errors.AbortFlag) return ShdoFreeShadowBuffer(buffer);
  buffer->nearest = samplingState.minimumDepth;
  // Where a parallel view is empty it sees for ever, which the 0 there does not tell.
  buffer->farthest = buffer->projection.perspective > 0 ? samplingState.maximumDepth
                                                        : std::numeric_limits<float>::infinity();
}

}  // namespace engine
