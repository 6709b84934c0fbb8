#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"

// Lights that shine from a rectangle or a ball, in whole pictures.
namespace {

Mesh Sheet(const Vector& a, const Vector& b, const Vector& c, const Vector& d) {
  Mesh mesh;
  mesh.vertices = {a, b, c, d};
  mesh.facets = {{.color = kWhite, .corners = {1, 2, 3, 4}}};
  return mesh;
}

Light Soft(Light light, const Placement& placement = {}) {
  light.kind = Light::point;
  light.placement = placement;
  light.rayShadows = RayShadows();
  return light;
}
Light Rectangle(float width, float height) {
  return Soft({.area = AreaLight{.width = width, .height = height}});
}
Light Ball(float radius) { return Soft({.ball = BallLight{.radius = radius}}); }

class SoftLightOn : public PictureOf {
 protected:
  SoftLightOn() { frame.settings.quality = kRayTraced | kTransparency; }

  // At the middle of the view, in units of the light's colour.
  double LightOnWall(Light light, double distance) {
    constexpr double kGap = 1e-3;
    constexpr float kDimmed = 0.5f;
    light.intensity = kDimmed;
    frame.lights = {light};
    frame.groups.clear();
    Add(Square(kGap * distance, distance, kWhite), Surface{.specular = {}});
    frame.camera.projection.scale = kSize / kGap;
    return Middle().red / 255.0 / kDimmed;
  }

  // The share of light that passes the edge of a board half way to a wall, for each column of the picture.
  // The light and the shadow are as wide as half of the view.
  std::vector<double> LightPastEdge(const Light& light) {
    constexpr double kWall = 4;
    frame.lights = {light};
    frame.groups.clear();
    Add(Square(20, kWall, kWhite), Surface{.specular = {}});
    const Picture whole = Render();
    Add(Sheet({0, -9, kWall / 2}, {0, 9, kWall / 2}, {9, 9, kWall / 2}, {9, -9, kWall / 2}), Surface());
    frame.groups.back().info |= kHiddenFromCamera;
    const Picture picture = Render();
    std::vector<double> passing;
    for (int column = 0; column < kSize; ++column) {
      double sum = 0, all = 0;
      for (int row = 0; row < kSize; ++row) {
        sum += picture.At(column, row).red;
        all += whole.At(column, row).red;
      }
      passing.push_back(sum / all);
    }
    return passing;
  }

  // A floor with a box and a ball on it, in front of the camera.
  void AddStillLife(const Placement& place, double size, const Surface& surface) {
    const auto at = [&](double x, double y, double z) { return place.Apply(size * Vector{x, y, z}); };
    Add(Sheet(at(-9, -1, 0), at(-9, -1, 12), at(9, -1, 12), at(9, -1, 0)), surface);
    Add(Sheet(at(-1, -1, 5), at(-1, 0, 5), at(0, 0, 6), at(0, -1, 6)), surface);
    Add(Sheet(at(0.5, 0, 4), at(1, 0, 4), at(1, 0.2, 5), at(0.5, 0.2, 5)), surface);
  }
};

// But for some pixels at the edges of things.
void ExpectSame(const Picture& picture, const Picture& expected, int allowed = 0) {
  int different = 0;
  for (int row = 0; row < expected.height; ++row) {
    for (int column = 0; column < expected.width; ++column) {
      const ColorARGB &a = picture.At(column, row), &b = expected.At(column, row);
      different += std::max(std::abs(a.red - b.red), std::abs(a.blue - b.blue)) > 2;
    }
  }
  EXPECT_LE(different, allowed);
}

// How much of a picture is neither black nor white.
int GreyPixels(const Picture& picture) {
  int count = 0;
  for (int row = 0; row < picture.height; ++row) {
    for (int column = 0; column < picture.width; ++column) {
      const int red = picture.At(column, row).red;
      count += red > 5 && red < 250;
    }
  }
  return count;
}

}  // namespace

