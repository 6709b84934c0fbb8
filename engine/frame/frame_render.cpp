#include "engine/frame/frame_render.h"

#include "engine/frame/frame_loading.h"
#include "engine/frame/lifetimes.h"
#include "engine/frame/render_loop.h"
#include "engine/output/movies/frame_compression.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"

namespace engine {

static void RenderInto(FileSpec* image) {
  if (errors.AbortFlag) return;
  StatusOpenOutput(image);
  PostStatusEvent(run.animation.showRender ? kStatusSettings : kStatusRenderingMap);
  CtrlLoadFrame();
  if (!errors.AbortFlag) RlopRenderFrame(image);
}

void CtrlRenderFrame(FileSpec* output) {
  const FrameFile image(output);
  RenderInto(image);
  RfrmCleanupFrame();
  image.Compress();
}

}  // namespace engine
