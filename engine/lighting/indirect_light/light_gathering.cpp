#include "engine/lighting/indirect_light/light_gathering.h"

namespace engine {

bool GillBuildDirections() { return true; }
bool GillEvaluateSample(GiSample&) { return false; }
void GillEvaluateAtHit(GiSample&, const Vec3&) {}
void GillGatherRay(ShadingSampleRec&) {}

}  // namespace engine
