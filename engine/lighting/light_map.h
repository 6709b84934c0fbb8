#pragma once

#include <cstdint>

#include "engine/scene/light_record.h"

namespace engine {

// The picture that a light throws onto the scene like a slide projector, read where the control file's
// position stands. Ambient light throws none.
void ReadLightMap(LightRec& light);

void AddToLightMaps(LightRec& light);  // at the end of the frame's list of such lights

}  // namespace engine
