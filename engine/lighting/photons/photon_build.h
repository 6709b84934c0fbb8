#pragma once

namespace engine {

// Sends the photons of all lights, or takes them from files. Once rays can be traced.
void BuildPhotonMaps();

}  // namespace engine
