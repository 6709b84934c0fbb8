#include "engine/lighting/indirect_light/light_sharing.h"

#include <numbers>

#include "engine/runtime/color_math.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- The frame's settings ----

// Normals turn evenly from one side of the cone to the other; the entries in between lie on straight lines.
static void TabulateTurning(double halfCone, double (&table)[SharingTables::kSteps + 1]) {
  constexpr int kSteps = SharingTables::kSteps;
  const double sine = std::sin(halfCone);
  table[0] = 1;
  for (int step = 1, last = 0; step <= kSteps; ++step) {
    const double turned = double(step) / kSteps;
    const double place = (sine - std::sin(halfCone - 2 * halfCone * turned)) * kSteps / (2 * sine);
    const int entry = std::min(int(place), kSteps);
    if (entry <= last) continue;
    const double before = table[last], value = SmoothStep(1 - turned);
    for (int i = last + 1; i <= entry; ++i) {
      table[i] = before + (value - before) * (i - last) / (entry - last);
    }
    last = entry;
  }
  table[kSteps] = 0;
}

bool GillBuildFalloffTables() {
  constexpr double kDegree = std::numbers::pi / 180;
  const GiSettings& settings = gi.settings;
  const double tolerance = settings.normalTolerance * kDegree, halfCone = settings.coneAngle * kDegree / 2;
  const double noise = settings.directions > 0 ? 1.53 / std::sqrt(settings.directions) : 0.1;
  auto* tables = EngineNew<SharingTables>();
  lightSharing = {.leastAlikeness = std::cos(tolerance) + 1 - std::sin(tolerance / 2),
                  .coneSine = std::sin(halfCone),
                  .colorTolerance = float(noise / settings.colorPrecision),
                  .leastWeight = settings.interpolationThreshold + 1,
                  .tables = tables};
  if (tables) TabulateTurning(halfCone, tables->turning);
  return tables;
}

// ---- Two places ----

// Light passes neither from one group to another, nor over a bend, nor over a step along a's normal.
float GillSampleWeight(const GiSpot& a, const GiSpot& b) {
  constexpr double kSamePlace = 1e-5;  // square of a distance
  const double least = lightSharing.leastAlikeness;
  if (a.facet->group != b.facet->group) return 0;
  const Point normal = PointFromVec3(a.normal);
  double alikeness = PointDot(normal, PointFromVec3(b.normal)) + 1;
  if (alikeness < least) return 0;
  const Point way = Difference(a.position, b.position);
  const double square = PointDot(way, way);
  if (square > kSamePlace) {
    const double rise = PointDot(way, normal);
    alikeness -= 1 - lightSharing.tables->offset.At(rise * rise / square);
    if (alikeness < least) return 0;
  }
  return float((alikeness - least) / (2 - least));
}

// ---- Two normals at one place ----

// Where a surface is turned from the one that looked around, it sees only a part of the same surroundings.
static double ShareOfSurroundings(double cosine) {
  const double sine = lightSharing.coneSine;
  if (cosine >= sine) return 1;
  return lightSharing.tables->turning[int((sine - cosine) * SharingTables::kSteps / (2 * sine))];
}

// Light that comes from one side falls on it at another angle. What is spread evenly doesn't change.
static double ShareOfDirected(const GiSpot& spot, const Vec3& direction, const Vec3& normal, double cosine) {
  constexpr double kSpread = 1e-5, kFlattest = 0.1;
  const double directed = PointLength(PointFromVec3(direction));
  if (directed <= kSpread) return 1;
  const double height = Vec3Dot(direction, normal);
  double share = height <= 0 ? 0 : height / std::max<double>(Vec3Dot(direction, spot.normal), kFlattest);
  if (cosine > 0.5) share += (share * share - share) * SmoothStep((cosine - 0.5) * 2);
  return share + (1 - directed) * (1 - share);
}

float GillDirectionalFalloff(const GiSpot& spot, const Vec3& lightDirection, const Vec3& normal) {
  const double cosine = Vec3Dot(spot.normal, normal);
  if (!(cosine > -lightSharing.coneSine)) return 0;
  return float(ShareOfSurroundings(cosine) * ShareOfDirected(spot, lightDirection, normal, cosine));
}

}  // namespace engine
