#pragma once

#include "engine/lighting/photons/photon_map.h"

namespace engine {

// Photons for each unit of a surface that faces the light at its reference distance. A light whose photons
// tell nothing has 0, or no finite number.
double PhotonDensity(const LightPhotonSettings& settings);

}  // namespace engine
