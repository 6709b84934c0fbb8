// Until frames are rendered, a command that asks for one stops the run with a message.
#include "engine/frame/frame_render.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"

namespace engine {

void RfrmFrameDefaults() { frame = FrameState(); }
void CtrlReadRenderParams() {
  ReportMessage(0, 0, TempPString("This version of Pellix cannot render frames yet."));
}
void CtrlRenderFrame(FileSpec*) {}

}  // namespace engine
