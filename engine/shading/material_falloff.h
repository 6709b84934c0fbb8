#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

void FinishMaterial(ShadingSampleRec& sample);  // tints, and what the viewing angle does to the material
void PremultiplyMaterialOpacity(ShadingSampleRec& sample);
void ApplyTransparencyFalloff(ShadingSampleRec& sample);
float FresnelWeight(ShadingSampleRec& sample);  // of transmitted light; raises the reflectivity

}  // namespace engine
