#include "engine/lighting/photons/photon_light.h"

namespace engine {

void AddPhotonLight(ShadingSampleRec&) {}
bool PhotonsReplaceLight(const ShadingSampleRec&, const LightRec&) { return false; }

}  // namespace engine
