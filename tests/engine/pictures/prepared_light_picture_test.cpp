#include <gtest/gtest.h>

#include "tests/engine/pictures/picture_of.h"

// Lights whose parts are worked out before the picture.
namespace {

class PreparedLights : public PictureOf {
 protected:
  PreparedLights() {
    frame.settings.quality = kRayTraced;
    Add(Square(20, 8, kWhite), Surface{.specular = {}});
  }

  std::vector<Picture> RenderOneAfterTheOther(const std::vector<Frame>& frames) {
    folder.Write("scene.geo", geometry.Content());
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.frameCount = uint32_t(frames.size()), .output = "out"});
    int count = 0;
    for (const Frame& each : frames) job.Main("out" + std::to_string(count++), each);
    job.Quit();
    const EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    std::vector<Picture> pictures;
    for (int i = 0; i < count; ++i) pictures.push_back(ReadPng(folder / ("out" + std::to_string(i))));
    return pictures;
  }
};

void ExpectSame(const Picture& picture, const Picture& expected) {
  ASSERT_EQ(picture.width, 33);
  ASSERT_EQ(picture.width, expected.width);
  for (int row = 0; row < 33; ++row) {
    for (int column = 0; column < 33; ++column) {
      ASSERT_EQ(picture.At(column, row), expected.At(column, row)) << column << ", " << row;
    }
  }
}

}  // namespace

TEST_F(PreparedLights, ChangeTheirStrengthByACurve) {
  constexpr Response kHalf{0.8f, 0.4f, 0.9f, 0.9f}, kSame{0.25f, 0.25f, 0.75f, 0.75f};
  const struct {
    Response curve;
    uint16_t grey;
    float intensity;
    double expected;
  } cases[] = {
      {kHalf, 32768, 1, 0.25}, {kHalf, 16384, 2, 0.25},  // the curve holds for a light of intensity 1
      {kHalf, 62259, 1, 0.95}, {kSame, 6554, 1, 0.1},   {kSame, 32768, 1, 0.5}, {kSame, 49152, 0.5, 0.375},
  };
  for (const auto& [curve, grey, intensity, expected] : cases) {
    frame.lights = {{.red = grey, .green = grey, .blue = grey, .intensity = intensity, .response = curve}};
    EXPECT_NEAR(MiddleGrey(), expected * 255, 1) << grey << " x " << intensity;
  }
}

// With a curve they end where nobody sees it.
TEST_F(PreparedLights, ReachAsFarAsTheyAreBright) {
  constexpr double kWall = 8;
  for (const float intensity : {0.5f, 2.0f, 20.0f}) {
    for (const double expected : {0.1, 0.01, 0.005}) {
      const double distance = kWall * std::sqrt(expected / intensity);
      frame.lights = {{.kind = Light::point,
                       .intensity = intensity,
                       .placement = Placement(),
                       .falloff = Falloff{.distance = float(distance)}}};
      const bool mayEnd = expected < 2 / 255.0;
      EXPECT_NEAR(MiddleGrey(), expected * 255, mayEnd ? 2 : 1) << intensity << " at " << distance;
    }
  }
}

TEST_F(PreparedLights, TakeTheirOwnGroupsOutOfThePicture) {
  frame.lights = {{.kind = Light::point,
                   .placement = Facing({-2, 0, 0}, {-2, 0, 1}),
                   .rayShadows = RayShadows(),
                   .hidesSources = true},
                  {.intensity = 0.25f}};
  for (const uint32_t quality : {kSmooth, kRayTraced}) {
    frame.settings.quality = quality;
    frame.groups.erase(frame.groups.begin() + 1, frame.groups.end());
    const Picture wall = Render();
    EXPECT_GT(wall.At(16, 16).red, 64);
    Add(Square(0.8, 4, {255, 0, 0}), Surface{.specular = {}});
    frame.groups.back().lights = {1};  // which leaves its groups where they are
    EXPECT_EQ(Middle().green, 0);
    frame.groups.back().lights = {0};
    ExpectSame(Render(), wall);
    std::swap(frame.groups.front(), frame.groups.back());
    ExpectSame(Render(), wall);
    std::swap(frame.groups.front(), frame.groups.back());
  }
  for (Group& group : frame.groups) group.lights = {0};
  EXPECT_EQ(MiddleGrey(), 0);
}

// The light of a glowing square in front of the wall falls there whether the square shows or not.
TEST_F(PreparedLights, ShineFromGroupsThatDoNotShow) {
  Add(Square(2, 4, kWhite), Surface{.specular = {}, .luminosity = 255});
  frame.groups.back().lights = {0};
  frame.lights = {{.kind = Light::point,
                   .falloff = Falloff{.distance = 2},
                   .area = AreaLight{.source = AreaLight::groups}}};
  const Picture seen = Render();
  frame.lights[0].hidesSources = true;
  const Picture hidden = Render();
  EXPECT_EQ(seen.At(16, 16).red, 255);
  EXPECT_LT(hidden.At(16, 16).red, 255);
  EXPECT_GT(hidden.At(16, 16).red, hidden.At(3, 16).red);
  EXPECT_GT(hidden.At(3, 16).red, 0);
  EXPECT_EQ(hidden.At(3, 16), seen.At(3, 16));
}

// Whatever lights have, and however many there are, the next frame knows nothing of it.
TEST_F(PreparedLights, LeaveNothingBehind) {
  Add(Square(0.8, 4, kWhite), Surface{.luminosity = 255});
  Frame plain = frame, full = frame;
  plain.lights = {{.kind = Light::point, .rayShadows = RayShadows()}};
  full.groups.back().lights = {8, 32};
  full.lights.clear();
  for (int i = 0; i < 33; ++i) {
    full.lights.push_back({.kind = Light::point,
                           .intensity = i % 3 == 0 ? 0 : 0.03f,
                           .placement = Facing({i * 0.1 - 1.6, 0, 0}, {0, 0, 8}),
                           .rayShadows = RayShadows(),
                           .falloff = Falloff{.distance = 8},
                           .response = Response{0.3f, 0.1f, 0.6f, 0.8f},
                           .indirectResponse = Response{0.2f, 0.1f, 0.6f, 0.9f},
                           .hidesSources = i == 32});
    Light& light = full.lights.back();
    if (i % 2 == 0) {
      light.area = AreaLight{.width = 1, .height = 1, .samples = 9, .raySamples = 4, .blockerDistance = 0.1f};
    }
    if (i % 4 == 1) light.ball = BallLight{.radius = 0.3f, .samplesOnASide = 3, .optimization = 0.5f};
    if (i == 8) light.area->source = AreaLight::groups;
  }
  const std::vector<Picture> pictures = RenderOneAfterTheOther({plain, full, plain});
  ExpectSame(pictures[2], pictures[0]);
  const ColorARGB lit = pictures[1].At(4, 4);
  EXPECT_GT(lit.red, 0);
  EXPECT_LT(lit.red, 255);
}
