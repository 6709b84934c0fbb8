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

// The bits of i mirrored behind the point: the more of these numbers, the more evenly they fill the way from
// 0 to 1.
inline double RadicalInverse(uint64_t i) {
  double inverse = 0;
  for (double share = 0.5; i != 0; i >>= 1, share /= 2) inverse += i & 1 ? share : 0;
  return inverse;
}

}  // namespace engine
