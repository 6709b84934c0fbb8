#pragma once

#include "engine/scene/light_record.h"

// Parts of a light that its flags announce.
namespace engine {

// Those between the light's colour and its lens flare, in their order.
void ReadLightParts(LightRec& light);

void ReadLensFlare(LightRec& light);  // once it is known what else of the light shows

}  // namespace engine
