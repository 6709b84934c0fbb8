#include "engine/lighting/indirect_light/indirect_illumination.h"

namespace engine {

bool GillAddIrradiance(ShadingSampleRec&) { return true; }
void GillPrepareSample(ShadingSampleRec&) {}

}  // namespace engine
