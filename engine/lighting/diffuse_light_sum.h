#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

// The colour of a sample for a ray that gathers indirect light: what its surface scatters and shines, without
// highlights and reflections.
void SumDiffuseLight(ShadingSampleRec& sample);

// How much of the light that falls on the sample comes back to such a ray.
Color3 ScatteredShare(const ShadingSampleRec& sample);

// Light without a direction. What the surface is to make of ambient light does not change it.
void ShdwAddAmbientLight(ShadingSampleRec& sample, const Color3& color);

}  // namespace engine
