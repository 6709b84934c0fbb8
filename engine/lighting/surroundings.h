#pragma once

// What surrounds a scene: blocks of the frame at the control file's position.
namespace engine {

void SkyReadChunk();      // only there when the frame's settings say so
void GillReadSettings();  // the settings of global illumination; nothing when there are none

}  // namespace engine
