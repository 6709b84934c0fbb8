#include "engine/lighting/shadow_buffers/shadow_buffer_file.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/record_codecs.h"

// A shadow-buffer file:
//   version          16 bits, 1 or 2
//   format           32 bits, 1
//   size of depths   32 bits, in bytes
//   rectangle        4 x 16 bits: top, left, bottom, right
//   matrix           16 doubles; in version 1 another one follows
//   projection       7 doubles
//   depth range      2 floats
//   depths           floats, row by row from the top
// The depths are in the machine's byte order, all else is big-endian.
namespace engine {

constexpr uint32_t kTag = FourCC("SHDO");

// ---- The header ----

static void ReadMatrix(Matrix4d& matrix, FileSpec* file) {
  for (auto& row : matrix.m) {
    for (double& element : row) element = BfioReadDouble(file);
  }
}

static void ReadProjection(BufferProjection& projection, FileSpec* file) {
  for (double* value : {&projection.nearDistance, &projection.perspective, &projection.scale,
                        &projection.centerX, &projection.centerY, &projection.xFactor, &projection.yFactor}) {
    *value = BfioReadDouble(file);
  }
}

static bool IsSound(const ShadowBufferRec& buffer, uint32_t dataSize) {
  const int64_t width = buffer.rect.width, height = buffer.rect.height;
  return width > 0 && height > 0 && width * height * int64_t(sizeof(float)) == dataSize &&
         buffer.projection.scale > 0;
}

static bool ReadHeader(ShadowBufferRec& buffer, FileSpec* file) {
  const uint16_t version = BfioReadShort(file);
  if (version != 1 && version != 2) ReportInternalError(kTag, 2, version, file);
  const uint32_t format = BfioReadLong(file);
  if (format != 1) ReportInternalError(kTag, 3, int32_t(format), file);
  const uint32_t dataSize = BfioReadLong(file);
  buffer.rect = RectFromRect16(ReadRect16(file));
  ReadMatrix(buffer.matrix, file);
  if (version == 1) BfioSkip(file, sizeof(Matrix4d));
  ReadProjection(buffer.projection, file);
  buffer.nearest = BfioReadFloat(file);
  buffer.farthest = BfioReadFloat(file);
  if (!IsSound(buffer, dataSize)) ReportInternalError(kTag, 4, int32_t(dataSize), file);
  return !errors.AbortFlag;
}

// ---- The depths ----

static void ReadDepths(ShadowBufferRec& buffer, FileSpec* file) {
  constexpr uint32_t kDepthCode = 32;
  constexpr uint64_t kBandRows = TexelFormatOf(kDepthCode).tileRows;
  const uint64_t rowBytes = uint64_t(buffer.rect.width) * sizeof(float);
  const uint64_t total = rowBytes * uint64_t(buffer.rect.height), bandSize = rowBytes * kBandRows;
  auto* band = static_cast<uint8_t*>(EngineAlloc(bandSize));
  if (!band) return ReportOutOfMemory(kTag, 6, bandSize);

  PageDesc* pages = buffer.pages;
  for (uint64_t done = 0; done < total && !errors.AbortFlag; pages += buffer.tilesAcross) {
    const uint64_t size = std::min(bandSize, total - done);
    for (uint64_t place = 0; place < size && RfrmMapProgress(double(done) / double(total));) {
      const uint64_t piece = std::min<uint64_t>(run.settings.blockSize, size - place);
      BfioReadBlock(file, band + place, piece);
      place += piece;
      done += piece;
    }
    if (!errors.AbortFlag) {
      CacbStoreRows(pages, buffer.tilesAcross, band, rowBytes, uint32_t(size / rowBytes), kDepthCode);
    }
  }
  EngineFree(band);
}

bool ShdoReadShadowFile(ShadowBufferRec& buffer, FileSpec* file) {
  if (!BfioOpenRead(file)) return false;
  if (ReadHeader(buffer, file) && AllocateBufferPages(buffer, kTag, 5)) ReadDepths(buffer, file);
  BfioCloseRead(file);
  return buffer.isFromFile = !errors.AbortFlag;
}

}  // namespace engine
