#include "engine/frame/frame_render.h"

#include "engine/frame/frame_loading.h"
#include "engine/frame/lifetimes.h"
#include "engine/frame/render_loop.h"
#include "engine/output/frame_compression.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"

namespace engine {

// A movie's frame waits in a file of its own for the compressor.
static FileSpec* MakeFrameFile() {
  FileSpec* file = nullptr;
  AnioDeleteByName(nullptr, "ImageQT.temp", &file);
  return file;
}

static void RenderInto(FileSpec* image) {
  if (errors.AbortFlag) return;
  StatusOpenOutput(image);
  PostStatusEvent(run.animation.showRender ? kStatusSettings : kStatusRenderingMap);
  CtrlLoadFrame();
  if (!errors.AbortFlag) RlopRenderFrame(image);
}

void CtrlRenderFrame(FileSpec* output) {
  const bool compresses = run.choice.hasMovieSettings && !run.animation.temporaryRender;
  FileSpec* frameFile = compresses && frame.settings.movieOutput ? MakeFrameFile() : nullptr;
  FileSpec* image = frameFile ? frameFile : output;

  RenderInto(image);
  RfrmCleanupFrame();

  if (compresses && !errors.AbortFlag) CompressOutputFrame(image, output);
  if (!frameFile) return;
  AnioDelete(frameFile);
  AnioFreeFileSpec(frameFile);
}

}  // namespace engine
