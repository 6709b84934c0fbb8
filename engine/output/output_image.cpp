#include "engine/output/output_image.h"

#include "engine/output/movies/movie_image.h"
#include "engine/output/pictures/native_image.h"
#include "engine/output/pictures/pict_image.h"
#include "engine/output/pictures/png_image.h"
#include "engine/output/pictures/z_buffer.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/output/switcher/effect_file.h"
#include "engine/runtime/status_panel.h"

namespace engine {

struct OutputFormat {
  void (*open)(FileSpec* file);
  void (*writeRows)(FileSpec* file, const FinishedBand& band);
  void (*close)(FileSpec* file);
};

// The rows of a first field are bare ones of the engine's own format.
static void CreateFieldFile(FileSpec*) { BfioCreateWrite(*run.animation.fieldFile); }
static void WriteFieldRows(FileSpec*, const FinishedBand& band) {
  WriteNativeRows(*run.animation.fieldFile, band);
}
static void CloseFieldFile(FileSpec*) { BfioCloseWrite(*run.animation.fieldFile); }

static constexpr OutputFormat kZBuffer = {ZBufferBegin, WriteZBufferRows, ZBufferEnd};
static constexpr OutputFormat kEffect = {EFXFileBeginFrame, CompileEFX, EFXFileEndFrame};
static constexpr OutputFormat kField = {CreateFieldFile, WriteFieldRows, CloseFieldFile};
static constexpr OutputFormat kMovie = {MovieBeginFrame, WriteMovieRows, MovieEndFrame};
static constexpr OutputFormat kPict = {PictBegin, WritePictRows, PictEnd};
static constexpr OutputFormat kPng = {PngImageOpen, PngRowWriter, PngImageClose};
static constexpr OutputFormat kNative = {NativeImageBeginFrame, WriteNativeRows, NativeImageClose};

// The settings of a frame stay as they are until it is closed.
static const OutputFormat& FormatOfFrame() {
  const FrameSettings& settings = frame.settings;
  if (settings.depthMode) return kZBuffer;
  if (settings.effectOutput) return kEffect;
  if (IsFirstField()) return kField;
  if (settings.movieOutput && !run.choice.hasMovieSettings) return kMovie;  // else a compressor writes it
  if (settings.pictOutput) return kPict;
  return settings.pngOutput ? kPng : kNative;
}

void OpenOutputImage(FileSpec* file) {
  samplingState.lineAccumulator = 0;
  if (IsSecondField()) BfioOpenRead(*run.animation.fieldFile);
  if (!errors.AbortFlag) FormatOfFrame().open(file);
  StatusOpenOutput(file);
}

void WriteOutputRows(FileSpec* file, uint32_t** rows, const Rect& rect, bool hasPixels, bool showProgress) {
  if (!errors.AbortFlag) FormatOfFrame().writeRows(file, {rows, rect, hasPixels, showProgress});
}

void CloseOutputImage(FileSpec* file) {
  if (IsSecondField()) BfioCloseReadDelete(*run.animation.fieldFile);
  FormatOfFrame().close(file);
}

}  // namespace engine