// What radiometry says about such forms.
TEST_F(SoftLightOn, AWallHasTheStrengthOfItsForm) {
  const auto rectangle = [](float exponent) {
    Light light = Rectangle(10, 10);
    light.area->exponentX = light.area->exponentY = exponent;
    light.falloff = Falloff{.distance = 10};
    return light;
  };
  EXPECT_NEAR(LightOnWall(rectangle(0), 10), 1.0, 0.01);
  EXPECT_NEAR(LightOnWall(rectangle(0), 20), 0.2923, 0.01);
  EXPECT_NEAR(LightOnWall(rectangle(1), 10), 0.9340, 0.01);
  EXPECT_NEAR(LightOnWall(rectangle(1), 20), 0.2868, 0.01);

  Light ball = Ball(5);
  ball.falloff = Falloff{.distance = 10};
  EXPECT_NEAR(LightOnWall(ball, 10), 0.947, 0.01);
  EXPECT_NEAR(LightOnWall(ball, 20), 0.279, 0.01);
}

TEST_F(SoftLightOn, AWallThrowsAsMuchOfItsFormPastAnEdge) {
  frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(2);
  const std::vector<double> ofSquare = LightPastEdge(Rectangle(2, 2)), ofBall = LightPastEdge(Ball(1));
  for (int column = 0; column < kSize; ++column) {
    const double hidden =
        std::clamp(4 * (column - kSize / 2.0) / kSize, -1.0, 1.0);  // from the light's middle
    EXPECT_NEAR(ofSquare[size_t(column)], (1 - hidden) / 2, 0.03) << column;
    const double segment = std::acos(hidden) - hidden * std::sqrt(1 - hidden * hidden);
    EXPECT_NEAR(ofBall[size_t(column)], segment / std::numbers::pi, 0.04) << column;
  }
}

// From a point all lights are the same.
TEST_F(SoftLightOn, ASceneIsThatOfAPointWhenItIsSmall) {
  const Surface matt{.specular = {}}, shining{.specularExponent = 20};
  Surface body = matt;
  body.body = VolumeBody{.color = {200, 200, 200}, .thickness = 1};
  struct Case {
    const char* name;
    Surface surface;
    Light light;
  };
  const Case cases[] = {
      {"matt", matt, {}},
      {"shining", shining, {}},
      {"range", matt, {.range = 9}},
      {"reference distance", matt, {.referenceDistance = 3}},
      {"falloff", matt, {.falloff = Falloff{.distance = 2}}},
      {"cone", matt, {.cone = Light::Cone{.outer = 0.6f, .inner = 0.2f}}},
      {"response", shining, {.response = Response{0.2f, 0.1f, 0.7f, 0.9f}}},
  };
  const Placement above = Facing({0.4, 3, 3}, {0, -1, 5});
  for (const Case& at : cases) {
    SCOPED_TRACE(at.name);
    frame.groups.clear();
    AddStillLife({}, 1, at.surface);
    Light light = Soft(at.light, above);
    light.intensity = 0.7f;
    frame.lights = {light};
    const Picture point = Render();
    EXPECT_GT(GreyPixels(point), 200);
    frame.lights[0].ball = BallLight{.radius = 0.001f};
    ExpectSame(Render(), point);
    frame.lights[0].ball = std::nullopt;
    frame.lights[0].area = AreaLight{.width = 0.001f, .height = 0.001f};
    ExpectSame(Render(), point);
  }
}

TEST_F(SoftLightOn, ASceneDoesNotDependOnItsSizeAndPlace) {
  const auto render = [&](const Light& light, const Placement& place, double size) {
    frame.groups.clear();
    AddStillLife(place, size, Surface());
    frame.camera.placement = place;
    frame.camera.nearDistance = 0.1 * size;
    Light scaled = light;
    scaled.placement = Facing(size * Vector{1, 2, 3}, size * Vector{0, -1, 5}) * place;
    const auto factor = float(size);
    if (scaled.area) scaled.area->width *= factor, scaled.area->height *= factor;
    if (scaled.ball) scaled.ball->radius *= factor;
    scaled.falloff = Falloff{.distance = 3 * factor};
    frame.lights = {scaled};
    return Render();
  };
  for (const Light& light : {Rectangle(2, 1), Ball(1)}) {
    const Picture plain = render(light, {}, 1);
    EXPECT_GT(GreyPixels(plain), 200);
    ExpectSame(render(light, {}, 0.001), plain);
    ExpectSame(render(light, {}, 1000), plain);
    ExpectSame(render(light, TurnedAboutX(1) * TurnedAboutY(2) * At({3, -5, 2}), 1), plain, 12);
  }
}

