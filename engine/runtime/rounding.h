#pragma once

#include <cmath>
#include <cstdint>

#include "common/saturated.h"

// From floating point to integers. What lies outside the range becomes its nearest end, what is no number 0.
namespace engine {

inline int32_t TruncateToInt(double value) { return Saturated<int32_t>(value); }

inline int32_t FloorToInt(double value) { return TruncateToInt(std::floor(value)); }

// The same, but what rounding has left a billionth below an integer counts as that integer.
inline int32_t LenientFloorToInt(double value) {
  return TruncateToInt(value >= 0 ? value : value - 0.999999999);
}

// Halves away from zero.
inline int32_t RoundToInt(double value) { return TruncateToInt(value < 0 ? value - 0.5 : value + 0.5); }

}  // namespace engine
