#pragma once

#include <cstdint>

namespace engine {

// Sends the photons of a light, and keeps them where they land. False when it has none to send as it is now:
// dark, say, or behind a closed window.
bool PhmpEmitPhotons(int32_t light);

}  // namespace engine
