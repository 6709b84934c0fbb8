#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "tests/engine/pictures/picture_of.h"

// Lights that shine from groups, in whole pictures.
namespace {

constexpr double kDistance = 10, kSide = 10;

// Two triangles for each cell, in any order. The lit side is that of `Square`.
Mesh CutSquare(int cells, double side = kSide, double distance = 0) {
  Mesh mesh;
  for (int i = 0; i < cells * cells; ++i) {
    const auto first = uint32_t(mesh.vertices.size()) + 1;
    for (const auto& [right, up] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
      const double x = i % cells + right, y = i / cells + up;
      mesh.vertices.push_back({(x / cells - 0.5) * side, (y / cells - 0.5) * side, distance});
    }
    mesh.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2}});
    mesh.facets.push_back({.color = kWhite, .corners = {first + 2, first + 3, first}});
  }
  std::ranges::shuffle(mesh.facets, std::mt19937(1));
  return mesh;
}

Mesh Ball(double radius, double distance) {
  constexpr int kRows = 20;
  Mesh mesh;
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < 2 * kRows; ++column) {
      const auto first = uint32_t(mesh.vertices.size()) + 1;
      for (const auto& [down, right] : {std::pair{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        const double a = M_PI * (row + down) / kRows, b = M_PI * (column + right) / kRows;
        const Vector normal{std::sin(a) * std::cos(b), std::cos(a), std::sin(a) * std::sin(b)};
        mesh.normals.push_back(normal);
        mesh.vertices.push_back({radius * normal.x, radius * normal.y, distance + radius * normal.z});
      }
      mesh.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
    }
  }
  return mesh;
}

double SolidAngleOfSquare(double side, double distance) {
  const double half = side / 2;
  return 4 * std::asin(half * half / (half * half + distance * distance));
}

class MeshLightOn : public PictureOf {
 protected:
  MeshLightOn() {
    frame.settings.quality = kRayTraced;
    light.kind = Light::point;
    light.rayShadows = RayShadows();
    light.falloff = Falloff{.distance = kDistance};
    light.area = AreaLight{.source = AreaLight::groups};
  }

  void AddShining(const Mesh& mesh, uint8_t luminosity = 255) {
    Add(mesh, Surface{.specular = {}, .luminosity = luminosity});
    frame.groups.back().lights = {0};
    frame.groups.back().info |= kHiddenFromCamera;
    if (!mesh.normals.empty()) frame.groups.back().info |= kVertexNormals;
  }

  // Of a small wall that the camera looks at, along the light's axis. The scene may have another size.
  double LightOnWall(double scale = 1) {
    constexpr double kGap = 1e-3;
    frame.lights = {light};
    Add(Square(kGap * kDistance * scale, kDistance * scale, kWhite), Surface{.specular = {}});
    frame.camera.projection.scale = kSize / kGap;
    const Picture picture = Render();
    frame.groups.clear();
    double sum = 0;
    for (int i = 0; i < kSize * kSize; ++i) sum += picture.At(i % kSize, i / kSize).red;
    return sum / (kSize * kSize * 255);
  }

  Light light;
};

}  // namespace

// The form factor of a square.
TEST_F(MeshLightOn, AWallHasTheStrengthOfItsForm) {
  constexpr double kStrength = 0.934;
  AddShining(Square(kSide, 0, kWhite));
  EXPECT_NEAR(LightOnWall(), kStrength, 0.01) << "one piece";
  for (const int cells : {1, 3, 30}) {
    AddShining(CutSquare(cells));
    EXPECT_NEAR(LightOnWall(), kStrength, 0.015) << cells * cells << " cells";
  }
  AddShining(Square(kSide, 0, kWhite), 128);
  EXPECT_NEAR(LightOnWall(), kStrength / 2, 0.01) << "half as bright";
  light.area->exponentX = light.area->exponentY = 8;
  AddShining(Square(kSide, 0, kWhite));
  EXPECT_NEAR(LightOnWall(), kStrength, 0.01) << "with the exponents of a rectangle";
  for (const double scale : {0.01, 1000.0}) {
    light.falloff->distance = float(kDistance * scale);
    AddShining(CutSquare(10, kSide * scale));
    EXPECT_NEAR(LightOnWall(scale), kStrength, 0.015) << "in a world of another size";
  }
}

// A ball lights like a disc of its radius, seen from as far as its middle.
TEST_F(MeshLightOn, AWallHasTheStrengthOfABall) {
  constexpr double kRadius = 3;
  const double area = 4 * M_PI * kRadius * kRadius;
  const double full = SolidAngleOfSquare(std::sqrt(area), kDistance / 2);
  const double expected = M_PI * std::pow(kRadius / kDistance, 2) / full;
  light.falloff->distance = float(kDistance / 2);  // beyond it light spreads as it does in nature
  AddShining(Ball(kRadius, 0));
  EXPECT_NEAR(LightOnWall(), expected, 0.01);
  light.area->bothSides = true;  // the rear shines into the ball
  AddShining(Ball(kRadius, 0));
  EXPECT_NEAR(LightOnWall(), expected, 0.01);
  light.area->bothSides = false;
  light.area->source = AreaLight::groupsInwards;
  AddShining(Ball(kRadius, 0));
  EXPECT_EQ(LightOnWall(), 0);
}

