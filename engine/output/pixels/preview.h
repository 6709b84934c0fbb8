#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// Shows a finished band in the host's preview.
void UpdatePreviewRows(const uint32_t* const* rows, const Rect& band);

}  // namespace engine
