#include <algorithm>

#include "engine/maps/images/native_frame.h"
#include "engine/media/quicktime.h"
#include "engine/output/movies/movie_compressors.h"
#include "engine/output/movies/movies.h"
#include "engine/output/movies/panorama_file.h"
#include "engine/output/movies/quicktime_vr.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"
#include "engine/runtime/temporary_file.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("QVRW");
constexpr int32_t kViews = 4;

uint32_t* AllocPixels(int64_t width, int64_t height, int32_t errorNumber) {
  const uint64_t size = uint64_t(width) * uint64_t(height) * sizeof(uint32_t);
  void* pixels = EngineAlloc(size);
  if (!pixels) ReportOutOfMemory(kTag, errorNumber, size);
  return static_cast<uint32_t*>(pixels);
}

// ---- The views ----

// Formats without alpha show the views over their background.
bool NeedsBackground() { return run.choice.movie ? !KeepsAlpha(run.choice.movieSettings) : run.choice.pict; }

bool OpenViews(FileSpec* file) {
  constexpr uint16_t kVersion = 5;
  if (!BfioOpenRead(file)) return false;
  const bool isKnown = BfioReadShort(file) == kVersion;
  const uint32_t count = BfioReadLong(file);
  if (!isKnown || count < kViews) ReportInternalError(kTag, 46, isKnown ? int32_t(count) : 0, file);
  return !errors.AbortFlag;
}

void ReadRows(FileSpec* file, const NativeFrame& view, int32_t number, uint32_t* row) {
  for (int32_t y = 0; y < view.height && !errors.AbortFlag; row += kViews * view.width) {
    ReadNativeRow(file, view, NeedsBackground(), row);
    std::reverse(row, row + view.width);  // the rows of a panorama go from right to left
    const double share = (double(++y) / view.height + number) / kViews;
    WorkStep2(uint32_t(share * kWarpProgress), 0, number);
  }
}

// Makes room for the views and for the panorama when it knows their size.
void ReadViews(FileSpec* file, ViewStrip& strip, Panorama& panorama) {
  for (int32_t i = 0; i < kViews; ++i) {
    const NativeFrame view = ReadPictureHeader(file);
    if (errors.AbortFlag) return;
    if (i == 0) {
      strip = {AllocPixels(kViews * int64_t{view.width}, view.height, 47), view.width, view.height};
      panorama.size = SizeOfPanorama(view.width, view.height, run.choice.movie || run.choice.pict);
      panorama.background = view.Background();
      if (!errors.AbortFlag) panorama.pixels = AllocPixels(panorama.size.columns, panorama.size.rows, 48);
    }
    if (view.width != strip.viewWidth) ReportInternalError(kTag, 49, view.width, file);
    if (view.height != strip.height) ReportInternalError(kTag, 50, view.height, file);
    if (errors.AbortFlag) return;
    ReadRows(file, view, i, strip.pixels + i * view.width);
    BfioSeek(file, view.end);
  }
}

// ---- The panorama ----

void BeginWarpProgress() {
  BeginProgress2(TempPString("Warping Frames"), TempPString("Frame"), 0, kViews - 1, 0,
                 {.total1 = kWarpProgress,
                  .total2 = kWarpProgress,
                  .segmentEnd = kWarpProgress,
                  .colorWords = {0, 128, 0, 255}});
}

// A movie would go on where an old one ends.
void WriteOutput(FileSpec* output, const Panorama& panorama) {
  if (AnioOutputExists(output)) {
    TemporaryFile whole("Panorama", output);
    WritePanorama(whole, panorama);
    return whole.Replace(output);
  }
  WritePanorama(output, panorama);
  if (errors.AbortFlag) AnioDelete(output);  // a picture that was there before its compressor failed
}

}  // namespace

void QvrwWarpPanorama(FileSpec* source, FileSpec* output) {
  if (!QtutStartQuickTime()) return;
  ViewStrip strip;
  Panorama panorama;
  BeginWarpProgress();
  if (OpenViews(source)) ReadViews(source, strip, panorama);
  BfioCloseRead(source);
  if (!errors.AbortFlag) WarpViews(strip, panorama.size, panorama.pixels);
  EngineFree(strip.pixels);
  if (!errors.AbortFlag) EndProgress();
  if (!errors.AbortFlag) WriteOutput(output, panorama);
  StatusOpenOutput(output);
  EngineFree(panorama.pixels);
}

}  // namespace engine
