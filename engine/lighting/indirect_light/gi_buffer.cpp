#include "engine/lighting/indirect_light/gi_buffer.h"

namespace engine {

bool GillBuildState() { return true; }
void GillStoreSample(const ShadingSampleRec&) {}
void GillSetReferenceSample(const ShadingSampleRec&) {}
Vec3 GillNormalOf(const ShadingSampleRec& sample) { return sample.baseNormal; }
void GillBeginBand(const Rect&, int32_t) {}

}  // namespace engine
