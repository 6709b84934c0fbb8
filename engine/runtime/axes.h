#pragma once

#include "engine/runtime/vector_math.h"

namespace engine {

// Three directions across each other.
struct Axes {
  Point x, y, z;

  // From these axes to those of the scene.
  Point Turn(const Point& local) const {
    return {local.x * x.x + local.y * y.x + local.z * z.x, local.x * x.y + local.y * y.y + local.z * z.y,
            local.x * x.z + local.y * y.z + local.z * z.z};
  }
};

// Of length 1, whatever the scale.
inline Axes AxesOf(const Matrix4d& transform) {
  const auto axis = [&](int row) {
    Point direction{transform[row][0], transform[row][1], transform[row][2]};
    Normalize3d(direction.x, direction.y, direction.z);
    return direction;
  };
  return {axis(0), axis(1), axis(2)};
}

// Turned from those of the scene as little as they can be.
inline Axes AxesUpright(const Point& z) {
  constexpr double kUpright = 1e-9;
  if (z.x * z.x + z.y * z.y < kUpright) {
    const double side = std::copysign(1, z.z);
    return {{side, 0, 0}, {0, side, 0}, {0, 0, side}};
  }
  const double share = 1 / (1 + z.z), across = -share * z.x * z.y;
  return {{1 - share * z.x * z.x, across, -z.x}, {across, 1 - share * z.y * z.y, -z.y}, z};
}

}  // namespace engine
