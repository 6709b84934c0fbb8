#include "engine/lighting/caustics/light_lattice.h"

#include <limits>

#include "engine/scene/record_stores.h"

namespace engine {

using std::numbers::pi;

// ---- The group ----

template <class Visit>
static void ForEachPlace(const GroupRec& group, Visit visit) {
  ForEachRecord<VertexRec>(group.vertices, [&](const VertexRec& vertex) {
    visit(vertex.InSpace());
    return true;
  });
}

struct Extent {
  double least = std::numeric_limits<double>::max(), most = std::numeric_limits<double>::lowest();
  void Include(double value) {
    least = std::min(least, value);
    most = std::max(most, value);
  }
  double Middle() const { return (least + most) / 2; }
};

// ---- Parallel light ----

ParallelLattice::ParallelLattice(const LightRec& light, const GroupRec& group, double spacing)
    : space(light), spacing(spacing) {
  Extent x, y, z;
  ForEachPlace(group, [&](const Point& place) {
    const Point offset = Difference(place, space.origin);
    x.Include(PointDot(offset, space.x));
    y.Include(PointDot(offset, space.y));
    z.Include(PointDot(offset, space.z));
  });
  firstColumn = std::floor(x.least / spacing), lastColumn = std::floor(x.most / spacing);
  firstRow = std::floor(y.least / spacing), lastRow = std::floor(y.most / spacing);
  nearest = z.least, farthest = z.most;
}

// ---- Light from one place ----

struct Ball {
  Point middle;
  double radius = 0;
};

static Ball BallAround(const GroupRec& group) {
  Extent x, y, z;
  ForEachPlace(group, [&](const Point& place) {
    x.Include(place.x);
    y.Include(place.y);
    z.Include(place.z);
  });
  Ball ball{{x.Middle(), y.Middle(), z.Middle()}};
  ForEachPlace(group, [&](const Point& place) {
    ball.radius = std::max(ball.radius, PointDistance(place, ball.middle));
  });
  return ball;
}

// At which the rays have their spacing. A shade around its lamp begins where its surface does.
static double DistanceOf(const LightRec& light, const GroupRec& group) {
  constexpr float kLeastGiven = 0.0001f;
  if (light.causticDistance >= kLeastGiven) return light.causticDistance;
  const double* place = group.transform.m[3];
  double nearest = std::numeric_limits<double>::max();
  ForEachPlace(group, [&](const Point& vertex) {
    nearest = std::min(nearest, PointDistance(vertex, light.position));
  });
  return std::max(PointDistance({place[0], place[1], place[2]}, light.position), nearest);
}

static double AngleOf(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }

SphericalLattice::SphericalLattice(const LightRec& light, const GroupRec& group, double spacing)
    : space(light),
      step(2 * std::asin(std::min(spacing / 2 / DistanceOf(light, group), 1.0))),
      cone(light.flags & kLightSpot ? AngleOf(light.outerCosine) : pi) {
  const Ball ball = BallAround(group);
  Point towards = Difference(ball.middle, space.origin);
  const double distance = PointLength(towards);
  width = distance > ball.radius ? std::asin(ball.radius / distance) : pi;
  Normalize3d(towards.x, towards.y, towards.z);
  middle = AngleOf(PointDot(towards, space.z));
  azimuth = std::atan2(PointDot(towards, space.y), PointDot(towards, space.x));
}

SphericalLattice::Arc SphericalLattice::ArcOf(int64_t ring) const {
  constexpr double kLeastSine = 1e-6;
  const double angle = (double(ring) + 0.5) * step;
  Arc arc = {.sine = std::sin(angle), .cosine = std::cos(angle)};
  const double count = std::max(std::floor(2 * pi * std::max(arc.sine, kLeastSine) / step), 1.0);
  arc.step = 2 * pi / count;
  arc.start = arc.step * (12345u - uint32_t(ring) * 999610905u) * 0x1p-32;

  // By the law of cosines on the sphere. Below -1 the whole ring lies in the cone around the group.
  const double cosine = (std::cos(width) - arc.cosine * std::cos(middle)) / (arc.sine * std::sin(middle));
  if (width >= pi || !(cosine > -1)) {
    arc.last = count - 1;
    return arc;
  }
  const double half = AngleOf(cosine);
  arc.first = std::ceil((azimuth - half - arc.start) / arc.step);
  arc.last = std::min(std::floor((azimuth + half - arc.start) / arc.step), arc.first + count - 1);
  return arc;
}

}  // namespace engine
