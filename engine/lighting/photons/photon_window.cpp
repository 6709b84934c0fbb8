#include "engine/lighting/photons/photon_window.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/lighting/area_lights/irradiance.h"

namespace engine {

double PhotonWindow::Distance() const {
  return std::max(width, height) / 2 / std::tan(angle / 2 * std::numbers::pi / 180);
}

static bool IsOpen(const PhotonWindow& window) {
  return window.width > 0 && window.height > 0 && window.angle > 0 && window.angle < 180;
}

double PhotonWindow::SolidAngle() const {
  return IsOpen(*this) ? RectangleSolidAngleOnAxis(width, height, Distance()) : 0;
}

double PhotonWindow::OuterCosine() const {
  return std::cos(std::atan(std::hypot(width / 2, height / 2) / Distance()));
}

}  // namespace engine