// Far fewer rays than parts, as for what mirrors show, still bring all of the light.
TEST_F(SoftLightOn, AMirrorIsAsBright) {
  frame.lights = {Rectangle(4, 4)};
  frame.lights[0].area->samples = 3000;
  frame.lights[0].area->raySamples = 8;
  frame.lights[0].intensity = 0.5f;
  Add(Square(40, 10, kWhite), Surface{.specular = {}});
  const int direct = MiddleGrey();
  frame.camera.placement = TurnedAboutY(std::numbers::pi);
  Add(Square(4, -5, {}),
      Surface{.specular = {}, .reflectivity = kWhite, .diffuse = {}, .tracesReflections = true});
  frame.groups.back().info |= kHiddenFromLights;
  EXPECT_NEAR(MiddleGrey(), direct, 8);
}

TEST_F(SoftLightOn, AWallLacksWhatSomethingRightBeforeItHides) {
  Light light = Rectangle(2, 2);
  light.rayShadows = std::nullopt;
  light.area->blockerDistance = 0.5f;
  const double whole = LightOnWall(light, 10);
  const auto withBoard = [&](double distance) {
    LightOnWall(light, 10);
    Add(Sheet({0.3, -2, distance}, {0.3, 2, distance}, {2, 2, distance}, {2, -2, distance}), Surface());
    frame.groups.back().info |= kHiddenFromCamera;
    return Middle().red / 127.5;
  };
  EXPECT_NEAR(withBoard(0.4), whole * 0.65, 0.02);
  EXPECT_NEAR(withBoard(0.6), whole, 0.01);
}

TEST_F(SoftLightOn, AShadowCatcherShowsNothingElse) {
  constexpr double kWall = 4;
  frame.lights = {Rectangle(2, 2)};
  frame.settings.format = k24Bits | kNoAntialiasing;
  frame.environment.background = {0, 0, 255};
  Add(Square(20, kWall, {}), Surface{.specular = {}, .catchesShadows = true});
  Add(Sheet({0, -9, kWall / 2}, {0, 9, kWall / 2}, {9, 9, kWall / 2}, {9, -9, kWall / 2}), Surface());
  frame.groups.back().info |= kHiddenFromCamera;
  const Picture picture = Render();
  const int row = kSize / 2;
  EXPECT_EQ(picture.At(2, row).blue, 255);
  EXPECT_NEAR(picture.At(row, row).blue, 128, 30);
  EXPECT_EQ(picture.At(kSize - 3, row).blue, 0);
}

// They are lit before the frame is prepared.
TEST_F(SoftLightOn, AFlatWallIsAsBright) {
  Add(Square(0.2, 4, kWhite), Surface{.specular = {}});
  frame.camera.projection.scale = 20 * kSize;
  for (Light light : {Soft({}), Rectangle(2, 2), Ball(1)}) {
    light.intensity = 0.7f;
    light.falloff = Falloff{.distance = 3};
    frame.lights = {light};
    frame.settings.quality = kRayTraced;
    const int smooth = MiddleGrey();
    EXPECT_GT(smooth, 50);
    frame.settings.quality = kFlat;
    EXPECT_NEAR(MiddleGrey(), smooth, 2);
  }
}

