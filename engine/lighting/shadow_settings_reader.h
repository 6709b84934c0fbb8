#pragma once

#include "engine/scene/light_record.h"

namespace engine {

// The light's shadow record in the control file. It is dropped, and the light's flag with it, where the frame
// has no shadow buffers or the light is ambient.
void ReadShadowSettings(LightRec& light);

}  // namespace engine
