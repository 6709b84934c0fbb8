#pragma once

#include "engine/scene/light_record.h"

namespace engine {

// The record of a volume or a glow. Parts of it are there when bits of the light's flags say so.
void ReadLightVolume(LightRec& light);
void ReadLightGlow(LightRec& light);

// What clipping rays to the light's cone needs; the cone's cosines and the light's place are known.
void SetConeQuadric(LightRec& light);

}  // namespace engine
