#include "engine/lighting/visible_light/volume_geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/runtime/vector_math.h"

namespace engine {

// A share that is far more than rounding changes: short cuts keep that far from where they end.
constexpr double kRounding = 1e-5;

static bool Narrow(VolumeRange& range, double from, double to) {
  range = {std::max(range.from, from), std::min(range.to, to)};
  return range.from <= range.to;
}

// Of such a range nothing is cut by a convex shape that holds both ends.
static bool IsBetweenEnds(const VolumeRange& range) {
  return 0 <= range.from && range.from <= range.to && range.to <= 1;
}

static bool IsWellWithin(const Point& center, double radius, const Point& point) {
  const Point way = Difference(point, center);
  return PointDot(way, way) < radius * radius * (1 - kRounding);
}

// ---- Segments ----

double VolumeSegmentDistance(const Point& point, const VolumeSegment& segment) {
  const Point way = Difference(segment.to, segment.from);
  const double square = PointDot(way, way);
  const double nearest = square > 0 ? PointDot(Difference(point, segment.from), way) / square : 0;
  return PointLength(Difference(point, VolumePointAt(segment, std::clamp(nearest, 0.0, 1.0))));
}

bool VolumeEndsWithin(const Point& center, double radius, const VolumeSegment& segment) {
  return radius > 0 &&
         (IsWellWithin(center, radius, segment.from) | IsWellWithin(center, radius, segment.to));
}

bool VolumeClipValue(double from, double to, double lowest, double highest, VolumeRange& range) {
  const auto isInside = [=](double value) { return value >= lowest && value <= highest; };
  if (from == to) return isInside(from);
  if (IsBetweenEnds(range) && isInside(from) && isInside(to)) return true;
  double enters = (lowest - from) / (to - from), leaves = (highest - from) / (to - from);
  if (enters > leaves) std::swap(enters, leaves);
  return Narrow(range, enters, leaves);
}

// ---- Sphere ----

bool VolumeClipSphere(const Point& center, double radius, const VolumeSegment& ray, VolumeRange& range) {
  if (IsBetweenEnds(range) && IsWellWithin(center, radius, ray.from) && IsWellWithin(center, radius, ray.to))
    return true;
  const Point start = Difference(ray.from, center), way = Difference(ray.to, ray.from);
  const double length = PointLength(way);
  const double toMiddle = -PointDot(start, way) / length;  // of the chord
  const double square = radius * radius - (PointDot(start, start) - toMiddle * toMiddle);
  if (!(square >= 0)) return false;
  const double half = std::sqrt(square);
  return Narrow(range, (toMiddle - half) / length, (toMiddle + half) / length);
}

// ---- Cone ----

// The cone's quadratic form is positive for directions inside the cone and inside its mirror image.
static double ConeQuadric(const LightRec& light, const Point& a, const Point& b) {
  const Matrix3f& m = light.coneQuadric;
  const auto row = [&](int i) { return m[i][0] * b.x + m[i][1] * b.y + m[i][2] * b.z; };
  return a.x * row(0) + a.y * row(1) + a.z * row(2);
}

// How far a vector reaches along the cone's axis: positive on the lit side of its apex.
static double AlongAxis(const LightRec& light, const Point& vector) {
  return -PointDot(light.direction, vector);
}

// Where a line meets the cone, solving a t² + 2 b t + c = 0. Written so that nothing cancels: along the
// cone's own surface a is 0, and one of the two lies at infinity.
static bool VolumeConeRoots(double a, double b, double c, VolumeRange& roots) {
  const double discriminant = b * b - a * c;
  if (discriminant < -1e-9 * b * b) return false;
  const double sum = -(b + std::copysign(std::sqrt(std::max(discriminant, 0.0)), b));
  if (sum == 0) return false;
  const auto [first, second] = std::minmax({c / sum, sum / a});
  roots = {first, second};
  return true;
}

[[gnu::flatten]] bool VolumeClipCone(const LightRec& light, const VolumeSegment& ray, VolumeRange& range) {
  constexpr double kEndless = std::numeric_limits<double>::infinity();
  const Point start = Difference(ray.from, light.position), way = Difference(ray.to, ray.from);
  const double a = ConeQuadric(light, way, way) + 0.0;  // never -0
  VolumeRange roots;
  if (!VolumeConeRoots(a, ConeQuadric(light, start, way), ConeQuadric(light, start, start), roots))
    return false;
  // A line that is steep enough comes in once and stays.
  const double rise = AlongAxis(light, way);
  if (a >= 0) return rise > 0 ? Narrow(range, roots.to, kEndless) : Narrow(range, -kEndless, roots.from);
  const double middle = (roots.from + roots.to) / 2;
  return AlongAxis(light, start) + middle * rise > light.coneNearDistance &&
         Narrow(range, roots.from, roots.to);
}

bool VolumeEntersInnerCone(const LightRec& light, const VolumeSegment& segment) {
  const double cosine = std::max({light.innerCosine, light.outerCosine, 0.0f}) + kRounding;
  const auto isInside = [&](const Point& point) {
    const Point way = Difference(point, light.position);
    const double height = AlongAxis(light, way);
    return height * std::fabs(height) > cosine * cosine * PointDot(way, way);
  };
  return isInside(segment.from) | isInside(VolumePointAt(segment, 0.5)) | isInside(segment.to);
}

float VolumeConeCosine(const LightRec& light, const VolumeSegment& segment) {
  const Point start = Difference(segment.from, light.position), way = Difference(segment.to, segment.from);
  const auto cosineAt = [&](double place) {
    const Point point = {start.x + way.x * place, start.y + way.y * place, start.z + way.z * place};
    const double square = PointDot(point, point);
    return square > light.coneNearDistance ? AlongAxis(light, point) / std::sqrt(square) : 1;
  };
  // Where the cosine is stationary along the line.
  const double height = AlongAxis(light, start), rise = AlongAxis(light, way);
  const double along = PointDot(start, way);
  const double divisor = height * PointDot(way, way) - rise * along;
  const double place = divisor != 0 ? (rise * PointDot(start, start) - height * along) / divisor : 0;
  return float(std::max({cosineAt(0), cosineAt(std::clamp(place, 0.0, 1.0)), cosineAt(1)}));
}

}  // namespace engine
