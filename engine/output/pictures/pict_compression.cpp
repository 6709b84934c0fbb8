#include "engine/output/pictures/pict_compression.h"

#include <vector>

#include "common/four_char_code.h"
#include "engine/media/picture_import.h"
#include "engine/media/quicktime.h"
#include "engine/output/movies/codec_table.h"
#include "engine/output/movies/movie_atoms.h"
#include "engine/output/movies/movies.h"
#include "engine/output/pictures/pict_file.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/heaps.h"

namespace engine {

constexpr uint32_t kTag = FourCC("QTUT");

// Empty when it fails, which has been reported.
static std::vector<uint8_t> CompressPixels(FileSpec* pict, PictureInfo& info, uint32_t quality) {
  if (!QtutPictInfo(pict, info)) return {};
  auto* pixels = static_cast<uint8_t*>(EngineAlloc(info.Size()));
  if (!pixels) {
    ReportOutOfMemory(kTag, 103, info.Size(), pict);
    return {};
  }
  std::vector<uint8_t> jpeg;
  ClearBuffer(pixels, info.Size() / sizeof(uint32_t));
  if (QtutReadPict(pict, info, pixels)) {
    jpeg = CompressJpeg(reinterpret_cast<uint32_t*>(pixels), info.width, info.height, quality);
    if (jpeg.empty()) ReportSystemError(kTag, 103, 1, pict);
  }
  EngineFree(pixels);
  return jpeg;
}

// The instruction that draws a compressed picture.
static void WriteJpegDrawing(FileSpec* file, const PictureInfo& size, const std::vector<uint8_t>& jpeg) {
  constexpr uint16_t kCompressed = 0x8200, kDitherCopy = 64;
  constexpr uint32_t kHeaderSize = 154, kHighQuality = 768;
  const MovieTrackRec picture = {.codec = FourCC("jpeg"), .width = size.width, .height = size.height};
  BfioWriteShorts(file, {kCompressed});
  BfioWriteLongs(file, {uint32_t(kHeaderSize + jpeg.size())});
  BfioWriteShorts(file, {0});
  for (const uint32_t number : kMovieMatrix) BfioWriteLong(file, number);
  BfioWriteLongs(file, {0, 0, 0});  // no matte
  BfioWriteShorts(file, {kDitherCopy, 0, 0, uint16_t(size.height), uint16_t(size.width)});
  BfioWriteLongs(file, {kHighQuality, 0});  // no mask
  WritePictureDescription(file, picture, uint32_t(jpeg.size()));
  BfioWriteBytes(file, jpeg.data(), jpeg.size());
}

static void ReplacePict(FileSpec* pict, const PictureInfo& size, const std::vector<uint8_t>& jpeg) {
  BeginPictDrawing(pict, size.width, size.height);
  WriteJpegDrawing(pict, size, jpeg);
  EndPictFile(pict);
}

// The rows that it has already lose nothing, as the other codecs that are allowed.
void CheckPictCodec(const MovieSettingsRec& settings, const FileSpec* pict) {
  const Codec* const codec = FindCodec(settings.codec);
  if (!codec || codec->compressor == Compressor::installed) {
    ReportInternalError(0, 6, NameOfCodec(settings.codec), pict);
  }
}

void QtutCompressPict(const MovieSettingsRec& settings, FileSpec* pict, ShowCompressed* show) {
  if (!QtutStartQuickTime()) return;
  CheckPictCodec(settings, pict);
  if (errors.AbortFlag || settings.codec != FourCC("jpeg")) return;
  PictureInfo size;
  const std::vector<uint8_t> jpeg = CompressPixels(pict, size, settings.spatialQuality);
  if (!errors.AbortFlag) show(0.5);
  if (!errors.AbortFlag) ReplacePict(pict, size, jpeg);
}

}  // namespace engine
