#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// Where light falls after glass and mirrors, and how much of it, measured against what optics says. The
// screen stands between the viewer and the light, so that nothing else than caustics shows on it.
namespace {

using std::numbers::pi;

constexpr double kScreen = 20, kPixelsPerUnit = 10;

Surface Glass(float index) {
  return {.specular = {},
          .opacity = 0,
          .glazed = true,
          .tracesRefractions = true,
          .refractionIndex = index,
          .causticsThrough = CausticSource(),
          .takesCaustics = 0};
}

// All light on the screen: how much, where its middle lies, and how far it spreads around it.
struct Patch {
  double light = 0, x = 0, y = 0, spread = 0;
};

Patch Measure(const Picture& picture) {
  Patch patch;
  double squares = 0;
  for (int row = 0; row < picture.height; ++row) {
    for (int column = 0; column < picture.width; ++column) {
      const double light = picture.At(column, row).red / 255.0;
      const double x = (column - picture.width / 2) / kPixelsPerUnit,
                   y = (row - picture.height / 2) / kPixelsPerUnit;
      patch.light += light;
      patch.x += light * x;
      patch.y += light * y;
      squares += light * (x * x + y * y);
    }
  }
  patch.x /= patch.light;
  patch.y /= patch.light;
  patch.spread = std::sqrt(std::max(squares / patch.light - patch.x * patch.x - patch.y * patch.y, 0.0));
  patch.light /= kPixelsPerUnit * kPixelsPerUnit;
  return patch;
}

class CausticPicture : public PictureOf {
 protected:
  CausticPicture() {
    frame.settings.width = frame.settings.height = 201;
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.settings.quality = kRayTraced | kTransparency;
    frame.camera.projection = {.perspective = 0, .scale = kPixelsPerUnit};
    Shine(Light::parallel, {0, 0, 60}, 0.8f);
    Add(Square(40, kScreen, kWhite), Surface{.specular = {}});
  }

  void Shine(Light::Kind kind, const Vector& from, float intensity, float strength = 100) {
    frame.lights = {{.kind = kind,
                     .intensity = intensity,
                     .placement = Facing(from, {0, 0, kScreen}),
                     .caustics = Caustics{.strength = strength}}};
  }

  // From afar, in a beam that has this radius at the ball.
  void ShineNarrowly(double radius, float intensity, float strength) {
    constexpr double kDistance = 200;
    Shine(Light::point, frame.groups.back().placement->origin + Vector{0, 0, kDistance}, intensity, strength);
    const auto angle = float(radius / kDistance);
    frame.lights[0].cone = Light::Cone{.outer = angle, .inner = 0.99f * angle};
  }

  // Of a radius of 3, that far behind the screen.
  void AddBall(double distance) {
    Add(shapes::Sphere(3, 256, kWhite), Glass(1.5f));
    frame.groups.back().placement = At({0, 0, kScreen + distance});
    frame.groups.back().info |= kVertexNormals;
  }
};

}  // namespace

TEST_F(CausticPicture, ShowsAllLightBehindAFlatPaneEvenly) {
  Add(Square(30, 25, kWhite), Glass(1.0003f));
  const struct {
    Light::Kind kind;
    double x;  // of the light
  } cases[] = {{Light::parallel, 0}, {Light::parallel, 20}, {Light::point, 0}, {Light::point, 10}};
  for (const auto& [kind, lightX] : cases) {
    constexpr double kHeight = 25;
    Shine(kind, {lightX, 0, kScreen + kHeight}, 0.8f);
    frame.lights[0].caustics->distance = kHeight;
    const Picture picture = Render();
    for (int row = 20; row < 200; row += 20) {
      for (int column = 20; column < 200; column += 20) {
        const double x = lightX - (kind == Light::parallel ? 0 : (column - 100) / kPixelsPerUnit),
                     y = kind == Light::parallel ? 0 : (row - 100) / kPixelsPerUnit;
        const double distance = std::hypot(x, y, kHeight), cosine = kHeight / distance;
        const double thinning = kind == Light::parallel ? 1 : std::pow(kHeight / distance, 2);
        EXPECT_NEAR(picture.At(column, row).red / 255.0 / 0.8 / cosine / thinning, 0.985, 0.03)
            << kind << " from " << lightX << " at " << column << ", " << row;
      }
    }
  }
}

