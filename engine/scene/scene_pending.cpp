// Until deformers and geometry plug-ins are built, a scene with one stops the run with a message.
#include "engine/plugins/plugin_runner.h"
#include "engine/runtime/error_state.h"
#include "engine/scene/deformation.h"

namespace engine {

int32_t ApplyDeformations(const DeformationBlock*, int32_t, Point&, Vec3*) {
  ReportMissingFeature("deform geometry");
  return 0;
}
int32_t ApplyPatchRecords(DeformationBlock*, uint64_t, const DataBlock&) { return 0; }

void RplgReadPluginGroup(uint32_t, const DataBlock&) { ReportMissingFeature("run geometry plug-ins"); }
void RplgRunPending() {}

}  // namespace engine
