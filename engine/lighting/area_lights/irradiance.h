#pragma once

#include <span>

#include "engine/runtime/math_types.h"

// How surfaces that shine evenly look from the place that they light.
namespace engine {

// From a place in front of the middle.
double RectangleSolidAngleOnAxis(double width, double height, double distance);

// What a polygon that shines with strength 1 gives to a surface that faces `direction`, where it gives most.
// 0, without a direction, when the place lies in the polygon's plane.
double PolygonIrradianceVector(std::span<const Point> corners, const Point& place, Point& direction);

}  // namespace engine
