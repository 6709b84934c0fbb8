#include "engine/output/movies/frame_compression.h"

#include "engine/media/quicktime.h"
#include "engine/output/movies/movie_compressors.h"
#include "engine/output/movies/movies.h"
#include "engine/output/pictures/pict_compression.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"

namespace engine {

static bool isShown;  // the display opens when it takes long

static void CompressProgress(double share) {
  GiveTurn([=] {
    constexpr uint32_t kWhole = 65536;
    const auto value = uint32_t(share * kWhole);
    const auto percent = int32_t(share * 100);
    if (isShown) return StepProgress(value, percent);
    isShown = true;
    BeginProgress(TempPString("Compressing Frame "), TempPString("Percent"), 0, 100, percent, kWhole, value);
  });
}

static void CompressOutputFrame(FileSpec* frameFile, FileSpec* output) {
  isShown = false;
  if (frame.settings.movieOutput) {
    QtutCompressMovieFrame(run.choice.movieSettings, frameFile, output, CompressProgress);
  } else if (frame.settings.pictOutput) {
    QtutCompressPict(run.choice.movieSettings, output, CompressProgress);
  }
  if (isShown && !errors.AbortFlag) EndProgress();
  StatusOpenOutput(output);
}

// What can't be compressed is told before it is rendered. Temporary frames may become one of another size.
static void CheckCompression(const FileSpec* output) {
  const OutputChoice& choice = run.choice;
  if (!choice.hasMovieSettings || run.effects.present || !(choice.movie || choice.pict)) return;
  if (!QtutStartQuickTime()) return;
  if (choice.pict) return CheckPictCodec(choice.movieSettings, output);
  const Rect size = run.animation.temporaryRender ? Rect() : frame.settings.raster.imageRect;
  CheckCodec(choice.movieSettings, size.width, size.height, output);
}

static bool CompressesFrames() { return run.choice.hasMovieSettings && !run.animation.temporaryRender; }

FrameFile::FrameFile(FileSpec* output) : output(output) {
  CheckCompression(output);
  if (CompressesFrames() && frame.settings.movieOutput) waiting.emplace("Frame");
}

void FrameFile::Compress() const {
  if (CompressesFrames() && !errors.AbortFlag) CompressOutputFrame(*this, output);
}

}  // namespace engine
