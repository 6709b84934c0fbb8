#include <gtest/gtest.h>

#include <cmath>

#include "tests/engine/pictures/picture_of.h"

// Shadows in whole pictures, where geometry says that they fall.
namespace {

// A wall that fills the view, and a square half way to it. The light stands to the left of the camera, so the
// square's shadow lies to the right of the middle.
class ShadowsOn : public PictureOf {
 protected:
  static constexpr double kWall = 8;

  ShadowsOn() {
    frame.settings.width = frame.settings.height = kSize;
    frame.lights = {
        {.kind = Light::point, .placement = Facing({-2, 0, 0}, {-2, 0, 1}), .cone = Light::Cone{1.2f, 1.2f}}};
    Add(Square(20, kWall, kWhite), Surface{.specular = {}});
    Add(Square(0.8, kWall / 2, kWhite), Surface());
  }
  Light& TheLight() { return frame.lights.front(); }

  Picture RenderWithBuffer(const ShadowBuffer& buffer) {
    TheLight().shadowBuffer = buffer;
    folder.Write("scene.geo", geometry.Content());
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.output = "out"});
    Frame view = LightView(frame, TheLight(), 1024);
    view.settings.quality = frame.settings.quality;  // holes count as transparency
    job.Temp(buffer.file, view);
    job.Main("out", frame);
    job.Quit();
    const EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    return ReadPng(folder / "out");
  }

  // The square reaches from -0.4 to 0.4 at half of the way, so its shadow from 1.2 to 2.8 on the wall.
  static void ExpectShadow(const Picture& picture) {
    ASSERT_EQ(picture.width, kSize);
    const double left = 1.2 / kWall * kSize, right = 2.8 / kWall * kSize;
    for (int column = kSize / 2 + 3; column < kSize; ++column) {
      const double x = column - kSize / 2;
      if (std::abs(x - left) < 1 || std::abs(x - right) < 1) continue;
      const int grey = picture.At(column, kSize / 2).red;
      EXPECT_EQ(grey == 0, x > left && x < right) << column << ": " << grey;
    }
  }
};

}  // namespace

TEST_F(ShadowsOn, AWallFallFromTheBufferOfItsLight) { ExpectShadow(RenderWithBuffer({.file = "light"})); }

// Black where the square keeps the light away, and clear everywhere else.
TEST_F(ShadowsOn, ACatcherAreAllThatShowsOfIt) {
  frame.settings.format = k24Bits | kNoAntialiasing;
  frame.groups.front().surface = {.specular = {}, .diffuse = {}, .catchesShadows = true};
  frame.settings.quality |= kTransparency;
  frame.environment.background = kWhite;
  {
    SCOPED_TRACE("from a buffer");
    ExpectShadow(RenderWithBuffer({.file = "light"}));
  }
  SCOPED_TRACE("by rays");
  TheLight().shadowBuffer.reset();
  TheLight().rayShadows = RayShadows{};
  frame.settings.quality = kRayTraced | kTransparency;
  ExpectShadow(Render());
  TheLight().photons = Photons{.thousands = 1, .replaceDirectLight = true};
  ExpectShadow(Render());
}

TEST_F(ShadowsOn, ASurfaceWithoutOthersDarkenIt) {
  frame.groups.front().surface = {.specular = {}, .takesShadows = false, .catchesShadows = true};
  ExpectShadow(RenderWithBuffer({.file = "light"}));
}

// A window of one unit, cut by a shader into a square of 1.6. Through it the eye sees the shadow of its
// frame.
TEST_F(ShadowsOn, AWallHaveTheHolesOfShaders) {
  frame.groups.pop_back();
  Add(Square(1.6, kWall / 2, kWhite), Surface());
  frame.groups.back().shaders = {ShaderOf("HOLE", At({0, 0, kWall / 2}))};
  const auto expectShadow = [](const Picture& picture) {
    ASSERT_EQ(picture.width, kSize);
    for (int column = 0; column < kSize; ++column) {
      const double x = (column - kSize / 2) * kWall / kSize;  // on the wall
      const bool showsFrame = std::abs(x) > 1 && std::abs(x) < 1.6;
      const double fromMiddle = std::abs(x - 2);  // of the shadow
      if (std::abs(fromMiddle - 1) < 0.25 || std::abs(fromMiddle - 1.6) < 0.25) continue;
      const bool isDark = !showsFrame && fromMiddle > 1 && fromMiddle < 1.6;
      EXPECT_EQ(picture.At(column, kSize / 2).red == 0, isDark) << column;
    }
  };
  frame.settings.quality |= kTransparency;
  {
    SCOPED_TRACE("from a buffer");
    expectShadow(RenderWithBuffer({.file = "light"}));
  }
  SCOPED_TRACE("by rays");
  TheLight().shadowBuffer.reset();
  TheLight().rayShadows = RayShadows{};
  frame.settings.quality = kRayTraced | kTransparency;
  expectShadow(Render());
}
