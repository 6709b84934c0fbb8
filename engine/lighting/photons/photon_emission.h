#pragma once

#include <cstdint>

namespace engine {

// Sends the photons of a light, and keeps them where they land.
void PhmpEmitPhotons(int32_t light);

}  // namespace engine
