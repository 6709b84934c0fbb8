#pragma once

namespace engine {

// Lets the shaders of the frame's sets define its layers, while groups still have their names.
void LayrBeginFrame();

}  // namespace engine
