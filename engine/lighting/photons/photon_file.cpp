#include "engine/lighting/photons/photon_file.h"

namespace engine {

bool PhmpReadFile(int32_t) { return false; }
void PhmpStoreLightPhotons(int32_t, int64_t) {}
void PhmpCreateFile(int32_t) {}

}  // namespace engine
