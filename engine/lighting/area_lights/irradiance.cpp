#include "engine/lighting/area_lights/irradiance.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/runtime/vector_math.h"

namespace engine {

double RectangleSolidAngleOnAxis(double width, double height, double distance) {
  if (distance <= 0) return 2 * std::numbers::pi;
  const double toCorner = std::sqrt(4 * distance * distance + width * width + height * height);
  return 4 * std::atan(width * height / (2 * distance * toCorner));
}

// Half the sum of the edges' normals, each as long as the angle under which the edge is seen.
double PolygonIrradianceVector(std::span<const Point> corners, const Point& place, Point& direction) {
  const auto towards = [&](const Point& corner) {
    Point way;
    PointSetLength(PointSubtract(way, corner, place), 1);
    return way;
  };
  Point sum, start = towards(corners.back());
  for (const Point& corner : corners) {
    const Point end = towards(corner);
    Point edge;
    PointCross(edge, end, start);
    PointSetLength(edge, std::acos(std::clamp(PointDot(start, end), -1.0, 1.0)));
    sum = {sum.x + edge.x, sum.y + edge.y, sum.z + edge.z};
    start = end;
  }
  const double length = PointLength(sum);
  if (length > 0) PointScale(direction, sum, 1 / length);
  return length / 2;
}

}  // namespace engine