// The right half of the light is dark.
TEST_F(SoftLightOn, AWallHasTheColorsOfItsGel) {
  constexpr int kTexels = 32;
  folder.Write("half.tga", Targa(kTexels, kTexels, [](int column, int) {
                 return column < kTexels / 2 ? Color{200, 100, 0} : Color{};
               }));
  constexpr double kWall = 4;
  const auto render = [&](bool followsGel, bool withBoard) {
    Light light = Rectangle(2, 2);
    light.intensity = 0.5f;
    light.gel = Gel{.picture = {"half.tga", kTexels, kTexels}, .magnification = 2};
    light.area->followsGel = followsGel;
    frame.lights = {light};
    frame.groups.clear();
    Add(Square(20, kWall, kWhite), Surface{.specular = {}});
    const double half = kWall / 2;
    if (withBoard) Add(Sheet({0, -9, half}, {0, 9, half}, {-9, 9, half}, {-9, -9, half}), Surface());
    if (withBoard) frame.groups.back().info |= kHiddenFromCamera;
    return Middle();
  };
  const ColorARGB plain = render(false, false), followed = render(true, false);
  EXPECT_NEAR(plain.red, 50, 3);  // half of the picture, at half of its strength
  EXPECT_NEAR(plain.green, 25, 3);
  EXPECT_GT(followed.red, 100);  // whatever the picture's exposure
  EXPECT_NEAR(followed.green, followed.red / 2.0, 3);
  for (const bool followsGel : {false, true}) EXPECT_LT(render(followsGel, true).red, 8);
}

// They ask each part of the light, as they ask a point.
TEST_F(SoftLightOn, ASurfaceShinesAsShadersSay) {
  Add(Square(20, 4, {}), Surface{.specularExponent = 10000});
  frame.groups.back().shaders = {ShaderOf("SHIN")};
  Light light = Soft({}, At({1, 1, 0}));
  light.intensity = 0.5f;
  for (const uint32_t quality : {frame.settings.quality, decltype(frame.settings.quality){0}}) {
    frame.settings.quality = quality;
    frame.lights = {light};
    const int ofPoint = MiddleGrey();
    EXPECT_GT(ofPoint, 100);
    frame.lights[0].area = AreaLight{.width = 1, .height = 1};
    EXPECT_NEAR(MiddleGrey(), ofPoint, 3) << (quality ? "with rays" : "without rays");
  }
}

// Scenes as people leave them.
TEST_F(SoftLightOn, ASceneEndsWithAPicture) {
  AddStillLife({}, 1, Surface());
  const Placement above = Facing({0.4, 3, 3}, {0, -1, 5});
  const auto expectLit = [&](const char* name, std::vector<Light> lights, bool isLit) {
    SCOPED_TRACE(name);
    for (Light& light : lights) light.placement = above;
    frame.lights = lights;
    EXPECT_EQ(GreyPixels(Render()) > 200, isLit);
  };
  Light dark = Rectangle(1, 1), flat = Rectangle(0, 1), none = Rectangle(1, 1);
  dark.intensity = 0;
  none.area->samples = none.area->raySamples = 0;
  Light weak = Rectangle(1, 1);
  weak.intensity = 1.0f / 40;
  expectLit("33 lights", std::vector<Light>(33, weak), true);
  expectLit("no intensity", {dark}, false);
  expectLit("no width", {flat}, false);
  expectLit("no samples", {none}, false);
  expectLit("no radius", {Ball(0)}, true);
  folder.Write("black.tga", Targa(4, 4, [](int, int) { return Color{}; }));
  Light black = Rectangle(1, 1);
  black.gel = Gel{.picture = {"black.tga", 4, 4}, .magnification = 2};
  for (const bool followsGel : {false, true}) {
    black.area->followsGel = followsGel;
    expectLit("black gel", {black}, false);
  }
  for (Light* light : {&dark, &flat}) light->falloff = Falloff{.distance = 3};
  expectLit("falloff without intensity", {dark}, false);
  expectLit("falloff without width", {flat}, false);
  frame.lights = {Ball(1)};
  frame.lights[0].placement = At({0, -1, 5});  // on the floor
  Render();
}
