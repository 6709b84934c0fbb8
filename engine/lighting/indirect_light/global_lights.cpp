#include "engine/lighting/indirect_light/global_lights.h"

namespace engine {

void GillAddGILight(LightRec&) {}
void GillAddGILightsAtSample(GiSample&, const Vec3&, bool, uint32_t) {}

}  // namespace engine
