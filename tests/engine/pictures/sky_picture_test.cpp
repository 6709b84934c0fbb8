#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"

// What surrounds a scene, and gels before its lights.
namespace {

using std::numbers::pi;

void ExpectColor(const ColorARGB& color, double red, double green, double blue, double tolerance = 1) {
  EXPECT_NEAR(color.red, red, tolerance);
  EXPECT_NEAR(color.green, green, tolerance);
  EXPECT_NEAR(color.blue, blue, tolerance);
}

// A picture of all directions in which each has a colour of its own.
class SkyAround : public PictureOf {
 protected:
  static constexpr int kWidth = 60, kHeight = 30;

  SkyAround() {
    frame.camera.projection.y = -1;
    frame.settings.quality = kRayTraced | kTransparency;
    frame.sky = Sky{.samplesOnASide = 1};
  }

  PictureFile Paint(const char* name, int width, int height, const std::function<Color(int, int)>& colorAt) {
    folder.Write(name, Targa(width, height, colorAt));
    return {name, uint16_t(width), uint16_t(height)};
  }
  PictureFile PlainPicture(const char* name, Color color) {
    return Paint(name, 4, 4, [=](int, int) { return color; });
  }
  SkyLayers Panorama() {
    const auto colorAt = [](int column, int row) {
      return Color{uint8_t(column * 4), uint8_t(row * 8), 100};
    };
    return {.maps = {{.picture = Paint("panorama.tga", kWidth, kHeight, colorAt)}}};
  }

  // The way from the eye through a pixel, in the world.
  Vector DirectionAt(int column, int row) const {
    const Placement camera = frame.camera.placement.value_or(Placement());
    return Unit(camera.Turn({double(column - kSize / 2), double(kSize / 2 - row), double(kSize)}));
  }

