#pragma once

#include <cstdint>
#include <span>

#include "engine/scene/deformation_steps.h"

namespace engine {

// The steps of a stored block, which they may keep looking into. Gives a DeformationError.
int32_t DecodeDeformation(std::span<const uint8_t> block, DeformationSteps& steps);

}  // namespace engine
