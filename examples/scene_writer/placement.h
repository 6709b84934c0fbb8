#pragma once

#include <cmath>

namespace scene_writer {

// In the world x points right, y up and z away from a viewer who stands at its front.
struct Vector {
  double x = 0, y = 0, z = 0;
};
inline Vector operator+(const Vector& a, const Vector& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Vector operator-(const Vector& a, const Vector& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Vector operator*(double factor, const Vector& v) { return {factor * v.x, factor * v.y, factor * v.z}; }
inline double Dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vector Cross(const Vector& a, const Vector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double Length(const Vector& v) { return std::sqrt(Dot(v, v)); }
inline Vector Unit(const Vector& v) { return 1 / Length(v) * v; }

// Where a thing stands and how it is turned: its axes and its origin in the space around it.
struct Placement {
  Vector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  Vector origin;

  Vector Turn(const Vector& v) const { return v.x * x + v.y * y + v.z * z; }
  Vector Apply(const Vector& point) const { return Turn(point) + origin; }
};

// The inner one first: a wheel's turn, then the car's way.
inline Placement operator*(const Placement& inner, const Placement& outer) {
  return {outer.Turn(inner.x), outer.Turn(inner.y), outer.Turn(inner.z), outer.Apply(inner.origin)};
}

inline Placement At(const Vector& origin) { return {.origin = origin}; }
inline Placement Scaled(double factor) { return {{factor, 0, 0}, {0, factor, 0}, {0, 0, factor}, {}}; }
inline Placement TurnedAboutY(double radians) {
  const double c = std::cos(radians), s = std::sin(radians);
  return {{c, 0, -s}, {0, 1, 0}, {s, 0, c}, {}};
}
inline Placement TurnedAboutX(double radians) {
  const double c = std::cos(radians), s = std::sin(radians);
  return {{1, 0, 0}, {0, c, s}, {0, -s, c}, {}};
}

// Looks or shines along its z axis.
inline Placement Facing(const Vector& from, const Vector& target) {
  const Vector z = Unit(target - from);
  const bool vertical = std::abs(z.y) > 0.9999;
  const Vector x = Unit(Cross(vertical ? Vector{0, 0, 1} : Vector{0, 1, 0}, z));
  return {x, Cross(z, x), z, from};
}

// Of a placement that neither scales nor shears.
inline Placement Inverse(const Placement& p) {
  const Placement turn = {{p.x.x, p.y.x, p.z.x}, {p.x.y, p.y.y, p.z.y}, {p.x.z, p.y.z, p.z.z}, {}};
  return {turn.x, turn.y, turn.z, -1 * turn.Turn(p.origin)};
}

}  // namespace scene_writer
