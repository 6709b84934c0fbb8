#include <algorithm>
#include <cmath>
#include <vector>

#include "tests/engine/pictures/picture_of.h"
#include "tests/support/sample_jobs.h"

// Half of the way since the previous frame blurs.
constexpr double kShutter = 0.5;

// A square across the middle of the view, 10 away, where a pixel's side is 1. Its edges lie between samples.
class MotionBlur : public PictureOf {
 protected:
  static constexpr int kWidth = 96;
  static constexpr double kDistance = 10, kSide = 20.25;
  static constexpr Color kColor{255, 128, 64};

  MotionBlur() {
    frame.settings.width = frame.settings.height = kWidth;
    frame.settings.format = k32Bits | kBoxFilter;
    frame.settings.quality |= scene_writer::kMotionBlur;
    frame.camera.projection.scale = frame.camera.motionProjection.scale = kDistance;
    Add(Square(kSide, 0, kColor));
    Move({});
  }

  void Move(const Vector& way) {
    Group& group = frame.groups[0];
    group.placement = At({0, 0, kDistance});
    group.placementBefore = At({-way.x, -way.y, kDistance});
    group.isSmeared = true;
  }
};

static int LargestDifference(const Picture& a, const Picture& b) {
  int largest = 0;
  for (size_t i = 0; i < a.pixels.size(); ++i) {
    largest = std::max(largest, std::abs(a.pixels[i].alpha - b.pixels[i].alpha));
  }
  return largest;
}

static double Coverage(const Picture& picture) {
  double sum = 0;
  for (const ColorARGB& pixel : picture.pixels) sum += pixel.alpha / 255.0;
  return sum;
}

// The share of time for which a pixel is covered.
TEST_F(MotionBlur, ASquareSmearsOverHalfOfItsWay) {
  constexpr double kWay = 40;
  Move({kWay, 0, 0});
  for (const uint32_t steps : {0, 4}) {
    frame.smearSteps = steps;
    const Picture picture = Render();
    ASSERT_EQ(picture.width, kWidth);
    for (int column = 0; column < kWidth; ++column) {
      const double place = std::abs(column + 0.5 - kWidth / 2.0);
      const double share = ((kSide + kWay * kShutter) / 2 - place) / (kWay * kShutter);
      const ColorARGB& pixel = picture.At(column, kWidth / 2);
      const double tolerance = 255 / (kWay * kShutter) * (steps ? 2 : 1);  // a pixel's difference
      EXPECT_NEAR(pixel.alpha, 255 * std::clamp(share, 0.0, 1.0), tolerance) << column;
      if (pixel.alpha > 0) {
        EXPECT_NEAR(pixel.green, kColor.green, 1) << column;
      }
    }
    EXPECT_NEAR(Coverage(picture), kSide * kSide, 0.02 * kSide * kSide);
  }
}

TEST_F(MotionBlur, FollowsTheDirection) {
  Move({40, 0, 0});
  const Picture across = Render();
  Move({0, 40, 0});
  const Picture down = Render();
  Picture turned = down;
  for (int row = 0; row < kWidth; ++row) {
    for (int column = 0; column < kWidth; ++column) {
      turned.pixels[size_t(row) * kWidth + column] = down.At(row, column);
    }
  }
  EXPECT_LE(LargestDifference(across, turned), 16);

  Move({30, 30, 0});
  const Picture slanted = Render();
  const int end = int(kSide / 2 + 30 * kShutter / 2) - 2, middle = kWidth / 2;
  EXPECT_GT(slanted.At(middle + end, middle + end).alpha, 0);
  EXPECT_GT(slanted.At(middle - end, middle - end).alpha, 0);
  EXPECT_EQ(slanted.At(middle + end, middle - end).alpha, 0);
}

TEST_F(MotionBlur, AMovingCameraSmearsWhatStandsStill) {
  Move({30, -20, 0});
  const Picture moved = Render();
  Move({});
  frame.camera.placementBefore = At({30, -20, 0});
  EXPECT_LE(LargestDifference(moved, Render()), 1);
}

TEST_F(MotionBlur, WhatStandsBehindShowsThrough) {
  constexpr Color kWall{0, 0, 200};
  Add(Square(200, 11, kWall));
  Move({60, 0, 0});
  const Picture picture = Render();
  for (int column = 0; column < kWidth; ++column) {
    const double place = std::abs(column + 0.5 - kWidth / 2.0);
    const double share = std::clamp(((kSide + 30) / 2 - place) / 30, 0.0, kSide / 30);
    const ColorARGB& pixel = picture.At(column, kWidth / 2);
    EXPECT_EQ(pixel.alpha, 255);
    EXPECT_NEAR(pixel.red, 255 * share, 16) << column;
    EXPECT_NEAR(pixel.blue, 64 * share + 200 * (1 - share), 12) << column;
  }
}

// Beside the wall there is nothing, in front of which the moving square must not show it.
TEST_F(MotionBlur, WhatEndsBehindShowsNoFurther) {
  constexpr double kWay = 60, kEnd = 16, kWallDistance = 11, kUnit = kWallDistance / kDistance;
  Add(Square(50 * kUnit, kWallDistance, {0, 0, 200}));
  Move({kWay, 0, 0});
  for (const double side : {-1.0, 1.0}) {
    frame.groups[1].placement = At({side * (kEnd + 25) * kUnit, 0, 0});
    const Picture picture = Render();
    for (int column = 0; column < kWidth; ++column) {
      const double place = column + 0.5 - kWidth / 2.0;
      if (std::abs(side * place - kEnd) < 1) continue;  // the wall's edge
      const double share = ((kSide + kWay * kShutter) / 2 - std::abs(place)) / (kWay * kShutter);
      const ColorARGB& pixel = picture.At(column, kWidth / 2);
      const double covered = side * place > kEnd ? 1 : std::clamp(share, 0.0, kSide / (kWay * kShutter));
      EXPECT_NEAR(pixel.alpha, 255 * covered, 16) << side << ' ' << column;
      if (side * place < kEnd && pixel.alpha > 16) {
        EXPECT_NEAR(pixel.blue, kColor.blue, 8) << side << ' ' << column;
      }
    }
  }
}

