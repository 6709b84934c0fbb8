#include <cmath>
#include <numbers>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/lighting/photons/photon_source.h"
#include "engine/lighting/radical_inverse.h"
#include "engine/runtime/vector_math.h"

// Photons from balls, discs and rectangles. Their points send the same whole number each, and share
// the power of those that are left over.
namespace engine {

constexpr double kWholeTurn = 2 * std::numbers::pi;

// ---- Balls ----

void EmitFromBall(PhotonSource& source) {
  const LightRec& light = source.light;
  const int64_t points = 4 * light.sampler->nodes.count;
  const int64_t count = points > 0 ? source.settings.count / points : 0;
  if (count == 0) return;
  source.random.state += uint32_t(points);
  const float share = float(source.settings.count) / float(points * count);
  for (int64_t i = 0; i < points && !errors.AbortFlag; ++i) {
    const double turn = (double(i) + 0.5) / double(points) * kWholeTurn;
    const Point outwards = source.axes.Turn(DirectionInCone(kAllAround, i, turn));
    PhotonFan fan{PointAlong(light.position, outwards, light.radius), AxesUpright(outwards)};
    fan.count = double(count);
    fan.start = source.random.Fraction() * kWholeTurn;
    source.Send(fan, light.color * (source.unit * share));
  }
}

// ---- Discs ----

namespace {

// Points all over the square around it.
struct DiscPoints {
  double radius;
  int64_t count;

  Point At(int64_t i) const {
    const double x = (double(i) + 0.5) / double(count), y = RadicalInverse(uint64_t(i));
    return {radius * (2 * x - 1), radius * (2 * y - 1), 0};
  }
  bool IsOnDisc(const Point& point) const { return PointLength(point) <= radius; }
  int64_t CountOnDisc() const {
    int64_t found = 0;
    for (int64_t i = 0; i < count && CheckHostNowAndThen(i); ++i) found += IsOnDisc(At(i));
    return found;
  }
};

}  // namespace

void EmitFromDisc(PhotonSource& source) {
  const LightRec& light = source.light;
  const int64_t nodes = light.sampler->nodes.count;
  const DiscPoints points{light.radius, int64_t(4 * double(nodes) / std::numbers::pi)};
  const int64_t count = nodes > 0 ? source.settings.count / nodes : 0;
  const int64_t sent = count * points.CountOnDisc();
  if (sent == 0) return;
  source.random.state += uint32_t(points.count);
  const float share = float(source.settings.count) / float(sent);
  for (int64_t i = 0; i < points.count && !errors.AbortFlag; ++i) {
    const double start = source.random.Fraction() * kWholeTurn;
    PhotonFan fan{points.At(i), source.axes, light.outerCosine, double(count), start};
    if (!points.IsOnDisc(fan.from)) continue;
    TransformPoint4d(fan.from.x, fan.from.y, fan.from.z, light.transform);
    source.Send(fan, light.color * (source.unit * share));
  }
}

// ---- Rectangles ----

void EmitFromRectangle(PhotonSource& source) {
  constexpr uint32_t kSeed = 2184;
  const LightRec& light = source.light;
  const AreaLightSampler& sampler = *light.sampler;
  const RectangleView view(light);
  source.random.state = kSeed;
  PhotonFan fan{{}, source.axes, sampler.shape->isTwoSided ? kAllAround : kLowest};
  fan.count = double(source.settings.count) / double(sampler.nodes.count);
  fan.first = 1;
  const double sent = std::ceil(fan.count);
  const float unit = sampler.image ? 1 : source.unit;  // texels don't have the light's intensity
  for (const AreaLightNode& node : sampler.nodes) {
    if (errors.AbortFlag) return;
    fan.from = view.At(node.x, node.y);
    fan.start = source.random.Fraction();
    // Nodes may differ in size: those that follow a picture, and those that something hides in part.
    const double size = node.Area() * double(sampler.nodes.count) / sampler.emittingArea;
    source.Send(fan, node.color * float(unit * size * fan.count / sent),
                [&](const Point& towards) { return VisibleStrength(view.Lobe(source.axes.Turn(towards))); });
    fan.first += int64_t(sent);
  }
}

}  // namespace engine
