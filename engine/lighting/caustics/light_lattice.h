#pragma once

#include <cmath>
#include <numbers>

#include "engine/lighting/caustics/group_balls.h"
#include "engine/lighting/caustics/number_spans.h"
#include "engine/runtime/axes.h"
#include "engine/runtime/random_numbers.h"
#include "engine/scene/light_record.h"

// Rays that a light sends evenly to a group. The same ones in each frame, however the camera sees them.
namespace engine {

struct LatticePlace {
  double x, y;
};

// Somewhere in a square of the lattice, so that no pattern shows.
inline LatticePlace PlaceInSquare(int64_t column, int64_t row) {
  RandomSteps steps{uint32_t(row) * 1222608929u - uint32_t(column) * 984421561u + 12345u};
  const double x = double(column) + 0.5 + int32_t(steps.state) * 0x1p-32;
  return {x, double(row) + 0.5 + steps.Offset() / 2};
}

struct LightSpace : Axes {
  Point origin;
  explicit LightSpace(const LightRec& light) : Axes(AxesOf(light.transform)), origin(light.position) {}
  Point At(double u, double v) const { return PointAlong(PointAlong(origin, x, u), y, v); }
  Point Of(const Point& place) const {
    const Point offset = Difference(place, origin);
    return {PointDot(offset, x), PointDot(offset, y), PointDot(offset, z)};
  }
};

// Across the way of parallel light, one ray in each square. What lies behind the light is lit towards it.
class ParallelLattice {
 public:
  ParallelLattice(const LightRec& light, const GroupRec& group, double spacing);

  // About how many rays there are; infinity when they can't even be numbered, and ForEachRay() has none.
  double Count() const;

  // visit(from, direction) says whether to go on.
  template <class Visit>
  void ForEachRay(Visit visit) const {
    const Point backwards = Difference({}, space.z);
    NumberSpans rows, columns;
    FindRows(rows);
    rows.ForEach([&](int64_t row) {
      FindColumns(row, columns);
      return columns.ForEach([&](int64_t column) {
        const LatticePlace place = PlaceInSquare(column, row);
        const Point from = space.At(place.x * spacing, place.y * spacing);
        return (farthest < 0 || visit(from, space.z)) && (nearest >= 0 || visit(from, backwards));
      });
    });
  }

 private:
  void FindRows(NumberSpans& rows) const;
  void FindColumns(int64_t row, NumberSpans& columns) const;

  LightSpace space;
  double spacing;
  double firstColumn, lastColumn, firstRow, lastRow;
  double nearest, farthest;  // of the group, along the light
  std::vector<Ball> balls;   // that hold it, in the light's space
};

// Around a light in the scene, in rings about its axis. Only those rays that may meet the group.
class SphericalLattice {
 public:
  SphericalLattice(const LightRec& light, const GroupRec& group, double spacing);

  double Count() const;  // as above

  template <class Visit>
  void ForEachRay(Visit visit) const {
    NumberSpans rings, rays;
    FindRings(rings);
    rings.ForEach([&](int64_t number) {
      const Ring ring = RingOf(number);
      FindRays(number, ring, rays);
      return rays.ForEach([&](int64_t i) {
        const double azimuth = ring.start + double(i) * ring.step;
        const Point across = PointAlong(PointAlong({}, space.x, ring.sine * std::cos(azimuth)), space.y,
                                        ring.sine * std::sin(azimuth));
        return visit(space.origin, PointAlong(across, space.z, ring.cosine));
      });
    });
  }

 private:
  // All angles are in radians.
  struct Cone {
    double middle, azimuth;  // its angle to the axis, and to its own side
    double width;
  };
  struct Ring {
    double sine, cosine;  // of its angle to the axis
    double count;         // of rays, from `start` on
    double start, step;
  };
  Cone ConeAround(const Ball& ball) const;
  Ring RingOf(int64_t number) const;
  NumberSpan RingsIn(const Cone& cone) const;
  NumberSpan RingsAround(const Cone& part) const;  // with one more on each side, for rounding
  static NumberSpan RaysIn(const Ring& ring, const Cone& cone);
  void FindRings(NumberSpans& rings) const;
  void FindRays(int64_t number, const Ring& ring, NumberSpans& rays) const;

  LightSpace space;
  double step;              // between two rings
  double shine;             // the width of the light's own cone
  Cone whole;               // around the group,
  std::vector<Cone> parts;  // and around what it consists of
};

}  // namespace engine
