#pragma once

#include <functional>
#include <vector>

#include "examples/scene_writer/mesh.h"

// Smooth bodies for the example scenes.
namespace shapes {

using scene_writer::Color;
using scene_writer::Mesh;
using scene_writer::Vector;

// A point on the outline of a turned body: its distance from the vertical axis and its height.
struct Outline {
  double radius, height;
};
std::vector<Outline> Rounded(const std::vector<Outline>& points);  // a curve through all of them
Mesh Turned(const std::vector<Outline>& outline, int segments, Color color);
Mesh Sphere(double radius, int segments, Color color);

// A flat band around the vertical axis, with rounded edges.
Mesh Ring(double radius, double width, double thickness, int segments, Color color);

// A square pillar around the vertical axis, whose sides are fine enough to be twisted.
Mesh Pillar(double width, double height, int steps, Color color);

// Around the origin.
Mesh Block(const Vector& size, Color color);

// A tube along a closed curve, whose parameter runs from 0 to 1.
Mesh ClosedTube(const std::function<Vector(double)>& curve, double radius, int rings, int segments,
                Color color);

// A square floor around the origin. The shade of every point is asked for: 0 is black, 1 white.
Mesh Floor(int size, const std::function<double(const Vector&)>& shade);

}  // namespace shapes
