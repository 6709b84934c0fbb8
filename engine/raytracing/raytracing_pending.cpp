// Until the ray tracer is built it has no state to clear, and a frame that needs it stops the run with a
// message.
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"

namespace engine {

void RaytReset() {}
void RaytSetup(uint32_t, uint32_t) {
  if (frame.needsRayTracer) ReportMissingFeature("trace rays");
}

}  // namespace engine
