#pragma once

#include <cstdint>

namespace engine {

// Even numbers from a state that each place, light or facet has for itself.
struct RandomSteps {
  uint32_t state;

  uint32_t Step() { return state = state * 1103515245u + 12345u; }
  double Fraction() { return Step() * 0x1p-32; }         // from 0 to 1
  double Offset() { return int32_t(Step()) * 0x1p-31; }  // from -1 to 1
};

}  // namespace engine
