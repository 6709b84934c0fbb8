#include "engine/lighting/area_lights/seen_part.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/irradiance.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

double SeenPart::FindNearby(std::span<const Point> corners, const Point& normal, double area,
                            const Point& place) {
  constexpr double kEdgeOn = 1e-6;
  Point most;
  const double strength = PolygonIrradianceVector(corners, place, most);
  if (!(strength > 0)) return 0;
  PointScale(direction, most, PointDot(most, direction) < 0 ? -1 : 1);
  distance = std::sqrt(std::max(std::fabs(PointDot(normal, direction)), kEdgeOn) * area / strength);
  return strength;
}

double ShareWithoutCurve(const LightRec& light, double area, double distance) {
  const double share = area / light.sampler->emittingArea;
  return light.flags & kLightRange ? share * (1 - distance / light.range) : share;
}

}  // namespace engine
