#include "engine/frame/frame_render.h"

#include <optional>

#include "engine/frame/frame_loading.h"
#include "engine/frame/lifetimes.h"
#include "engine/frame/render_loop.h"
#include "engine/output/frame_compression.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"
#include "engine/runtime/temporary_file.h"

namespace engine {

static void RenderInto(FileSpec* image) {
  if (errors.AbortFlag) return;
  StatusOpenOutput(image);
  PostStatusEvent(run.animation.showRender ? kStatusSettings : kStatusRenderingMap);
  CtrlLoadFrame();
  if (!errors.AbortFlag) RlopRenderFrame(image);
}

void CtrlRenderFrame(FileSpec* output) {
  const bool compresses = run.choice.hasMovieSettings && !run.animation.temporaryRender;
  std::optional<TemporaryFile> frameFile;  // where a movie's frame waits for the compressor
  if (compresses && frame.settings.movieOutput) frameFile.emplace("Frame");
  FileSpec* image = frameFile ? *frameFile : output;

  RenderInto(image);
  RfrmCleanupFrame();

  if (compresses && !errors.AbortFlag) CompressOutputFrame(image, output);
}

}  // namespace engine
