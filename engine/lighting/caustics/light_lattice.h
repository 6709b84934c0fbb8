#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/lighting/area_lights/random_steps.h"
#include "engine/lighting/axes.h"
#include "engine/scene/group_records.h"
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
};

// Across the way of parallel light, one ray in each square. What lies behind the light is lit towards it.
class ParallelLattice {
 public:
  ParallelLattice(const LightRec& light, const GroupRec& group, double spacing);

  double Count() const {
    const int sides = nearest < 0 && farthest >= 0 ? 2 : 1;
    return (lastColumn - firstColumn + 1) * (lastRow - firstRow + 1) * sides;
  }

  // visit(from, direction) says whether to go on.
  template <class Visit>
  void ForEachRay(Visit visit) const {
    const Point backwards = Difference({}, space.z);
    for (auto row = int64_t(firstRow); row <= int64_t(lastRow); ++row) {
      for (auto column = int64_t(firstColumn); column <= int64_t(lastColumn); ++column) {
        const LatticePlace place = PlaceInSquare(column, row);
        const Point from = space.At(place.x * spacing, place.y * spacing);
        if (farthest >= 0 && !visit(from, space.z)) return;
        if (nearest < 0 && !visit(from, backwards)) return;
      }
    }
  }

 private:
  LightSpace space;
  double spacing;
  double firstColumn, lastColumn, firstRow, lastRow;
  double nearest, farthest;  // of the group, along the light
};

// Around a light in the scene, in rings about its axis. Only those rays that may meet the group.
class SphericalLattice {
 public:
  SphericalLattice(const LightRec& light, const GroupRec& group, double spacing);

  double Count() const {
    return 2 * std::numbers::pi * (1 - std::cos(std::min(width, cone))) / (step * step);
  }

  template <class Visit>
  void ForEachRay(Visit visit) const {
    const double first = std::max(std::ceil((middle - width) / step - 0.5), 0.0),
                 last = std::floor(std::min({middle + width, cone, std::numbers::pi}) / step - 0.5);
    for (auto ring = int64_t(first); ring <= int64_t(last); ++ring) {
      const Arc arc = ArcOf(ring);
      for (double i = arc.first; i <= arc.last; ++i) {
        const double azimuth = arc.start + i * arc.step;
        const Point across = PointAlong(PointAlong({}, space.x, arc.sine * std::cos(azimuth)), space.y,
                                        arc.sine * std::sin(azimuth));
        if (!visit(space.origin, PointAlong(across, space.z, arc.cosine))) return;
      }
    }
  }

 private:
  struct Arc {
    double sine = 0, cosine = 1;  // of the ring's angle to the axis
    double start = 0, step = 0, first = 0, last = 0;
  };
  Arc ArcOf(int64_t ring) const;

  LightSpace space;
  double step;                    // between two rings, in radians as all angles here
  double middle, azimuth, width;  // of a cone around the group: its angle to the axis, and to its own side
  double cone;                    // in which the light shines
};

}  // namespace engine
