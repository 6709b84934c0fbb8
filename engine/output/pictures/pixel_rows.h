#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Turns the pixels of a row, in place, into opaque colour words.
namespace engine {

void CompositeOverBackground(uint32_t* row, int32_t count, ColorARGB background);
void GreyOverBackground(uint32_t* row, int32_t count, uint8_t background);
void DepthToGrey(uint32_t* row, int32_t count, float minimum, float maximum);  // near is light, far is dark

}  // namespace engine
