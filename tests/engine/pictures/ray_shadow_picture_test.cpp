#include <gtest/gtest.h>

#include <cmath>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// Shadows that rays find in whole pictures.
namespace {

class RayShadowsOn : public PictureOf {
 protected:
  RayShadowsOn() { frame.settings.quality = kRayTraced | kTransparency; }

  void SetLight(const Vector& place, bool throughBodies = false) {
    frame.lights = {{.kind = Light::point,
                     .placement = At(place),
                     .rayShadows = RayShadows{.throughBodies = throughBodies}}};
  }
};

// A ball of facets with the normals of a sphere, one unit wide to each side.
Mesh SmoothBall(const Vector& center, int rows) {
  Mesh mesh;
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < 2 * rows; ++column) {
      const auto first = uint32_t(mesh.vertices.size()) + 1;
      for (const auto& [down, right] : {std::pair{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        const double a = M_PI * (row + down) / rows, b = M_PI * (column + right) / rows;
        const Vector normal{std::sin(a) * std::cos(b), std::cos(a), std::sin(a) * std::sin(b)};
        mesh.normals.push_back(normal);
        mesh.vertices.push_back({center.x + normal.x, center.y + normal.y, center.z + normal.z});
      }
      mesh.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
    }
  }
  return mesh;
}

}  // namespace

// A square half way between light and wall throws a shadow of twice its size, part of a pixel at its edges.
TEST_F(RayShadowsOn, AWallHaveTheirExactSize) {
  constexpr double kWall = 8, kSide = 0.8;
  frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(2);
  SetLight({-2, 0, 0});
  Add(Square(20, kWall, kWhite), Surface());
  Add(Square(kSide, kWall / 2, kWhite), Surface());
  const Picture picture = Render();
  frame.groups.back().surface->castsShadows = false;
  const Picture unshadowed = Render();

  double width = 0, height = 0;  // in pixels
  const auto shadowAt = [&](int column, int row) {
    return 1 - double(picture.At(column, row).red) / unshadowed.At(column, row).red;
  };
  const int middle = kSize / 2, shadowMiddle = middle + int(2 / kWall * kSize);
  for (int column = 0; column < kSize; ++column) width += shadowAt(column, middle);
  for (int row = 0; row < kSize; ++row) height += shadowAt(shadowMiddle, row);
  const double expected = 2 * kSide / kWall * kSize;
  EXPECT_NEAR(width, expected, 0.25);
  EXPECT_NEAR(height, expected, 0.25);
  EXPECT_NEAR(shadowAt(shadowMiddle, middle), 1, 1e-9);
}

// Its flat facets would tint the light that grazes them.
TEST_F(RayShadowsOn, ABodyBeginBehindItsRoundSide) {
  SetLight({-20, -20, 3});
  frame.lights.front().rayShadows->throughBodies = true;
  Add(SmoothBall({0, 0, 3}, 10), Surface{.specular = {}, .body = VolumeBody{{200, 100, 50}, 0.1f}});
  frame.groups.back().info |= kVertexNormals;
  const Picture picture = Render();
  for (int y = -8; y <= 8; ++y) {
    for (int x = -8; x <= 8; ++x) {
      if (x + y > -2 || x * x + y * y > 64) continue;
      const ColorARGB color = picture.At(kSize / 2 + x, kSize / 2 + y);
      EXPECT_NEAR(color.red, color.blue, 1) << x << ", " << y;
      EXPECT_GT(color.red, 5) << x << ", " << y;
    }
  }
}

// What a ray skips where it starts does not grow with the scene: a small thing close to a vast ground throws
// its shadow, and far from the origin too nothing shadows itself.
TEST_F(RayShadowsOn, AGroundFallFromAnyHeight) {
  frame.lights = {{.rayShadows = RayShadows()}};
  for (const double height : {1e-2, 1e-4, 3e-6}) {
    frame.groups.clear();
    Add(Square(1e4, 1, kWhite), Surface());
    frame.groups.back().placement = At({1e3, 0, 0});
    Add(Square(0.15, 1 - height, kWhite), Surface());
    frame.groups.back().info |= kHiddenFromCamera;
    EXPECT_EQ(MiddleGrey(), 0) << height;
  }
}

