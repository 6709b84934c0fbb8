// Until these outputs are built, a command that asks for one stops the run with a message.
#include "engine/output/frame_effects.h"
#include "engine/output/render_layers.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"

namespace engine {

void MblrBlurFrames(FileSpec*, FileSpec*, uint32_t) { ReportMissingFeature("blur frames"); }
void MblrGlowFrame(FileSpec*, FileSpec*, FileSpec*, float, float) {
  ReportMissingFeature("add glow to frames");
}

void ReadLayersChunk() {
  if (BfioPeekLong(control.file) == FourCC("layr")) ReportMissingFeature("write render layers");
}
void LayrFinishFrame() {}
void LayrEndRun() {}

}  // namespace engine
