#include "engine/lighting/photons/photon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "engine/runtime/color_math.h"
#include "engine/runtime/rounding.h"

namespace engine {

// ---- Directions ----

static uint32_t AngleByte(double angle, double steps) {
  return uint32_t(std::min(TruncateToInt(angle * steps / std::numbers::pi), 255));
}

uint32_t PackDirection(const Vec3& direction) {
  const auto polar = float(std::acos(std::clamp(direction.z, -1.0f, 1.0f)));
  double azimuth = std::atan2(direction.y, direction.x);
  const int32_t turned = TruncateToInt(azimuth * 128 / std::numbers::pi);
  const auto around = uint32_t(std::min(turned < 0 ? turned + 256 : turned, 255));
  return AngleByte(polar, 256) << 24 | around << 16;
}

AngleTables::AngleTables() {
  const auto sine = [](size_t step) { return float(std::sin(double(step % 512) * std::numbers::pi / 256)); };
  const auto angle = [&](size_t step) { return Angle{sine(step + 128), sine(step)}; };
  for (size_t i = 0; i < 256; ++i) {
    polar[i] = angle(i);
    azimuth[i] = angle(2 * i);
  }
}
const AngleTables angleTables;

Vec3 UnpackDirection(uint32_t packed) {
  const auto& [height, width] = angleTables.polar[packed >> 24];
  const auto& [x, y] = angleTables.azimuth[packed >> 16 & 255];
  return {x * width, y * width, height};
}

// ---- Powers ----

constexpr int kExponentBias = 128;

uint32_t PackPower(const Color3& power) {
  const float most = HighestPart(power);
  if (!(most > 0)) return kExponentBias;
  int exponent;
  const float mantissa = std::frexp(most, &exponent);
  const auto byte = [&](float channel) {
    return uint32_t(TruncateToInt(mantissa * (std::max(channel, 0.0f) / most) * 255 + 0.5f));
  };
  return byte(power.red) << 24 | byte(power.green) << 16 | byte(power.blue) << 8 |
         uint32_t(exponent + kExponentBias) % 256;
}

PowerUnits::PowerUnits() {
  for (int i = 1; i < 256; ++i) of[size_t(i)] = std::ldexp(1.0f / 255, i - kExponentBias);
}
const PowerUnits powerUnits;

}  // namespace engine