TEST_F(CausticPicture, HasTheColorsOfTheSlide) {
  Add(Square(30, 25, kWhite), Glass(1.0003f));
  Shine(Light::point, {0, 0, kScreen + 25}, 0.8f);
  frame.lights[0].caustics->distance = 25;
  folder.Write("slide.tga", Targa(4, 4, [](int, int) { return Color{0, 255, 0}; }));
  frame.lights[0].slide = Slide{.picture = {"slide.tga", 4, 4}, .magnification = 0.4f};
  const Picture picture = Render();
  EXPECT_EQ(picture.At(100, 100).red, 0);
  EXPECT_NEAR(picture.At(100, 100).green, 0.8 * 255, 8);
  EXPECT_EQ(picture.At(5, 100).green, 0);
}

// However large a lamp is, its caustics come from its middle.
TEST_F(CausticPicture, IsThatOfAPointUnderLampsOfAllKinds) {
  constexpr double kPane = 25, kHeight = 20;  // of the lamp above the pane
  Add(Square(30, kPane, kWhite), Glass(1.0003f));
  folder.Write("red.tga", Targa(4, 4, [](int, int) { return Color{255, 0, 0}; }));
  const Light lamps[] = {{}, {.ball = BallLight{.radius = 1}}, {.area = AreaLight{.width = 1, .height = 1}}};
  const struct {
    const char* name;
    Light light;
    double expected;
  } cases[] = {
      {"within its range", {.range = 2 * kHeight}, 0.5},
      {"beyond its range", {.range = 0.9 * kHeight}, 0},
      {"with a curve", {.falloff = Falloff{.distance = 0.7 * kHeight}}, 0.49},
      {"with a gel", {.gel = Gel{.picture = {"red.tga", 4, 4}, .magnification = 9}}, 1},
      {"with a slide", {.slide = Slide{.picture = {"red.tga", 4, 4}, .magnification = 9}}, 1},
  };
  for (const auto& [name, light, expected] : cases) {
    const bool isRed = light.gel || light.slide;
    for (const Light& lamp : lamps) {
      Shine(Light::point, {0, 0, kPane + kHeight}, 0.8f);
      Light& shining = frame.lights[0];
      shining.caustics->distance = kPane - kScreen + kHeight;
      shining.rayShadows = RayShadows();
      shining.ball = lamp.ball, shining.area = lamp.area;
      shining.range = light.range, shining.falloff = light.falloff;
      shining.gel = light.gel, shining.slide = light.slide;
      const ColorARGB middle = Render().At(100, 100);
      EXPECT_NEAR(middle.red / 255.0, 0.8 * expected, 0.04) << name << ", lamp " << &lamp - lamps;
      EXPECT_EQ(middle.green, isRed ? 0 : middle.red) << name << ", lamp " << &lamp - lamps;
    }
  }
}

TEST_F(CausticPicture, LiesBeforeAnAreaOfLight) {
  Add(Square(30, 25, kWhite), Glass(1.0003f));
  Shine(Light::point, {0, 0, kScreen + 25}, 0.8f);
  frame.lights[0].area = AreaLight{.width = 1, .height = 1};
  frame.lights[0].caustics->distance = 25;
  EXPECT_GT(Render().At(100, 100).red, 150);
  frame.lights[0].placement = Facing({0, 0, kScreen + 25}, {0, 0, 100});
  EXPECT_EQ(Render().At(100, 100).red, 0);
}

// Of a beam that is narrower than the ball: nearly nothing is mirrored away.
TEST_F(CausticPicture, HoldsAllLightThatFallsOnAGlassBall) {
  constexpr double kBeam = 2;
  constexpr float kIntensity = 0.2f;
  AddBall(7);
  ShineNarrowly(kBeam, kIntensity, 1000);
  const Patch patch = Measure(Render());
  EXPECT_NEAR(patch.light / (kIntensity * pi * kBeam * kBeam), 0.98, 0.03);
  EXPECT_NEAR(patch.x, 0, 0.05);
  EXPECT_NEAR(patch.y, 0, 0.05);
}

