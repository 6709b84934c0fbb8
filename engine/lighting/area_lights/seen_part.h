#pragma once

#include <numbers>
#include <span>

#include "engine/runtime/math_types.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

// As the solid angle that a surface sees.
constexpr double kHalfSpace = 2 * std::numbers::pi;

// One part of a light (a rectangle's node, a mesh light's facet), as the place that is lit sees it.
struct SeenPart {
  Point direction;  // towards it, of length 1
  double distance = 0;
  double light = 0;   // its share in what the light gives to a surface that faces it
  double weight = 0;  // how much it matters: `light` by brightness and by the slopes of both surfaces
  double cosine = 0;  // between its direction and the normal

  // Finds direction and distance of its middle. False when the light ends before the place.
  bool Find(const LightRec& light, const Point& middle, const Point& place) {
    direction = Difference(middle, place);
    distance = PointLength(direction);
    if (!(distance > 0) || (light.flags & kLightRange && distance >= light.range)) return false;
    PointScale(direction, direction, 1 / distance);
    return true;
  }

  // So near, its middle alone does not tell how much of the view it fills. Looks at all of it, and gives what
  // it shines onto a surface that faces it, with strength 1. 0 when it is seen edge-on.
  double FindNearby(std::span<const Point> corners, const Point& normal, double area, const Point& place);
};

// Lights without a falloff curve end at their range, if they have one. Each part has its share by its area.
double ShareWithoutCurve(const LightRec& light, double area, double distance);

}  // namespace engine
