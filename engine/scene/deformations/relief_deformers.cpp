#include <numbers>

#include "engine/runtime/color_math.h"
#include "engine/runtime/lattice_noise.h"
#include "engine/scene/deformations/shape_deformers.h"

// Deformers that raise a relief on a surface across the axis.
namespace engine {

constexpr double kTiny = 1e-7;

// ---- Ripples ----

namespace {

// Packets of waves that spread from the axis, one behind the other. Lengths are shares of the radius, which
// is half the side of the region's cross-section.
struct Ripple {
  double radius, height, front;
  double packet, gap, oscillations;
  double fadeStart, reach;

  // Along the axis, at a distance from it.
  double Offset(double distance) const {
    if (distance >= reach - kTiny) return 0;
    const double behindFront = front - distance;
    if (behindFront <= 0) return 0;
    const double way = std::fmod(behindFront, packet + gap) / packet;
    if (way >= 1) return 0;
    return height * std::sin(2 * std::numbers::pi * oscillations * way) * Fade(distance) * PacketShape(way);
  }

 private:
  double Fade(double distance) const {
    if (distance <= fadeStart) return 1;
    return 1 - SmoothStep((distance - fadeStart) / (reach - fadeStart + kTiny));
  }

  // The first and the last wave of a packet rise and fall softly.
  double PacketShape(double way) const {
    double rise = std::min(way, 1 - way) * oscillations;
    if (way < 0.5 || oscillations < 2) rise *= 2;
    return rise < 1 ? SmoothStep(rise) : 1;
  }
};

}  // namespace

std::unique_ptr<Deformer> MakeRipple(const DeformerHead& head, const DeformerAxis& axis,
                                     const StoredRecord& record) {
  Ripple ripple;
  ripple.oscillations = record.Get<uint32_t>(32);
  ripple.height = record.Get<double>(36);
  ripple.packet = record.Get<double>(44);
  ripple.gap = record.Get<double>(52);
  const double radii[] = {record.Get<double>(60), record.Get<double>(68)};
  ripple.fadeStart = std::min(radii[0], radii[1]);
  ripple.reach = std::max(radii[0], radii[1]);
  if (ripple.height == 0) ripple.height = std::fabs(axis.length);
  ripple.radius = axis.CrossSectionSide() / 2;
  if (head.amount == 0 || ripple.packet < kTiny || ripple.packet + ripple.gap == 0 || ripple.radius < kTiny)
    return nullptr;
  ripple.front = head.amount / ripple.radius;
  return MoveEachPoint(
      [=](Point& point) { point.*axis.along += ripple.Offset(axis.Distance(point) / ripple.radius); });
}

// ---- Noise ----

namespace {

struct Relief {
  Point offset, frequency;
  uint32_t octaves;
  double exponent;

  // The same all along the axis, for which the point's coordinate is 0.
  double Height(Point place) const {
    constexpr uint32_t kFinestOctave = 32;  // finer ones are below the noise's precision
    constexpr double kMean = 0.52;
    double sum = 0, amplitude = 0.5;
    for (uint32_t octave = 0; octave < std::min(octaves, kFinestOctave); ++octave) {
      const double noise =
          LatticeNoise((place.x - offset.x) * frequency.x + 7, (place.y - offset.y) * frequency.y + 11,
                       (place.z - offset.z) * frequency.z + 13);
      sum += (noise - kMean) * amplitude;
      place = {2 * place.x, 2 * place.y, 2 * place.z};
      amplitude /= 2;
    }
    // A negative power of nothing has no height.
    if (exponent == 1 || (exponent < 0 && sum == 0)) return sum;
    return std::copysign(std::pow(std::fabs(sum), exponent), sum);
  }
};

}  // namespace

std::unique_ptr<Deformer> MakeNoise(const DeformerHead& head, const DeformerAxis& axis,
                                    const StoredRecord& record) {
  const double side = axis.CrossSectionSide();
  if (head.amount == 0 || side < kTiny) return nullptr;
  Relief relief;
  relief.octaves = record.Get<uint32_t>(40);
  relief.exponent = record.Get<double>(44);
  relief.offset = record.PointAt(52);
  const Point cells = record.PointAt(76);
  for (const auto coordinate : kCoordinates) {
    double cell = cells.*coordinate;
    if (std::fabs(cell) <= kTiny) cell = cell > 0 ? kTiny : -kTiny;
    relief.frequency.*coordinate = record.Get<double>(32) / side / cell;
  }
  return MoveEachPoint([=, amount = head.amount](Point& point) {
    Point place = point;
    place.*axis.along = 0;
    point.*axis.along += amount * relief.Height(place);
  });
}

}  // namespace engine
