#pragma once

#include "plugins/curvane/instance.h"

namespace plugins {

// Gives the host the surface that the formulas make, or a line where one of the angles has no steps.
void CurvaneComputeSurface(CurvaneInstance& instance);

}  // namespace plugins
