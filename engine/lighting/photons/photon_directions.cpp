#include "engine/lighting/photons/photon_directions.h"

#include <cmath>

#include "engine/lighting/radical_inverse.h"

namespace engine {

Axes AxesAround(RandomSteps& random, Point normal) {
  constexpr double kShortest = 1e-5;
  Normalize3d(normal.x, normal.y, normal.z);
  Point across;
  do {
    const double z = random.Offset(), y = random.Offset(), x = random.Offset();
    PointCross(across, {x, y, z}, normal);
  } while (PointLength(across) < kShortest);
  PointSetLength(across, 1);
  return {Cross(across, normal), across, normal};
}

Point DirectionInCone(double leastCosine, int64_t i, double turn) {
  const double cosine = leastCosine + (1 - leastCosine) * RadicalInverse(uint64_t(i));
  const double sine = std::sqrt(1 - cosine * cosine);
  return {std::cos(turn) * sine, std::sin(turn) * sine, cosine};
}

Point ScatteredDirection(RandomSteps& random, const Vec3& normal) {
  const Axes axes = AxesAround(random, PointFromVec3(normal));
  const double square = random.Fraction();
  return axes.Turn({0, std::sqrt(1 - square), std::sqrt(square)});
}

}  // namespace engine
