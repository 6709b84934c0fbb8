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

namespace {

struct SineTable {
  std::array<float, 512> at;  // over a whole turn
  SineTable() {
    for (size_t i = 0; i < at.size(); ++i) at[i] = float(std::sin(double(i) * std::numbers::pi / 256));
  }
  float Sine(uint32_t step) const { return at[step & 511]; }
  float Cosine(uint32_t step) const { return at[(step + 128) & 511]; }
};

const SineTable table;

}  // namespace

Vec3 UnpackDirection(uint32_t packed) {
  const uint32_t polar = packed >> 24, azimuth = (packed >> 16 & 255) * 2;
  const float sine = table.Sine(polar);
  return {table.Cosine(azimuth) * sine, table.Sine(azimuth) * sine, table.Cosine(polar)};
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
