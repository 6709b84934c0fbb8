#include "engine/lighting/photons/photon_emission.h"

namespace engine {

void PhmpEmitPhotons(int32_t) {}

}  // namespace engine