// What comes close to the axis meets at n R / (2 n - 2) from the middle: 4.5 for this ball.
TEST_F(CausticPicture, HasTheFocusOfTheBall) {
  double spreads[3];
  for (const int i : {0, 1, 2}) {
    frame.groups.erase(frame.groups.begin() + 1, frame.groups.end());
    AddBall(3.5 + i);
    ShineNarrowly(0.5, 0.02f, 10000);
    spreads[i] = Measure(Render()).spread;
  }
  EXPECT_LT(spreads[1], 0.02);
  EXPECT_NEAR(spreads[0], spreads[2], 0.03);
  EXPECT_GT(spreads[2], 0.05);
}

TEST_F(CausticPicture, LiesWhereAMirrorThrowsIt) {
  constexpr double kDistance = 10, kSize = 4;
  Surface mirror = {.reflectivity = {102, 204, 0}, .mirroredCaustics = CausticSource(), .takesCaustics = 0};
  for (const double tilt : {0.0, 0.1, -0.1}) {
    frame.groups.erase(frame.groups.begin() + 1, frame.groups.end());
    Add(Square(kSize, 0, kWhite, pi / 4 + tilt), mirror);
    frame.groups.back().placement = At({0, 0, kScreen + kDistance});
    Shine(Light::parallel, {}, 1, 1000);
    frame.lights[0].placement = Facing({-50, 0, kScreen + kDistance}, {0, 0, kScreen + kDistance});
    const Picture picture = Render();
    const Patch patch = Measure(picture);
    EXPECT_NEAR(std::fabs(patch.x), kDistance * std::tan(2 * std::fabs(tilt)), 0.05) << tilt;
    EXPECT_NEAR(patch.y, 0, 0.05) << tilt;
    EXPECT_NEAR(patch.light, 0.4 * kSize * kSize * std::sin(pi / 4 + tilt), 0.2) << tilt;
    const ColorARGB middle = picture.At(100 + int(std::lround(patch.x * kPixelsPerUnit)), 100);
    EXPECT_NEAR(middle.green, 2 * middle.red, 2);
    EXPECT_EQ(middle.blue, 0);
  }
}

// However the scene is turned and sized, and in whatever order its groups come.
TEST_F(CausticPicture, StaysWithItsScene) {
  AddBall(9);
  Shine(Light::point, {3, 5, 60}, 0.5f);
  const Picture picture = Render();
  const Frame plain = frame;
  const auto expectSame = [&](const char* what) {
    const Picture other = Render();
    int different = 0;
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
      different += std::abs(picture.pixels[i].red - other.pixels[i].red) > 1;
    }
    EXPECT_LT(different, 40) << what;
  };
  std::swap(frame.groups[0], frame.groups[1]);
  expectSame("groups in another order");

  for (const double scale : {1.0, 300.0}) {
    frame = plain;
    const Placement turn = TurnedAboutX(1) * TurnedAboutY(2) * At({7, -5, 3});
    const Placement grown = Scaled(scale) * turn;
    for (Group& group : frame.groups) group.placement = group.placement.value_or(Placement()) * grown;
    Placement& light = *frame.lights[0].placement;
    const Vector from = grown.Apply(light.origin);
    light = light * turn;
    light.origin = from;
    frame.lights[0].caustics->strength /= float(scale * scale);
    frame.camera.placement = turn;
    frame.camera.projection.scale /= scale;
    expectSame(scale == 1 ? "turned" : "turned and large");
  }
}

TEST_F(CausticPicture, LightsSurfacesOfShaders) {
  frame.groups[0].shaders = {ShaderOf("LITE")};
  Add(Square(30, 25, kWhite), Glass(1.0003f));
  EXPECT_NEAR(Render().At(100, 100).red, 0.985 * 0.8 * 255, 6);
}

TEST_F(CausticPicture, LightsItsSurroundings) {
  Add(Square(20, 25, kWhite), Glass(1.0003f));
  Add(Square(6, 16, kWhite, 1.2), Surface{.specular = {}, .takesCaustics = 0});
  frame.globalIllumination = GlobalIllumination();
  EXPECT_GT(Render().At(100, 100).red, 5);
  frame.lights[0].caustics.reset();
  EXPECT_EQ(Render().At(100, 100).red, 0);
}
