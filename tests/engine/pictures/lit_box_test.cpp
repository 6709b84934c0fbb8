#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// A box with a lamp in its ceiling, two blocks in it, and walls that colour each other.
namespace {

class LitBox : public PictureOf {
 protected:
  static constexpr int kWidth = 96;
  static constexpr Color kGrey{204, 204, 204}, kRed{204, 51, 51}, kGreen{51, 204, 51};

  LitBox() {
    frame.settings.width = frame.settings.height = kWidth;
    frame.settings.quality = kRayTraced;
    frame.camera.projection = {.scale = 1.45 * kWidth, .y = -1};
    frame.globalIllumination = GlobalIllumination{.directions = 800};
  }

  // Seen from the middle of its open side. The same box may be of any size, anywhere.
  void Build(double size, const Placement& place) {
    const Placement inPlace = Scaled(size) * place;
    const auto add = [&](const Mesh& mesh, const Placement& placement) {
      Add(mesh, Surface{.specular = {}});
      frame.groups.back().placement = placement * inPlace;
    };
    constexpr double kQuarter = std::numbers::pi / 2;
    add(Square(2, 1, kGrey), At({0, 0, 4}));
    add(Square(2, 1, kGrey), TurnedAboutX(kQuarter) * At({0, 0, 4}));
    add(Square(2, 1, kGrey), TurnedAboutX(-kQuarter) * At({0, 0, 4}));
    add(Square(2, 1, kRed), TurnedAboutY(-kQuarter) * At({0, 0, 4}));
    add(Square(2, 1, kGreen), TurnedAboutY(kQuarter) * At({0, 0, 4}));
    add(shapes::Block({0.6, 1.2, 0.6}, kGrey), TurnedAboutY(-kQuarter * 2 / 9) * At({-0.35, -0.4, 4.35}));
    add(shapes::Block({0.55, 0.55, 0.55}, kGrey), TurnedAboutY(0.2 * kQuarter) * At({0.4, -0.725, 3.7}));

    const auto width = float(0.8 * size);
    Placement lamp = TurnedAboutX(kQuarter) * place;
    lamp.origin = inPlace.Apply({0, 0.98, 4});
    frame.lights = {
        {.kind = Light::point,
         .intensity = 5.4f,
         .placement = lamp,
         .rayShadows = RayShadows(),
         .falloff = Falloff{.distance = float(0.5 * size)},
         .area = AreaLight{.width = width, .height = width, .samples = 400, .exponentX = 1, .exponentY = 1}}};
    frame.camera.placement = place;
  }
};

// With one reflection between the lamp and what is seen.
static void ExpectWhatAPathTracerFinds(const Picture& picture, double error) {
  const struct {
    int column, row;
    double red, green, blue;
  } kFound[] = {
      {48, 8, 42.4, 42.9, 34.8},   {20, 12, 60.9, 43.7, 40},      {48, 32, 174.7, 176.3, 168.3},
      {30, 26, 76.9, 69.8, 66.1},  {66, 40, 104.1, 118.7, 101.6}, {10, 40, 130.6, 34.9, 32.7},
      {12, 70, 53.8, 14.6, 13.5},  {86, 36, 37.8, 143.5, 35.9},   {82, 66, 20.5, 79.4, 19.8},
      {40, 60, 46.9, 50.6, 44.5},  {60, 78, 14.3, 12.8, 12.6},    {30, 88, 102.5, 95.4, 93.2},
      {47, 88, 104.5, 99.2, 98.4}, {28, 60, 38.3, 12.5, 12.4},    {73, 72, 9.8, 28.4, 9.6},
  };
  for (const auto& [column, row, red, green, blue] : kFound) {
    const ColorARGB color = picture.At(column, row);
    EXPECT_NEAR(color.red, red, error) << column << ", " << row;
    EXPECT_NEAR(color.green, green, error) << column << ", " << row;
    EXPECT_NEAR(color.blue, blue, error) << column << ", " << row;
  }
}

TEST_F(LitBox, ShowsWhatAPathTracerFinds) {
  Build(1, {});
  ExpectWhatAPathTracerFinds(Render(), 7);
}

TEST_F(LitBox, ShowsTheSameByPhotons) {
  frame.globalIllumination.reset();
  Build(1, {});
  frame.lights[0].photons = Photons{.thousands = 400,
                                    .referenceDistance = 0.5f,
                                    .mostBounces = 1,
                                    .survival = 1.f,
                                    .directRadius = 0.06f,
                                    .otherRadius = 0.1f};
  for (const auto& [replaceDirectLight, error] : {std::pair{false, 8}, {true, 14}}) {
    frame.lights[0].photons->replaceDirectLight = replaceDirectLight;
    ExpectWhatAPathTracerFinds(Render(), error);
  }
}

TEST_F(LitBox, LooksTheSameInAnySizeAndPlace) {
  constexpr int kNoise = 6;  // where a ray just meets or misses an edge
  Build(1, {});
  const Picture small = Render();
  frame.groups.clear();
  Build(300, TurnedAboutY(0.7) * TurnedAboutX(0.4) * At({2000, -100, 5000}));
  std::ranges::reverse(frame.groups);
  const Picture large = Render();
  int differing = 0;
  for (int row = 0; row < kWidth; ++row) {
    for (int column = 0; column < kWidth; ++column) {
      const ColorARGB a = small.At(column, row), b = large.At(column, row);
      differing += std::max({std::abs(a.red - b.red), std::abs(a.green - b.green),
                             std::abs(a.blue - b.blue)}) > kNoise;
    }
  }
  EXPECT_LT(differing, kWidth);
}

}  // namespace
