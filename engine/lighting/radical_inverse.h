#pragma once

#include <cstdint>

namespace engine {

// The bits of i mirrored behind the point: the more of these numbers, the more evenly they fill the way from
// 0 to 1.
inline double RadicalInverse(uint64_t i) {
  double inverse = 0;
  for (double share = 0.5; i != 0; i >>= 1, share /= 2) inverse += i & 1 ? share : 0;
  return inverse;
}

}  // namespace engine
