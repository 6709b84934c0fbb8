#pragma once

namespace engine {

// Lets the shaders that work on finished frames fill their layers, slice by slice.
void ProcessLayers();

}  // namespace engine
