#include <cmath>

#include "examples/scene_writer/targa.h"
#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// Light that reaches what is seen over other surfaces, in scenes of all sizes.
namespace {

class BouncedLight : public PictureOf {
 protected:
  BouncedLight() {
    frame.settings.quality = kRayTraced;
    frame.settings.format = k32Bits | kBoxFilter;
    frame.globalIllumination = GlobalIllumination{.directions = 400, .gridLevel = 2};
    lamp.kind = Light::point;
    lamp.rayShadows = RayShadows();
    lamp.falloff = Falloff{.distance = 8};
  }

  // The camera looks at a ceiling that the lamp turns its back on: it gets only what the floor sends up.
  double LightOnCeiling(const std::optional<Mesh>& shining = std::nullopt) {
    frame.groups.clear();
    Add(Square(30, 10, kWhite), Surface{.specular = {}});
    Add(Square(30, -2, kWhite), Surface{.specular = {}});
    if (shining) {
      Add(*shining, Surface{.specular = {}, .luminosity = 255});
      frame.groups.back().lights = {0};
      frame.groups.back().info |=
          kHiddenFromCamera | (shining->normals.empty() ? 0 : uint32_t(kVertexNormals));
    }
    frame.lights = {lamp};
    const Picture picture = Render();
    double sum = 0;
    for (const ColorARGB& pixel : picture.pixels) sum += pixel.green;
    return sum / double(picture.pixels.size());
  }

  Light lamp;
};

constexpr double kLamp = 7;  // its distance from the camera

}  // namespace

TEST_F(BouncedLight, IsTheSameFromAMeshAsFromARectangle) {
  lamp.placement = Facing({0, 0, kLamp}, {});
  lamp.area = AreaLight{.width = 2, .height = 2, .exponentX = 1, .exponentY = 1};
  const double expected = LightOnCeiling();
  EXPECT_GT(expected, 25);
  lamp.area = AreaLight{.source = AreaLight::groups};
  EXPECT_NEAR(LightOnCeiling(Square(2, kLamp, kWhite, M_PI)), expected, 0.1 * expected);

  // The same square in many pieces, which are asked about together.
  Mesh pieces;
  for (int i = 0; i < 900; ++i) {
    const auto first = uint32_t(pieces.vertices.size()) + 1;
    for (const auto& [right, up] : {std::pair{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
      pieces.vertices.push_back({(i % 30 + right) / 15.0 - 1, (i / 30 + up) / 15.0 - 1, kLamp});
    }
    pieces.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
  }
  EXPECT_NEAR(LightOnCeiling(pieces), expected, 0.1 * expected);
}

// A shining ball lights the ceiling itself, and the floor behind the camera sends some back: as much as when
// each ray's hit asks all 1024 polygons.
TEST_F(BouncedLight, ComesFromABallThatGlows) {
  Mesh ball = shapes::Sphere(1, 32, kWhite);
  for (Vector& vertex : ball.vertices) vertex.z += kLamp;
  lamp.area = AreaLight{.source = AreaLight::groups};
  const double all = LightOnCeiling(ball);
  frame.globalIllumination->bounces = 0;
  EXPECT_NEAR(all - LightOnCeiling(ball), 14, 1.5);
}

TEST_F(BouncedLight, HasTheColorOfTheGelBeforeAGlobalBall) {
  folder.Write("red.tga", Targa(4, 4, [](int, int) { return Color{255, 0, 0}; }));
  lamp.placement = Facing({}, {0, 0, 1});
  lamp.ball = BallLight{.radius = 0.5f};
  lamp.gel = Gel{.picture = {"red.tga", 4, 4}, .magnification = 9};
  lamp.isGlobal = true;
  frame.lights = {lamp};
  Add(Square(30, 8, kWhite), Surface{.specular = {}});
  const ColorARGB middle = Middle();
  EXPECT_GT(middle.red, 100);
  EXPECT_EQ(middle.green, 0);
}

// Nothing outside a closed room changes what is in it, however large it is. Its edges lie in the middle of
// the view too, where places are on two walls at once.
TEST_F(BouncedLight, StaysOutOfAClosedRoom) {
  frame.globalIllumination->surroundings = GlobalIllumination::Surroundings{.color = kWhite};
  frame.lights.clear();
  Add(shapes::Block({6, 6, 6}, kWhite), Surface{.specular = {}});
  Mesh ground;
  ground.vertices = {{-1e4, -3.1, -1e4}, {1e4, -3.1, -1e4}, {1e4, -3.1, 1e4}, {-1e4, -3.1, 1e4}};
  ground.facets = {{.color = kWhite, .corners = {1, 2, 3, 4}}};
  Add(ground, Surface{.specular = {}});
  for (const Vector& target : {Vector{1, 0, 1}, {1, 1, 1}, {0, 0, 1}}) {
    frame.camera.placement = Facing({}, target);
    const Picture picture = Render();
    for (const ColorARGB& pixel : picture.pixels) ASSERT_EQ(pixel.red, 0) << target.x << ", " << target.y;
  }
}

// Also when everything is as small as a thimble, in which rays skip less of their way.
TEST_F(BouncedLight, StaysOutOfATinyRoom) {
  frame.settings.width = frame.settings.height = 101;
  frame.camera.projection.scale = 50;
  frame.globalIllumination->surroundings = GlobalIllumination::Surroundings{.color = kWhite};
  frame.lights.clear();
  Add(shapes::Block({0.06, 0.04, 0.08}, kWhite), Surface{.specular = {}});
  frame.camera.placement = Facing({0.007, 0.003, -0.02}, {0.007, 0.003, 0});
  frame.camera.nearDistance = 1e-5;
  for (const int32_t bounces : {0, 1}) {
    frame.globalIllumination->bounces = bounces;
    for (const ColorARGB& pixel : Render().pixels) ASSERT_EQ(pixel.red, 0) << bounces;
  }
}