TEST_F(MotionBlur, LightComesFromBesideThePicture) {
  constexpr double kEnd = 10, kLarge = 200, kWay = 56;  // the surface takes the first columns
  frame.groups.clear();
  Add(Square(kLarge, 0, kColor));
  const double middle = kEnd - kLarge / 2 - kWidth / 2.0;
  frame.groups[0].placement = At({middle, 0, kDistance});
  frame.groups[0].placementBefore = At({middle - kWay, 0, kDistance});
  frame.groups[0].isSmeared = true;
  Add(Square(kLarge, 11, {0, 0, 200}));
  const Picture picture = Render();
  for (int column = 0; column < kEnd; ++column) {
    const double share = 0.5 + (kEnd - column - 0.5) / (kWay * kShutter);
    EXPECT_NEAR(picture.At(column, kWidth / 2).red, 255 * share, 16) << column;
  }
}

TEST_F(MotionBlur, EndlessWaysDoNoHarm) {
  Add(Square(200, 11, kWhite));
  // What comes from too far for any number stays where it is.
  for (const auto& [way, green] : {std::pair{1e5, 255}, {1e12, 255}, {1e300, 128}}) {
    Move({way, 0.01 * way, 0});
    const Picture picture = Render();
    EXPECT_NEAR(picture.At(kWidth / 2, kWidth / 2).green, green, 8) << way;
  }
}

// Everything that a scene can have, but nothing moves.
TEST(MotionBlurOfStillScenes, ChangesNothing) {
  for (const uint32_t quality : {uint32_t(kTransparency), uint32_t(kDithering), uint32_t(kSkyGradient)}) {
    for (const float gamma : {1.0f, 2.2f}) {
      std::string files[2];
      for (const bool isBlurred : {false, true}) {
        const TemporaryFolder folder;
        folder.Write("cube.geo", test_support::CubeGeometry());
        Frame frame = test_support::SceneFrame();
        frame.settings.format = k32Bits;
        frame.settings.quality |= quality | kEdgeLines | (isBlurred ? uint32_t(kMotionBlur) : 0);
        frame.environment.sky = {1, {200, 100, 50}, {20, 40, 200}};
        frame.gamma = gamma;
        for (Group& group : frame.groups) {
          group.placementBefore = group.placement.value_or(Placement());
          group.isSmeared = true;
          group.outline = Outline{.silhouette = Outline::Line{{255, 0, 0}, 2}};
        }
        ControlFile job;
        job.pictures = Pictures::png;
        job.Init({.output = "out"});
        job.Main("out", frame);
        job.Quit();
        const EngineRun run = RunEngine(folder, job.Compose());
        EXPECT_EQ(run.error, "") << run.message;
        files[isBlurred] = folder.Read("out");
      }
      EXPECT_FALSE(files[0].empty());
      EXPECT_TRUE(files[0] == files[1]) << quality << ", gamma " << gamma;
    }
  }
}

// It would flash as it leaves.
TEST_F(MotionBlur, ANarrowBarIsAsFaintAtThePicturesEdge) {
  constexpr double kBar = 2, kWay = 48;
  frame.groups.clear();
  Mesh bar;
  for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
    bar.vertices.push_back({kBar / 2 * x, 200.0 * y, 0});
  }
  bar.facets = {{.color = kWhite, .corners = {1, 2, 3, 4}}};
  Add(bar);
  frame.groups[0].isSmeared = true;
  const double expected = 255 * kBar / (kWay * kShutter);
  for (const double place : {0.0, -30.0, -40.0, -44.0, -46.0, -47.0}) {
    frame.groups[0].placement = At({place + 0.03, 0, kDistance});
    frame.groups[0].placementBefore = At({place + 0.03 - kWay, 0, kDistance});
    const Picture picture = Render();
    int most = 0;
    for (int column = 0; column < kWidth; ++column) {
      most = std::max<int>(most, picture.At(column, kWidth / 2).alpha);
    }
    EXPECT_GT(most, 0.8 * expected) << place;
    EXPECT_LT(most, 2.5 * expected) << place;  // a bit of what is cut off gathers there
  }
}

// Rounding may tell that it goes up a little.
TEST_F(MotionBlur, TheFirstAndTheLastRowAreLikeAllOthers) {
  frame.groups.clear();
  Add(Square(200, 0, kColor));
  for (const double up : {-1e-6, 0.0, 1e-6}) {
    frame.groups[0].placement = At({-100, 0, kDistance});
    frame.groups[0].placementBefore = At({-148, up, kDistance});
    frame.groups[0].isSmeared = true;
    const Picture picture = Render();
    for (int column = 0; column < kWidth; ++column) {
      const int middle = picture.At(column, kWidth / 2).alpha;
      EXPECT_NEAR(picture.At(column, 0).alpha, middle, 20) << column << ", " << up;
      EXPECT_NEAR(picture.At(column, kWidth - 1).alpha, middle, 20) << column << ", " << up;
    }
  }
}
