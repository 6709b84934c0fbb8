#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

// Tilts the normal by the heights that the sample's current layer gains over du texels against u, and over
// dv texels along v.
void PerturbBumpNormal(ShadingSampleRec& sample, float du, float dv, float gu, float gv, Vec3& normal);

}  // namespace engine
