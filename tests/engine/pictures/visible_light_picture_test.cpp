#include <gtest/gtest.h>

#include <cmath>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"

// Lights that show in the air, from the control file to the pixel.
namespace {

constexpr Vector kCenter{0, 0, 5};

class VisibleLights : public PictureOf {
 protected:
  VisibleLights() {
    frame.camera.projection.y = -1;
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.lights = {{.kind = Light::point, .placement = At(kCenter)}};
  }
  Light& TheLight() { return frame.lights.front(); }

  static Vector RayTo(int column, int row) {
    return Unit({double(column - kSize / 2) / kSize, double(kSize / 2 - row) / kSize, 1});
  }
};

TEST_F(VisibleLights, GlowAsBrightAsTheRayIsNear) {
  Add(Square(20, 10, {}));
  TheLight().volume = VisibleLight{.outerRadius = 2};
  const Picture picture = Render();
  for (int row = 0; row < kSize; ++row) {
    for (int column = 0; column < kSize; ++column) {
      const double distance = Length(Cross(kCenter, RayTo(column, row)));
      EXPECT_NEAR(picture.At(column, row).red, 255 * std::max(1 - distance / 2, 0.0), 1)
          << column << ", " << row;
    }
  }
}

TEST_F(VisibleLights, GlowsCoverWhatIsBehindThem) {
  frame.ambient = kWhite;
  Add(Square(9, 9, {0, 0, 200}));
  TheLight().intensity = 0;
  TheLight().glow =
      VisibleLight{.innerRadius = 2, .outerRadius = 2, .innerColor = {200, 0, 0}, .intensity = 0.75f};
  const ColorARGB inFront = Middle();
  EXPECT_NEAR(inFront.red, 150, 1);
  EXPECT_NEAR(inFront.blue, 50, 1);

  Add(Square(9, 4, {0, 0, 200}));  // a quarter of the glow is before it
  const ColorARGB within = Middle();
  EXPECT_NEAR(within.red, 200 * 0.75 / 4, 1);
  EXPECT_NEAR(within.blue, 200 * (1 - 0.75 / 4), 1);
}

// A pane that takes no light changes nothing, whatever is behind it.
TEST_F(VisibleLights, GlowThroughGlass) {
  frame.settings.quality = kSmooth | kTransparency;
  TheLight().volume = VisibleLight{.outerRadius = 2};
  const Picture free = Render();
  EXPECT_GT(free.At(kSize / 2, kSize / 2).red, 250);
  for (const double distance : {2.0, 3.0}) {
    Add(Square(1.5, distance, {}), Surface{.specular = {}, .transparency = kWhite});
    const Picture behindGlass = Render();
    for (size_t i = 0; i < free.pixels.size(); ++i) {
      ASSERT_NEAR(behindGlass.pixels[i].red, free.pixels[i].red, 2) << "pixel " << i;
    }
  }
}

// A board blocks the light's way to the right half of the air below it.
TEST_F(VisibleLights, ShadowsCutShafts) {
  frame.settings.quality = kRayTraced;
  frame.camera.projection.scale = kSize / 2.0;
  Mesh board;
  board.vertices = {{0, 2, 3}, {4, 2, 3}, {4, 2, 7}, {0, 2, 7}};
  board.facets = {{.color = {}, .corners = {1, 2, 3, 4}}};
  Add(board);
  Light light = {.kind = Light::point, .placement = Facing({0, 4, 5}, {0, 0, 5})};
  light.cone = Light::Cone{0.7f, 0.7f};
  light.shadowBuffer = ShadowBuffer{.file = "depths"};
  light.volume = VisibleLight{.innerRadius = 9, .outerRadius = 9, .shadowSteps = 16};
  frame.lights = {light};

  folder.Write("scene.geo", geometry.Content());
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = "out"});
  job.Temp("depths", LightView(frame, light, 200));
  job.Main("out", frame);
  job.Quit();
  const EngineRun run = RunEngine(folder, job.Compose());
  ASSERT_EQ(run.error, "") << run.message;
  const Picture picture = ReadPng(folder / "out");
  const int below = kSize / 2 + 3, left = kSize / 2 - 3, right = kSize / 2 + 3;
  EXPECT_EQ(picture.At(left, below).red, 255);
  EXPECT_EQ(picture.At(right, below).red, 0);
  EXPECT_EQ(picture.At(kSize / 2 + 1, 5).red, 255);  // above the board
}

TEST_F(VisibleLights, SlidesColorTheirBeam) {
  folder.Write("slide.tga", Targa(16, 1, [](int column, int) {
                 return column < 8 ? Color{255, 0, 0} : Color{0, 0, 255};
               }));
  Light light = {.kind = Light::point, .placement = Facing({0, 4, 5}, {0, 0, 5})};
  light.cone = Light::Cone{0.4f, 0.4f};
  light.slide = Slide{{"slide.tga", 16, 1}};
  light.volume = VisibleLight{.innerRadius = 9, .outerRadius = 9};
  frame.lights = {light};
  const Picture picture = Render();
  const ColorARGB left = picture.At(kSize / 2 - 4, kSize / 2), right = picture.At(kSize / 2 + 4, kSize / 2);
  EXPECT_NEAR(std::max(left.red, left.blue), 255, 10);
  EXPECT_NEAR(std::min(left.red, left.blue), 0, 10);
  EXPECT_EQ(left.red > left.blue, right.blue > right.red);
  EXPECT_EQ(picture.At(1, kSize / 2).red, 0);
}

// Like a light that shines from a line of half the way that it has gone. Those that fall on surfaces too stay
// balls, and beams stay beams.
TEST_F(VisibleLights, LeaveAStreakWhereTheyMove) {
  frame.settings.format = k24Bits | kBoxFilter;
  frame.settings.quality |= kMotionBlur;
  frame.camera.motionProjection = frame.camera.projection;
  Add(Square(40, 10, {}));
  TheLight().glow = VisibleLight{.outerRadius = 0.5};
  TheLight().lightsSurfaces = false;
  const Picture ball = Render();
  TheLight().lineTo = Vector{1, 0, 0};
  const Picture line = Render();
  EXPECT_TRUE(line.pixels != ball.pixels);
  TheLight().lineTo.reset();

  const auto move = [&](double way) { TheLight().placementBefore = At(kCenter + Vector{way, 0, 0}); };
  move(2);
  EXPECT_TRUE(Render().pixels == line.pixels);
  move(1e-9);
  EXPECT_TRUE(Render().pixels == ball.pixels);
  TheLight().placementBefore.reset();
  frame.camera.placement = Placement();
  frame.camera.placementBefore = At({-2, 0, 0});
  EXPECT_TRUE(Render().pixels == line.pixels);
  TheLight().lightsSurfaces = true;
  EXPECT_TRUE(Render().pixels == ball.pixels);

  TheLight().lightsSurfaces = false;
  TheLight().cone = Light::Cone{0.5f, 0.5f};
  const Picture moving = Render();
  frame.camera.placementBefore.reset();
  EXPECT_TRUE(Render().pixels == moving.pixels);
}

}  // namespace
