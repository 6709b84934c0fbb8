#pragma once

#include <cstdint>

#include "engine/runtime/file_spec.h"

// Keeps the photons of a light, or what it has baked, for later frames. The file tells of which light they
// are: as soon as that changes, they are sent again.
namespace engine {

// False when the light has no file that fits the scene as it is. Nothing has changed then.
bool PhmpReadFile(int32_t light);

// The photons from that one on, which are all of the light.
void PhmpStoreLightPhotons(int32_t light, int64_t first);

// A new file, for what the light bakes, up to where that begins. The caller closes it with BfioCloseWrite.
void PhmpCreateFile(int32_t light);

}  // namespace engine
