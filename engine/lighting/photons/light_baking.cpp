#include "engine/lighting/photons/light_baking.h"

namespace engine {

void PhmpBakeLight(int32_t) {}
bool PhmpLoadBakedLight(int32_t) { return false; }
Color3 BakedIlluminationAt(const ShadingSampleRec&) { return {}; }

}  // namespace engine
