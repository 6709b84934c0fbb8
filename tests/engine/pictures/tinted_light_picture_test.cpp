#include "tests/engine/pictures/picture_of.h"

// Soft lights behind a pane of pure red glass. A part of the light that has no ray of its own is as red.
namespace {

class TintedLight : public PictureOf {
 protected:
  static constexpr double kWall = 8, kPane = 5;

  TintedLight() {
    frame.settings.quality = kRayTraced | kTransparency;
    lamp.kind = Light::point;
    lamp.rayShadows = RayShadows();
    lamp.falloff = Falloff{.distance = kWall};
  }

  // What stands before the camera goes behind it when it looks at the wall in a mirror.
  void AddPaneAndWall(double side) {
    constexpr Surface kRedGlass = {.specular = {}, .opacity = 0, .transparency = {255, 0, 0}, .glazed = true};
    Add(Square(30, side * kWall, kWhite), Surface{.specular = {}});
    Add(Square(30, side * kPane, kWhite), kRedGlass);
    frame.groups.back().info |= kHiddenFromCamera | kHiddenInMirrors;
    lamp.placement = Facing({}, {0, 0, side});
  }

  void ExpectRed() {
    frame.lights = {lamp};
    const ColorARGB middle = Middle();
    EXPECT_GT(middle.red, 100);
    EXPECT_EQ(middle.green, 0);
    EXPECT_EQ(middle.blue, 0);
  }

  Light lamp;
};

}  // namespace

TEST_F(TintedLight, ComesFromARectangle) {
  AddPaneAndWall(-1);
  Add(Square(1, 1, kWhite),
      Surface{.specular = {}, .reflectivity = kWhite, .diffuse = {}, .tracesReflections = true});
  lamp.area = AreaLight{.width = 2, .height = 2};
  ExpectRed();
}

TEST_F(TintedLight, ComesFromABall) {
  AddPaneAndWall(1);
  lamp.ball = BallLight{.radius = 1, .optimization = 0.8f};
  ExpectRed();
}

TEST_F(TintedLight, ComesFromAMesh) {
  AddPaneAndWall(1);
  lamp.area = AreaLight{.source = AreaLight::groups};
  Mesh mesh;
  for (int i = 0; i < 400; ++i) {
    const auto first = uint32_t(mesh.vertices.size()) + 1;
    for (const auto& [right, up] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
      mesh.vertices.push_back({(i % 20 + right) / 10.0 - 1, (i / 20 + up) / 10.0 - 1, 0});
    }
    mesh.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
  }
  Add(mesh, Surface{.specular = {}, .luminosity = 255});
  frame.groups.back().lights = {0};
  frame.groups.back().info |= kHiddenFromCamera;
  ExpectRed();
}
