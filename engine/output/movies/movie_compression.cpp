#include <algorithm>
#include <array>

#include "common/four_char_code.h"
#include "engine/maps/images/native_frame.h"
#include "engine/media/picture_import.h"
#include "engine/media/quicktime.h"
#include "engine/output/movies/movie_compressors.h"
#include "engine/output/movies/movies.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

constexpr uint32_t kTag = FourCC("QTUT");

// ---- Frames to compress ----

static void CheckPicture(FileSpec* file, const NativeFrame& picture) {
  const ImageInfoRec& info = picture.info;
  const auto report = [=](int32_t number, int32_t value) { ReportInternalError(kTag, number, value, file); };
  if (picture.width < 1) return report(49, picture.width);
  if (picture.height < 1) return report(50, picture.height);
  if (std::ranges::count(std::array{1, 2, 4, 8, 16, 24}, info.depth) == 0) return report(4, info.depth);
  if (info.alphaBits != 0 && !(info.alphaBits == 8 && info.depth == 24)) return report(5, info.alphaBits);
  if (picture.IsIndexed() && info.paletteCount != 1 << info.depth) report(6, info.depth);
}

NativeFrame ReadPictureHeader(FileSpec* file) {
  const NativeFrame picture = ReadNativeFrame(file);
  if (!errors.AbortFlag) CheckPicture(file, picture);
  return picture;
}

namespace {

// A file of frames in the engine's own format, or a PICT file, which is one frame.
struct FrameSource {
  FileSpec* file;
  bool isPict = false;
  uint32_t frameCount = 0;
  PictureInfo pict = {};
  NativeFrame next = {};      // its header has been read
  bool givesIndexes = false;  // into the frame's palette, in place of colour words

  int32_t Width() const { return isPict ? pict.width : next.width; }
  int32_t Height() const { return isPict ? pict.height : next.height; }
};

void OpenSource(FrameSource& source) {
  constexpr uint16_t kVersion = 5;
  const uint32_t type = AnioGetTypeCode(source.file);
  source.isPict = type == FourCC(".PIC") || type == FourCC(".PCT");
  if (source.isPict) {
    source.frameCount = QtutPictInfo(source.file, source.pict);
    return;
  }
  if (!BfioOpenRead(source.file)) return;
  const uint16_t version = BfioReadShort(source.file);
  source.frameCount = BfioReadLong(source.file);
  if (version != kVersion || source.frameCount == 0) ReportInternalError(kTag, 44, version, source.file);
  if (!errors.AbortFlag) source.next = ReadPictureHeader(source.file);
}

// `showRow` is told the share of the frame that is there.
template <class ShowRow>
void ReadFrame(FrameSource& source, bool keepsAlpha, uint32_t* pixels, ShowRow showRow) {
  if (source.isPict) {
    ClearBuffer(pixels, uint64_t(source.Width()) * source.Height());
    QtutReadPict(source.file, source.pict, reinterpret_cast<uint8_t*>(pixels));
    return showRow(1.0);
  }
  const NativeFrame& picture = source.next;
  for (int32_t y = 0; y < picture.height && !errors.AbortFlag; ++y, pixels += picture.width) {
    if (source.givesIndexes)
      ReadNativeIndexes(source.file, picture, pixels);
    else
      ReadNativeRow(source.file, picture, !keepsAlpha, pixels);
    showRow(double(y + 1) / picture.height);
  }
}

// All frames of a movie have one size.
void GoToNextFrame(FrameSource& source) {
  const int32_t width = source.Width(), height = source.Height();
  BfioSeek(source.file, source.next.end);
  source.next = ReadPictureHeader(source.file);
  if (source.Width() != width) ReportInternalError(kTag, 2, source.Width(), source.file);
  if (source.Height() != height) ReportInternalError(kTag, 3, source.Height(), source.file);
}

// ---- The movie ----

// A frame of 256 colours keeps them. Several in one file could each have others.
void KeepPalette(FrameSource& source, MovieTrackRec& track) {
  source.givesIndexes =
      track.depth == -8 && !source.isPict && source.frameCount == 1 && source.next.info.depth == 8;
  if (source.givesIndexes) track.palette = source.next.palette;
}

SampleQuality QualityOf(const MovieSettingsRec& settings, const MovieTrackRec& track) {
  constexpr uint32_t kBest = 1024;
  SampleQuality quality = {std::min(settings.spatialQuality, kBest), settings.minimumSpatialQuality};
  if (settings.dataRate)
    quality.mostBytes = uint64_t{settings.dataRate} * track.sampleDuration / track.timeScale;
  return quality;
}

void AppendFrames(FrameSource& source, const SampleQuality& quality, FileSpec* movie, MovieTrackRec& track,
                  ShowCompressed* show) {
  const uint64_t size = uint64_t(track.width) * track.height * sizeof(uint32_t);
  auto* pixels = static_cast<uint32_t*>(EngineAlloc(size));
  if (!pixels) return ReportOutOfMemory(kTag, 61, size);
  for (uint32_t i = 0; i < source.frameCount && !errors.AbortFlag; ++i) {
    if (i > 0) GoToNextFrame(source);
    if (errors.AbortFlag) break;
    ReadFrame(source, track.depth == 32, pixels,
              [=, &source](double share) { show((i + share) / source.frameCount); });
    (source.givesIndexes ? AppendUnits : AppendPicture)(movie, track, pixels, quality);
  }
  EngineFree(pixels);
}

void CompressSource(const MovieSettingsRec& settings, FrameSource& source, FileSpec* movie,
                    ShowCompressed* show) {
  MovieTrackRec track = {.width = source.Width(), .height = source.Height()};
  SetCodec(track, settings, movie);
  KeepPalette(source, track);
  SetMovieTime(track, settings.frameRate ? 65536.0 / settings.frameRate : frame.duration);
  if (errors.AbortFlag || !OpenMovie(movie, track)) return;
  AppendFrames(source, QualityOf(settings, track), movie, track, show);
  CloseMovie(movie, track);
}

}  // namespace

MovieSettingsRec DefaultMovieSettings(bool uncompressed) {
  MovieSettingsRec settings;
  if (uncompressed) settings.codec = FourCC("raw ");
  return settings;
}

bool QtutCompressMovieFrame(const MovieSettingsRec& settings, FileSpec* frames, FileSpec* movie,
                            ShowCompressed* show) {
  if (!QtutStartQuickTime()) return false;
  FrameSource source = {.file = frames};
  OpenSource(source);
  if (!errors.AbortFlag) CompressSource(settings, source, movie, show);
  if (!source.isPict) BfioCloseRead(frames);
  return !errors.AbortFlag;
}

}  // namespace engine
