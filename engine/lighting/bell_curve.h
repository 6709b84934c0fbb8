#pragma once

#include <algorithm>
#include <cmath>

namespace engine {

// A bell over the square of a distance, as a table: 1 in the middle, 0 at its border.
struct BellCurve {
  static constexpr int kSteps = 10000;
  double values[kSteps + 1];

  BellCurve() {
    constexpr double kSteepness = -1.953;
    for (int i = 0; i <= kSteps; ++i) {
      values[i] = 1 - std::expm1(kSteepness * i / kSteps) / std::expm1(kSteepness);
    }
  }

  // `square` is that of the distance, in squares of the border's. What is no number lies there.
  double At(double square) const { return values[int(std::min(1.0, square) * kSteps)]; }
};

}  // namespace engine
