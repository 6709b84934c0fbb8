#pragma once

#include "engine/scene/light_record.h"

namespace engine {

// The chunks that stand before a light, at the control file's position.
void ReadLightChunks(LightRec& light);

}  // namespace engine