  // Each pixel shows the texel towards the direction that its own is turned into.
  template <class Turn>
  void ExpectPanorama(const Picture& picture, Turn turn) {
    ASSERT_EQ(picture.width, kSize);
    for (int row = 0; row < kSize; ++row) {
      for (int column = 0; column < kSize; ++column) {
        const Vector way = turn(DirectionAt(column, row));
        const double u = (std::atan2(way.x, way.z) / (2 * pi) + 0.5) * kWidth - 0.5;
        const double v = (std::asin(way.y) / pi + 0.5) * kHeight - 0.5;
        if (u < 0 || u > kWidth - 1) continue;  // the seam
        SCOPED_TRACE(testing::Message() << column << ", " << row);
        ExpectColor(picture.At(column, row), 4 * u, 8 * v, 100);
      }
    }
  }
};

TEST_F(SkyAround, ASceneIsWhereItsDirectionsAre) {
  const auto asItIs = [](const Vector& way) { return way; };
  frame.sky->background = Panorama();
  ExpectPanorama(Render(), asItIs);
  frame.camera.placement = TurnedAboutX(0.4) * TurnedAboutY(1.2) * At({7, 8, 9});
  ExpectPanorama(Render(), asItIs);

  const Placement turned = TurnedAboutY(0.7) * TurnedAboutX(0.3);
  frame.sky->background.maps[0].placement = turned;
  ExpectPanorama(Render(), [&](const Vector& way) { return Inverse(turned).Turn(way); });
}

TEST_F(SkyAround, ASceneShowsInMirrorsAndThroughGlass) {
  frame.camera.placement = TurnedAboutY(0.5);
  Add(Square(8, 5, {}), Surface{.specular = {}, .reflectivity = kWhite, .tracesReflections = true});
  frame.groups[0].placement = frame.camera.placement;
  frame.sky->inMirrors = Panorama();
  const Vector ahead = frame.camera.placement->z;
  ExpectPanorama(Render(), [&](const Vector& way) { return way - 2 * Dot(way, ahead) * ahead; });

  frame.groups[0].surface = Surface{.specular = {}, .transparency = kWhite, .tracesRefractions = true};
  frame.sky->inMirrors = {};
  frame.sky->inGlass = Panorama();
  ExpectPanorama(Render(), [](const Vector& way) { return way; });
}

// Coordinates of its shaders are directions, too.
TEST_F(SkyAround, ASceneMayBeWorkedOutByAShader) {
  frame.camera.placement = TurnedAboutX(0.4) * TurnedAboutY(1.2);
  frame.sky->background.shaders = {ShaderOf("VIEW")};
  const Picture picture = Render();
  const auto byteOf = [](double value) { return 255 * (value - std::floor(value)); };
  for (int row = 0; row < kSize; row += 4) {
    for (int column = 0; column < kSize; column += 4) {
      const Vector way = DirectionAt(column, row);
      SCOPED_TRACE(testing::Message() << column << ", " << row);
      ExpectColor(picture.At(column, row), byteOf(way.x), byteOf(way.y), byteOf(way.z));
    }
  }
}

TEST_F(SkyAround, ASceneLiesBehindItAndBeforeIt) {
  Add(Square(2.5, 5, {200, 200, 200}), Surface{.specular = {}});  // the middle half of the view
  const auto render = [&](Color background, SkyMap foreground) {
    frame.sky->background.maps = {{.picture = PlainPicture("behind.tga", background)}};
    frame.sky->foreground.maps = {foreground};
    return Render();
  };
  const PictureFile halves = Paint("halves.tga", 64, 4, [](int column, int) {
    return column < 32 ? Color{255, 0, 0} : Color{0, 0, 255};
  });
  const Picture picture = render({0, 100, 0}, {halves, SkyMap::onScreen, {}, 0.25f});
  EXPECT_EQ(picture.At(0, 0).alpha, 255);
  ExpectColor(picture.At(1, 1), 64, 75, 0);
  ExpectColor(picture.At(kSize - 2, 1), 0, 75, 64);
  ExpectColor(picture.At(kSize / 2 - 5, kSize / 2), 214, 150, 150);
  ExpectColor(picture.At(kSize / 2 + 5, kSize / 2), 150, 150, 214);

  const PictureFile grey = PlainPicture("grey.tga", {128, 128, 128});
  const Picture darker = render({0, 100, 0}, {.picture = grey, .blend = Map::multiply});
  ExpectColor(darker.At(1, 1), 0, 50, 0);
  ExpectColor(darker.At(kSize / 2, kSize / 2), 100, 100, 100);
}

TEST_F(SkyAround, ASceneMayBeBrighterThanWhite) {
  constexpr char kTwice[] = "\xFF\x80\x40\x81";
  folder.Write("bright.hdr", std::string("#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 1\n") + kTwice);
  frame.sky->background.maps = {{.picture = {"bright.hdr", 1, 1}, .isBright = true},
                                {.picture = PlainPicture("a.tga", {64, 64, 64}), .blend = Map::multiply}};
  ExpectColor(Middle(), 128, 64, 32);
}

// A part of a scene has nothing behind it.
TEST_F(SkyAround, ASceneCoversNoMoreThanItsAlpha) {
  frame.sky->background.maps = {{.picture = PlainPicture("a.tga", {200, 0, 0}), .amount = 0.5f}};
  EXPECT_EQ(Middle().alpha, 128);
  ExpectColor(Middle(), 200, 0, 0);
  frame.sky->background.maps[0].blend = Map::multiply;  // with nothing below it shows as it is
  EXPECT_EQ(Middle().alpha, 128);
  ExpectColor(Middle(), 200, 0, 0);
}

TEST_F(SkyAround, ADamagedOneStopsTheRun) {
  folder.Write("scene.geo", geometry.Content());
  frame.sky->background = Panorama();
  ControlFile job;
  job.Init({.output = "out"});
  job.Main("out", frame);
  job.Quit();
  std::string file = job.Compose();
  file.replace(file.find("RMMN"), 4, "ODDO");
  EXPECT_EQ(RunEngine(folder, file).error, "SKY  12");
}

TEST_F(SkyAround, GelsColorTheLight) {
  Add(Square(5, 5, kWhite), Surface{.specular = {}});
  const PictureFile red = PlainPicture("red.tga", {255, 0, 0});
  for (const Light::Kind kind : {Light::point, Light::parallel}) {
    SCOPED_TRACE(kind);
    frame.lights = {{.kind = kind}};
    const int plain = MiddleGrey();
    frame.lights[0].gel = Gel{.picture = red, .magnification = 10, .amount = 0.5f};
    ExpectColor(Middle(), plain, plain / 2.0, plain / 2.0);
  }

  // A light from the left, whose gel shows only upright and from its own side.
  const PictureFile quarters = Paint("quarters.tga", 32, 32, [](int column, int row) {
    return Color{uint8_t(column / 16 * 255), uint8_t(row / 16 * 255), 255};
  });
  frame.lights = {{.kind = Light::point,
                   .placement = Facing({-3, 0, 0}, {0, 0, 5}),
                   .gel = Gel{.picture = quarters, .magnification = 0.5f}}};
  const Picture picture = Render();
  const int middle = kSize / 2;
  for (const int x : {-1, 1}) {
    for (const int y : {-1, 1}) {
      const ColorARGB color = picture.At(middle + 6 * x, middle - 6 * y);
      EXPECT_EQ(color.red > 50, x > 0) << x << y;
      EXPECT_EQ(color.green > 50, y > 0) << x << y;
      EXPECT_GT(color.blue, 50) << x << y;
    }
  }
}

}  // namespace
