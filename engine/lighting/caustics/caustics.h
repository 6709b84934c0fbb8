#pragma once

#include "engine/scene/shading_sample.h"

// Bright patterns that lights throw through glass, or by mirrors, onto other surfaces.
namespace engine {

// Some light makes caustics, and the frame's groups both throw and catch them.
bool CausticsNeeded();

void BuildCaustics();  // once rays can be traced

// What falls on the sample, whose group has caustic maps.
Color3 CausticLight(const ShadingSampleRec& sample);

}  // namespace engine