// Two squares, the one behind the other: what the front one hides must not shine through it.
TEST_F(MeshLightOn, AWallIgnoresWhatLiesBehindTheLight) {
  const double wholeSide = std::hypot(kSide, 2 * kSide);  // of a square with the area of both
  const double expected =
      0.934 * SolidAngleOfSquare(kSide, kDistance) / SolidAngleOfSquare(wholeSide, kDistance);
  AddShining(CutSquare(8));
  AddShining(CutSquare(8, 2 * kSide, -kDistance));
  EXPECT_NEAR(LightOnWall(), expected, 0.01);
}

TEST_F(MeshLightOn, AWallNeedsSomethingThatShines) {
  EXPECT_EQ(LightOnWall(), 0) << "no group";
  AddShining(Square(kSide, 0, kWhite), 0);
  EXPECT_EQ(LightOnWall(), 0) << "a dull group";
  AddShining(Square(kSide, 0, kWhite));
  frame.groups.back().lights = {};
  EXPECT_EQ(LightOnWall(), 0) << "another light's group";
  AddShining(Square(kSide, 0, kWhite));
  light.intensity = 0;
  EXPECT_EQ(LightOnWall(), 0) << "a dark light";
}

TEST_F(MeshLightOn, AWallStaysWhenItsSourceIsHidden) {
  light.hidesSources = true;
  AddShining(Square(kSide, kDistance / 2, kWhite));
  frame.groups.back().info = kPlainGroup;
  light.falloff->distance = float(kDistance / 2);
  EXPECT_NEAR(LightOnWall(), 0.831, 0.01);  // the form factor for half the distance
}

// What has no area gives no light, and takes none from the rest.
TEST_F(MeshLightOn, AWallComesFromSoundFacetsOnly) {
  Mesh mesh = CutSquare(2);
  const uint32_t last = uint32_t(mesh.vertices.size());
  mesh.vertices.insert(mesh.vertices.end(), {{0, 0, 0}, {1, 1, 0}, {2, 2, 0}});
  mesh.facets.push_back({.color = kWhite, .corners = {1, 1, 1}});
  mesh.facets.push_back({.color = kWhite, .corners = {last + 1, last + 2, last + 3}});
  mesh.facets.push_back({.color = kWhite, .corners = {1, 2}});
  mesh.facets.push_back({.color = kWhite, .corners = {1}});
  AddShining(mesh);
  EXPECT_NEAR(LightOnWall(), 0.934, 0.015);

  // Quadrangles with a corner twice are triangles.
  mesh = CutSquare(2);
  for (int i = 0; Mesh::Facet & facet : mesh.facets) {
    const auto [a, b, c, none] = facet.corners;
    facet.corners = ++i % 2 ? std::array{a, a, b, c} : std::array{a, b, c, c};
  }
  AddShining(mesh);
  EXPECT_NEAR(LightOnWall(), 0.934, 0.015);
}

TEST_F(MeshLightOn, AWallLosesWhatHasSomethingRightBeforeIt) {
  light.area->blockerDistance = 0.5;
  light.rayShadows = std::nullopt;
  AddShining(CutSquare(10));
  EXPECT_NEAR(LightOnWall(), 0.934, 0.015) << "nothing else is there";

  const auto addPane = [&](double distance) {
    Add(Square(kSide, distance, kWhite), Surface());
    frame.groups.back().info |= kHiddenFromCamera;
  };
  AddShining(CutSquare(10));
  addPane(0.4);
  EXPECT_EQ(LightOnWall(), 0);
  AddShining(CutSquare(10));
  addPane(0.6);
  EXPECT_NEAR(LightOnWall(), 0.934, 0.015);
}

// Each part of the surface shines as it shows.
TEST_F(MeshLightOn, AWallHasTheColorOfTheSurface) {
  Mesh mesh = CutSquare(10);
  for (Mesh::Facet& facet : mesh.facets) {
    const bool isLeft = mesh.vertices[facet.corners[0] - 1].x + mesh.vertices[facet.corners[1] - 1].x < 0;
    facet.color = isLeft ? Color{255, 0, 0} : Color{0, 0, 255};
  }
  AddShining(mesh);
  frame.groups.back().surface->addedColor = {0, 51, 0};
  LightOnWall();
  const ColorARGB color = ReadPng(folder / "out").At(kSize / 2, kSize / 2);
  constexpr double kFull = 0.934 * 255;
  EXPECT_NEAR(color.red, kFull / 2, 2);
  EXPECT_NEAR(color.green, kFull / 5, 2);
  EXPECT_NEAR(color.blue, kFull / 2, 2);
}