TEST_F(RayShadowsOn, ABallAreItsOwnWhereverItIs) {
  constexpr int kRows = 40;
  frame.lights = {{.placement = Facing({}, {1, 1, 2}), .rayShadows = RayShadows()}};
  const auto render = [&](const Vector& place) {
    frame.groups.clear();
    frame.camera.placement = At(place);
    Add(SmoothBall({0, 0, 2}, kRows), Surface{.specular = {}});
    frame.groups.back().info |= kVertexNormals;
    frame.groups.back().placement = At(place);
    return Render();
  };
  const Picture near = render({}), far = render({1e6, -2e6, 3e6});
  for (size_t i = 0; i < near.pixels.size(); ++i) {
    ASSERT_NEAR(near.pixels[i].red, far.pixels[i].red, 3) << i;
  }
}

// Files round the corners, so that quadrangles bend. Rays see their halves, and could hit one in the other
// copy.
TEST_F(RayShadowsOn, ASquareNeverComeFromItsDouble) {
  const struct {
    Light::Kind kind;
    double unit;  // of all lengths
    float bend;
    double lightDistance;
  } kCases[] = {
      {Light::point, 1, 8e-7f, 0.5},       // a scene in metres,
      {Light::point, 1, 2e-7f, 0.05},      // with a lamp close to a wall,
      {Light::point, 0.01, 8e-7f, 0.5},    // or in a thimble
      {Light::point, 0.001, 9e-4f, 0.5},   // whose corners have six decimals
      {Light::parallel, 100, 2e-7f, 0.5},  // in centimetres, and under the sun
      {Light::parallel, 0.01, 8e-5f, 0.5},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - kCases);
    const Placement light = Facing({0.6 * test.lightDistance, 0, 1 - test.lightDistance}, {0, 0, 1});
    frame.camera.nearDistance = 0.01 * test.unit;
    frame.lights = {{.kind = test.kind, .placement = light, .rayShadows = RayShadows()}};
    frame.lights.front().placement->origin = test.unit * light.origin;
    frame.groups.clear();
    Mesh square = Square(0.9, 1, kWhite);
    square.vertices[3].z -= test.bend;
    for (Vector& corner : square.vertices) corner = test.unit * corner;
    Add(square, Surface{.specular = {}});
    const Picture single = Render();
    EXPECT_GT(single.At(kSize / 2, kSize / 2).red, 100);
    square.facets.push_back(square.facets.front());
    frame.groups.clear();
    Add(square, Surface{.specular = {}});
    EXPECT_EQ(single.pixels, Render().pixels);
  }
}

// Nor from the next one, where six decimals bend a fine mesh: it looks as if it were made of triangles, from
// outside and from inside.
TEST_F(RayShadowsOn, ABallOfQuadranglesNeverComeFromItself) {
  constexpr double kRadius = 0.025;
  frame.settings.width = frame.settings.height = 400;
  frame.camera.projection.scale = 600;
  frame.camera.nearDistance = 0.001;
  for (const double distance : {4 * kRadius, 0.0}) {
    SCOPED_TRACE(distance);
    Mesh ball = shapes::Sphere(kRadius, 200, kWhite);
    for (Vector& corner : ball.vertices) {
      corner.z += distance;
      for (double* const value : {&corner.x, &corner.y, &corner.z}) *value = std::round(*value * 1e6) / 1e6;
    }
    const double aside = distance > 0 ? 2 * kRadius : 0.5 * kRadius;
    frame.lights = {{.kind = Light::point, .placement = At({aside, aside, 0}), .rayShadows = RayShadows()}};
    const auto render = [&](uint8_t split) {
      for (Mesh::Facet& facet : ball.facets) facet.split = split;
      frame.groups.clear();
      Add(ball, Surface{.specular = {}});
      return Render();
    };
    const Picture triangles = render(2), quadrangles = render(0);
    for (size_t i = 0; i < triangles.pixels.size(); ++i) {
      ASSERT_NEAR(quadrangles.pixels[i].red, triangles.pixels[i].red, 6) << i;
    }
  }
}
