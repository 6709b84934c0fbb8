#include "engine/lighting/caustics/light_lattice.h"

#include <algorithm>
#include <limits>

#include "common/saturated.h"
#include "engine/raytracing/tree/space_box.h"
#include "engine/scene/record_stores.h"

namespace engine {

using std::numbers::pi;

// From there on a double no longer tells each whole number from the next.
constexpr double kMostNumbers = 0x1p52;
constexpr double kUncountable = std::numeric_limits<double>::infinity();

static int64_t WholeNumber(double number) {
  return Saturated<int64_t>(std::clamp(number, -kMostNumbers, kMostNumbers));
}

// ---- Parallel light ----

ParallelLattice::ParallelLattice(const LightRec& light, const GroupRec& group, double spacing)
    : space(light), spacing(spacing), balls(BallsAround(group)) {
  SpaceBox box;
  ForEachRecord<VertexRec>(group.vertices, [&](const VertexRec& vertex) {
    box.Include(space.Of(vertex.InSpace()));
    return true;
  });
  firstColumn = std::floor(box.minimum.x / spacing), lastColumn = std::floor(box.maximum.x / spacing);
  firstRow = std::floor(box.minimum.y / spacing), lastRow = std::floor(box.maximum.y / spacing);
  nearest = box.minimum.z, farthest = box.maximum.z;
  for (Ball& ball : balls) ball.middle = space.Of(ball.middle);
}

double ParallelLattice::Count() const {
  const double farthestNumber =
      std::max({std::fabs(firstColumn), std::fabs(lastColumn), std::fabs(firstRow), std::fabs(lastRow)});
  if (!(farthestNumber < kMostNumbers)) return kUncountable;
  const int sides = nearest < 0 && farthest >= 0 ? 2 : 1;
  double count = 0;
  for (const Ball& ball : balls) count += std::pow(2 * ball.radius / spacing + 1, 2);
  return std::min((lastColumn - firstColumn + 1) * (lastRow - firstRow + 1), count) * sides;
}

// The squares that a ball may reach into. Where the rays lie in them doesn't matter then.
static NumberSpan SquaresOf(double middle, double radius, double spacing) {
  return {WholeNumber(std::floor((middle - radius) / spacing)),
          WholeNumber(std::floor((middle + radius) / spacing))};
}

void ParallelLattice::FindRows(NumberSpans& rows) const {
  if (Count() == kUncountable) return;
  rows.Clear({WholeNumber(firstRow), WholeNumber(lastRow)});
  for (const Ball& ball : balls) rows.Add(SquaresOf(ball.middle.y, ball.radius, spacing));
}

void ParallelLattice::FindColumns(int64_t row, NumberSpans& columns) const {
  columns.Clear({WholeNumber(firstColumn), WholeNumber(lastColumn)});
  for (const Ball& ball : balls) {
    const NumberSpan rows = SquaresOf(ball.middle.y, ball.radius, spacing);
    if (row >= rows.first && row <= rows.last) {
      columns.Add(SquaresOf(ball.middle.x, ball.radius, spacing));
    }
  }
}

// ---- Light from one place ----

// At which the rays have their spacing. A shade around its lamp has the lamp's own place.
static double DistanceOf(const LightRec& light, const GroupRec& group) {
  constexpr float kLeast = 0.0001f;
  if (light.causticDistance >= kLeast) return light.causticDistance;
  const double* place = group.transform.m[3];
  const double distance = PointDistance({place[0], place[1], place[2]}, light.position);
  return distance >= kLeast ? distance : DistanceToSurface(group, light.position);
}

static double AngleOf(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }

SphericalLattice::SphericalLattice(const LightRec& light, const GroupRec& group, double spacing)
    : space(light),
      step(2 * std::asin(std::min(spacing / 2 / DistanceOf(light, group), 1.0))),
      shine(light.flags & kLightSpot ? AngleOf(light.outerCosine) : pi),
      whole(ConeAround(BallAround(group))) {
  for (const Ball& ball : BallsAround(group)) parts.push_back(ConeAround(ball));
}

SphericalLattice::Cone SphericalLattice::ConeAround(const Ball& ball) const {
  Point towards = Difference(ball.middle, space.origin);
  const double distance = PointLength(towards);
  const double width = distance > ball.radius ? std::asin(ball.radius / distance) : pi;
  Normalize3d(towards.x, towards.y, towards.z);
  return {AngleOf(PointDot(towards, space.z)),
          std::atan2(PointDot(towards, space.y), PointDot(towards, space.x)), width};
}

// By the cosine, a narrow cone would have no area.
static double RaysInCone(double width, double step) {
  const double sine = std::sin(width / 2);
  return 4 * pi * sine * sine / (step * step);
}

double SphericalLattice::Count() const {
  if (!(2 * pi / step < kMostNumbers)) return kUncountable;
  double count = 0;
  for (const Cone& part : parts) count += RaysInCone(part.width, step);
  return std::min(RaysInCone(std::min(whole.width, shine), step), count);
}

SphericalLattice::Ring SphericalLattice::RingOf(int64_t number) const {
  constexpr double kLeastSine = 1e-6;
  const double angle = (double(number) + 0.5) * step;
  const double sine = std::sin(angle);
  const double count = std::max(std::floor(2 * pi * std::max(sine, kLeastSine) / step), 1.0);
  const double between = 2 * pi / count;
  return {.sine = sine,
          .cosine = std::cos(angle),
          .count = count,
          .start = between * (12345u - uint32_t(number) * 999610905u) * 0x1p-32,
          .step = between};
}

NumberSpan SphericalLattice::RingsIn(const Cone& cone) const {
  const double first = std::max(std::ceil((cone.middle - cone.width) / step - 0.5), 0.0),
               last = std::floor(std::min({cone.middle + cone.width, shine, pi}) / step - 0.5);
  return {WholeNumber(first), WholeNumber(last)};
}

NumberSpan SphericalLattice::RingsAround(const Cone& part) const {
  const NumberSpan rings = RingsIn(part);
  return {rings.first - 1, rings.last + 1};
}

// By the law of cosines on the sphere. Below -1 the whole ring lies in the cone, above 1 nothing of it does.
NumberSpan SphericalLattice::RaysIn(const Ring& ring, const Cone& cone) {
  const NumberSpan all{0, int64_t(ring.count) - 1};
  const double cosine =
      (std::cos(cone.width) - ring.cosine * std::cos(cone.middle)) / (ring.sine * std::sin(cone.middle));
  if (cone.width >= pi || !(cosine > -1)) return all;
  const double half = AngleOf(cosine);
  const double first = std::ceil((cone.azimuth - half - ring.start) / ring.step);
  const double last = std::floor((cone.azimuth + half - ring.start) / ring.step);
  return {WholeNumber(first), WholeNumber(std::min(last, first + ring.count - 1))};
}

void SphericalLattice::FindRings(NumberSpans& rings) const {
  if (Count() == kUncountable) return;
  rings.Clear(RingsIn(whole));
  for (const Cone& part : parts) rings.Add(RingsAround(part));
}

void SphericalLattice::FindRays(int64_t number, const Ring& ring, NumberSpans& rays) const {
  const NumberSpan all = RaysIn(ring, whole);
  const auto turn = int64_t(ring.count);
  rays.Clear(all);
  for (const Cone& part : parts) {
    const NumberSpan rings = RingsAround(part);
    if (number < rings.first || number > rings.last) continue;
    NumberSpan its = RaysIn(ring, part);
    // One more on each side, for rounding. Numbers go round with the ring.
    its = {its.first - 1, its.last + 1};
    its.last = std::min(its.last, its.first + turn - 1);
    const int64_t turns = (all.first - its.last) / turn - 1;
    for (its = {its.first + turns * turn, its.last + turns * turn}; its.first <= all.last;
         its = {its.first + turn, its.last + turn}) {
      rays.Add(its);
    }
  }
}

}  // namespace engine
