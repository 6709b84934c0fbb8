#include "engine/lighting/photons/photon_window.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/runtime/vector_math.h"

namespace engine {

double PhotonWindow::Distance() const {
  return std::max(width, height) / 2 / std::tan(angle / 2 * std::numbers::pi / 180);
}

static bool IsOpen(const PhotonWindow& window) {
  return window.width > 0 && window.height > 0 && window.angle > 0 && window.angle < 180;
}

double PhotonWindow::SolidAngle() const {
  if (!IsOpen(*this)) return 0;
  const double x = width / 2, y = height / 2, z = Distance();
  Point corner[] = {{x, y, z}, {-x, y, z}, {-x, -y, z}};
  for (Point& towards : corner) PointNormalize(towards);
  // Twice that of the triangle between them.
  const double volume = PointDot(corner[0], Cross(corner[1], corner[2]));
  const double sum =
      1 + PointDot(corner[0], corner[1]) + PointDot(corner[1], corner[2]) + PointDot(corner[2], corner[0]);
  return 4 * std::fabs(std::atan2(volume, sum));
}

double PhotonWindow::OuterCosine() const {
  return std::cos(std::atan(std::hypot(width / 2, height / 2) / Distance()));
}

}  // namespace engine
