#include "engine/output/output_image.h"

#include "engine/output/native_image.h"
#include "engine/output/pixel_sampling.h"
#include "engine/output/png_image.h"
#include "engine/output/z_buffer.h"

namespace engine {

static const char* MissingFormat() {
  const FrameSettings& settings = frame.settings;
  if (settings.effectOutput) return "write effect data";
  if (settings.movieOutput) return "write movies";
  if (settings.pictOutput) return "write PICT files";
  return nullptr;
}

void OpenOutputImage(FileSpec* file) {
  if (const char* missing = MissingFormat()) return ReportMissingFeature(missing);
  if (frame.settings.depthMode) return ZBufferBegin(file);
  samplingState.lineAccumulator = 0;
  if (IsFirstField()) {
    BfioCreateWrite(run.animation.fieldFile);
    return;
  }
  if (IsSecondField()) BfioOpenRead(run.animation.fieldFile);
  if (errors.AbortFlag) return;
  frame.settings.pngOutput ? PngImageOpen(file) : NativeImageBeginFrame(file);
}

void WriteOutputRows(FileSpec* file, uint32_t** rows, const Rect& rect, bool hasPixels, bool showProgress) {
  if (errors.AbortFlag) return;
  const FinishedBand band{rows, rect, hasPixels, showProgress};
  if (frame.settings.depthMode) return WriteZBufferRows(band);
  if (frame.settings.pngOutput) return PngRowWriter(band);
  WriteNativeRows(IsFirstField() ? run.animation.fieldFile : file, band);
}

static void CloseFieldFile(FileSpec* fieldFile) {
  BfioCloseWrite(fieldFile);
  if (errors.AbortFlag) AnioDelete(fieldFile);
}

void CloseOutputImage(FileSpec* file) {
  if (frame.settings.depthMode) return ZBufferEnd();
  if (IsFirstField()) return CloseFieldFile(run.animation.fieldFile);
  if (IsSecondField()) BfioCloseReadDelete(run.animation.fieldFile);
  frame.settings.pngOutput ? PngImageClose(file) : NativeImageClose(file);
}

// The formats that a compressor takes cannot be written yet.
void CompressOutputFrame(FileSpec*, FileSpec*) {}

}  // namespace engine
