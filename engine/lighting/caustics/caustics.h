#pragma once

#include "engine/scene/shading_sample.h"

// Bright patterns that lights throw through glass, or by mirrors, onto other surfaces.
namespace engine {

// Some light makes caustics, and the frame's groups both throw and catch them.
bool CausticsNeeded();

void BuildCaustics();  // once rays can be traced

// What a surface of this colour shows of it at the sample.
void AddCausticLight(const ShadingSampleRec& sample, const Color3& surface, Color3& color);

}  // namespace engine
