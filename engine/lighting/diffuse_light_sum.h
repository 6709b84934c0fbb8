#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

// The colour of a sample for a ray that gathers indirect light: what its surface scatters and shines, without
// highlights and reflections.
void SumDiffuseLight(ShadingSampleRec& sample);

// Light without a direction. What the surface is to make of ambient light does not change it.
void ShdwAddAmbientLight(ShadingSampleRec& sample, const Color3& color);

}  // namespace engine
