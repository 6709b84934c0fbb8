#pragma once

#include "engine/lighting/photons/baked_light.h"

namespace engine {

extern const BakingTarget kFacetBaking;

}  // namespace engine
