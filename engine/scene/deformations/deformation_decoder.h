#pragma once

#include <cstdint>
#include <span>

#include "engine/runtime/heaps.h"
#include "engine/scene/deformations/deformation_steps.h"

namespace engine {

// The steps of a stored block, which they may keep looking into, and their memory. Gives a DeformationError.
int32_t DecodeDeformation(std::span<const uint8_t> block, DeformationSteps& steps, MemoryShare& memory);

}  // namespace engine
