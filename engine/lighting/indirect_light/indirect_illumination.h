#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

// Adds what global illumination gives to the sample. False when the sample shows instead that its place has
// looked around, and wants no more light.
bool GillAddIrradiance(ShadingSampleRec& sample);

}  // namespace engine
