// Until frames are rendered, a command that asks for one stops the run with a message.
#include "engine/frame/frame_render.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"

namespace engine {

void RfrmFrameDefaults() { frame = FrameState(); }
void CtrlReadRenderParams() { ReportMissingFeature("render frames"); }
void CtrlRenderFrame(FileSpec*) {}

}  // namespace engine
