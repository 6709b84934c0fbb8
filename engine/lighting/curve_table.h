#pragma once

#include <algorithm>

namespace engine {

// A curve y(x) as a table over equal steps of x.
struct CurveTable {
  static constexpr int kSteps = 400;
  float values[kSteps + 1] = {};

  // Between two entries; 0 is the first one, and `kSteps` the last.
  float At(float place) const {
    const int below = place > 0 ? std::min(int(place), kSteps - 1) : 0;  // no number is the first entry too
    const float share = place - float(below);
    return values[below] * (1 - share) + share * values[below + 1];
  }
};

struct CurvePoint {
  double x, y;
};

// Walks along a curve that is given by a parameter from 0 to 1, and writes down where it passes each entry.
// `step` is that of the entries and of the parameter alike. The first step goes twice as far.
template <class PointAt>
CurveTable TabulateCurve(CurvePoint first, CurvePoint last, double step, PointAt pointAt) {
  constexpr double kUpright = 1e-8;
  CurveTable table;
  table.values[0] = float(first.y);
  table.values[CurveTable::kSteps] = float(last.y);
  CurvePoint now = first;
  double before = first.x, held = first.y, parameter = step;
  for (int i = 1; i < CurveTable::kSteps; ++i) {
    const double entry = first.x + i * step;
    if (entry > now.x) {
      before = now.x;
      held = now.y;
      for (;;) {
        parameter += step;
        now = pointAt(parameter);
        if (now.x >= entry || parameter > 1) break;
        before = now.x;
      }
    }
    const double way = now.x - before;
    table.values[i] = float(way < kUpright ? (now.y + held) / 2
                                           : ((now.x - entry) * held + (entry - before) * now.y) / way);
  }
  return table;
}

}  // namespace engine
