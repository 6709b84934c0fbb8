#include <cmath>
#include <numbers>

#include "tests/engine/pictures/picture_of.h"

// A strip across the view.
static Mesh Strip(double length, double distance, uint32_t segments) {
  Mesh strip;
  for (uint32_t i = 0; i <= segments; ++i) {
    const double x = length * (double(i) / segments - 0.5);
    strip.vertices.insert(strip.vertices.end(), {{x, -1, distance}, {x, 1, distance}});
    const uint32_t corner = 2 * i + 1;  // numbers from 1
    if (i < segments) {
      strip.facets.push_back({.color = kWhite, .corners = {corner, corner + 2, corner + 3, corner + 1}});
    }
  }
  return strip;
}

// A strip that the engine bends looks like one that was modelled bent.
TEST_F(PictureOf, ABentStripLooksLikeAnArc) {
  constexpr double kLength = 4, kAngle = std::numbers::pi / 3, kRadius = kLength / kAngle;
  const Mesh strip = Strip(kLength, 5, 20);
  Mesh arc = strip;
  for (Vector& vertex : arc.vertices) {
    const double angle = (vertex.x / kLength + 0.5) * kAngle;
    vertex.x = kRadius * std::sin(angle) - kLength / 2;
    vertex.z += kRadius * (1 - std::cos(angle));
  }
  Add(arc);
  const Picture expected = Render();
  frame.groups.clear();

  Add(strip);
  frame.groups[0].box = BoxOf(arc);
  EXPECT_NE(Render().pixels, expected.pixels);
  const Deformer bend = {.shape = Bend(), .amount = 60, .axis = Deformer::alongX, .movesY = false};
  frame.groups[0].deformation = {
      .regions = {{{-kLength / 2, -1, -1}, {kLength / 2, 1, 1}, {bend}, At({0, 0, 5})}}};
  EXPECT_EQ(Render().pixels, expected.pixels);
}
