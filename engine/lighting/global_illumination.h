#pragma once

namespace engine {

// The settings of global illumination, at the control file's position; nothing when there are none. Behind
// them the file has the surroundings of the scene, which rays see also without it.
void GillReadSettings();

}  // namespace engine
