#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tests/engine/pictures/picture_of.h"
#include "tests/support/sample_jobs.h"

using std::numbers::pi;

// Whole jobs, from a control file to the picture on disk, measured against what optics says.

TEST(CubeJob, ShowsTheFrontOfTheCubeInItsColor) {
  const TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  const EngineRun run = RunEngine(folder, test_support::CubeJob());
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_TRUE(run.deleted);

  const Picture picture = test_support::ReadPng(folder / "out.png");
  ASSERT_EQ(picture.width, 32);
  ASSERT_EQ(picture.height, 32);
  for (int row = 0; row < 32; ++row) {
    for (int column = 0; column < 32; ++column) {
      const bool inside = row >= 9 && row <= 23 && column >= 9 && column <= 23;
      EXPECT_EQ(picture.At(column, row), inside ? (ColorARGB{255, 255, 128, 64}) : ColorARGB())
          << "at " << column << ", " << row;
    }
  }
}

TEST_F(PictureOf, AMattSurfaceFollowsTheCosine) {
  Add(Square(4, 5, {255, 128, 64}));
  for (const double degrees : {0, 30, 60, 80}) {
    const double angle = degrees * pi / 180, light = std::cos(angle);
    frame.lights = {{.placement = Facing({}, {std::sin(angle), 0, light})}};
    const ColorARGB color = Middle();
    EXPECT_NEAR(color.red, 255 * light, 0.6) << degrees;
    EXPECT_NEAR(color.green, 128 * light, 0.6) << degrees;
    EXPECT_NEAR(color.blue, 64 * light, 0.6) << degrees;
  }
}

TEST_F(PictureOf, LightFadesWithTheSquareOfTheDistance) {
  Add(Square(4, 5, kWhite));
  for (const double distance : {2.0, 2.0 * std::numbers::sqrt2, 4.0}) {
    frame.lights = {{.kind = Light::point, .placement = At({0, 0, 5 - distance}), .referenceDistance = 2}};
    EXPECT_NEAR(MiddleGrey(), 255 * 4 / (distance * distance), 0.6) << distance;
  }
}

TEST_F(PictureOf, LightFadesToItsRange) {
  Add(Square(4, 5, kWhite));
  frame.lights = {{.kind = Light::point, .placement = At({0, 0, 2}), .range = 4}};
  EXPECT_NEAR(MiddleGrey(), 255 * (1 - 3.0 / 4), 0.6);
}

TEST_F(PictureOf, ASpotLightEndsAtItsCone) {
  Add(Square(8, 5, kWhite));
  const float outer = std::atan(0.5f);  // reaches 2.5 from the axis, 16.5 pixels
  frame.lights = {{.kind = Light::parallel, .intensity = 0}};
  frame.lights.push_back(
      {.kind = Light::point, .placement = Facing({}, {0, 0, 1}), .cone = Light::Cone{outer / 2, outer / 2}});
  const Picture picture = Render();
  const double edge = 33 * std::tan(outer / 2);
  for (int column = 0; column < kSize; ++column) {
    const double distance = std::abs(column - kSize / 2);
    if (std::abs(distance - edge) > 0.5) {
      EXPECT_EQ(picture.At(column, kSize / 2).red > 0, distance < edge) << column;
    }
  }
}

TEST_F(PictureOf, LightsAddUpOverTheAmbientLight) {
  Add(Square(4, 5, {200, 100, 50}));
  frame.lights = {{.intensity = 0.25f},
                  {.green = 0, .blue = 0, .intensity = 0.25f},
                  {.kind = Light::ambient, .intensity = 0.2f}};
  const ColorARGB color = Middle();
  EXPECT_NEAR(color.red, 200 * 0.7, 0.6);
  EXPECT_NEAR(color.green, 100 * 0.45, 0.6);
  EXPECT_NEAR(color.blue, 50 * 0.45, 0.6);
}

TEST_F(PictureOf, FogThickensAlongItsCurve) {
  frame.settings.quality |= kFogColors;
  Add(Square(4, 5, kWhite));
  const struct {
    Fog::Kind kind;
    double amount;
  } cases[] = {{Fog::linear, 0.25},
               {Fog::exponential, 1 - std::exp(-0.25)},
               {Fog::power, std::pow(0.25, 0.75)},
               {Fog::circular, std::sqrt(1 - 0.75 * 0.75)}};
  for (const auto& [kind, amount] : cases) {
    frame.environment.fog = {.kind = kind, .color = {}, .start = 4, .end = 8};
    EXPECT_NEAR(MiddleGrey(), 255 * (1 - amount), 0.6) << kind;
  }
}

// Each covers half of the light, whatever their order in the file; behind them all is black.
// A slanted plane leaves one part of a wall.
TEST_F(PictureOf, TheClipPlaneCutsWhereItMeetsTheWall) {
  constexpr double kDistance = 5;
  Add(Square(9, kDistance, kWhite));
  for (const uint32_t quality : {kSmooth, kRayTraced}) {
    frame.settings.quality = quality;
    for (const ClipPlane& plane :
         {ClipPlane{2, 1, 4.5}, ClipPlane{-3, 0, 5}, ClipPlane{9, 4, -1}, ClipPlane{0, 0, 4}}) {
      SCOPED_TRACE(testing::Message() << plane.a << ", " << plane.b << ", " << plane.c);
      frame.camera.clipPlane = plane;
      const Picture picture = Render();
      for (int row = 0; row < kSize; ++row) {
        for (int column = 0; column < kSize; ++column) {
          const double x = kDistance * (column - kSize / 2) / kSize,
                       y = kDistance * (row - kSize / 2) / kSize;
          const double behind = kDistance - (plane.a * x + plane.b * y + plane.c);
          if (std::fabs(behind) < 0.2) continue;  // a pixel on the cut
          EXPECT_EQ(picture.At(column, row).red, (behind > 0) == (plane.c >= 0) ? 255 : 0)
              << column << ", " << row;
        }
      }
    }
  }
}

TEST_F(PictureOf, CrossingTransparentSurfacesShowOnceEach) {
  frame.settings.quality |= kTransparency;
  frame.settings.format = k24Bits | kNoAntialiasing;
  frame.lights = {{.intensity = 0}};
  frame.ambient = kWhite;
  const Surface half = {.specular = {}, .opacity = 128};
  Add(Square(4, 5, {255, 0, 0}, 0.5), half);
  Add(Square(4, 5, {0, 0, 255}, -0.5), half);
  for (int order = 0; order < 2; ++order) {
    const Picture picture = Render();
    ASSERT_GT(picture.width, 0);
    const ColorARGB left = picture.At(10, 16), right = picture.At(22, 16);
    EXPECT_NEAR(std::max(left.red, left.blue), 128, 2);
    EXPECT_NEAR(std::min(left.red, left.blue), 64, 2);
    EXPECT_NEAR(left.red, right.blue, 1);
    EXPECT_NEAR(left.blue, right.red, 1);
    EXPECT_NE(left, right);
    std::swap(frame.groups[0], frame.groups[1]);
  }
}

static Mesh Disc(double radius, double distance, int corners) {
  Mesh mesh;
  mesh.vertices.push_back({0, 0, distance});
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * pi * i / corners;
    mesh.vertices.push_back({radius * std::cos(angle), radius * std::sin(angle), distance});
    mesh.facets.push_back({kWhite, {1, uint32_t(i + 2), uint32_t((i + 1) % corners + 2)}});
  }
  return mesh;
}

TEST_F(PictureOf, AntialiasingKeepsTheAreaOfADisc) {
  constexpr double kRadius = 50;  // in pixels
  frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(4);
  frame.settings.width = frame.settings.height = 110;
  frame.camera.projection.scale = kRadius * 5 / 2;
  Add(Disc(2, 5, 360));
  const Picture picture = Render();
  double area = 0;
  for (const ColorARGB& pixel : picture.pixels) area += pixel.alpha / 255.0;
  EXPECT_NEAR(area, pi * kRadius * kRadius, 0.002 * area);
}

TEST_F(PictureOf, BothFormatsHoldTheSamePixels) {
  frame.settings.format = k32Bits | kBoxFilter;
  frame.settings.quality |= kTransparency;
  Add(Disc(2, 5, 40));
  Add(Square(1, 4, {20, 200, 90}, 0.4), Surface{.opacity = 100});
  const Picture png = Render();
  EXPECT_EQ(Run(Pictures::native).error, "");
  const Picture native = test_support::ReadNativeImage(folder.Read("out"));
  ASSERT_EQ(native.width, kSize);
  EXPECT_EQ(native.pixels, png.pixels);
}

// The less memory there is, the lower are the bands that the picture is made of.
TEST_F(PictureOf, TheMemoryBudgetLeavesThePictureAlone) {
  frame.settings.format = k32Bits | kAdaptiveFilter;
  frame.settings.quality |= kTransparency | kSkyGradient;
  frame.camera.projection.y = -1;
  frame.settings.width = frame.settings.height = 200;
  frame.camera.projection.scale = 200;
  frame.environment.sky = {.horizon = {200, 210, 220}, .pole = {30, 60, 120}};
  Add(Disc(2, 5, 40));
  Add(Square(1.5, 4, {20, 200, 90}, 0.7), Surface{.opacity = 100});
  Add(Square(1.5, 4, {200, 20, 90}, -0.7), Surface{.opacity = 100});

  Picture pictures[2];
  for (const bool scarce : {false, true}) {
    const EngineRun run = Run(Pictures::png, [&](InterfaceRec& record) {
      if (scarce) record.memoryBudget = 4'000'000;
    });
    EXPECT_EQ(run.error, "") << run.message;
    pictures[scarce] = ReadPng(folder / "out");
  }
  EXPECT_GT(pictures[0].width, 0);
  EXPECT_TRUE(pictures[0].pixels == pictures[1].pixels);
}

// What one frame has used or changed must not show in the next.
TEST(Frames, LeaveNothingBehind) {
  const TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  folder.Write("picture.tga", test_support::MapPicture());
  std::vector<scene_writer::Frame> frames = {test_support::SceneFrame(), test_support::MapFrame(),
                                             test_support::ShapedFrame(), test_support::SceneFrame(),
                                             test_support::SkyFrame()};
  frames[3].settings.quality = scene_writer::kRayTraced | scene_writer::kTransparency;
  frames[3].groups[0].surface =
      scene_writer::Surface{.reflectivity = {200, 200, 200}, .tracesReflections = true};

  // In one order and then in the other, so that each frame follows another one than before.
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.frameCount = uint32_t(2 * frames.size()), .output = "out"});
  for (size_t i = 0; i < frames.size(); ++i) job.Main("forwards" + std::to_string(i), frames[i]);
  for (size_t i = frames.size(); i-- > 0;) job.Main("backwards" + std::to_string(i), frames[i]);
  job.Quit();
  const EngineRun run = RunEngine(folder, job.Compose());
  EXPECT_EQ(run.error, "") << run.message;
  for (size_t i = 0; i < frames.size(); ++i) {
    const std::string picture = folder.Read("forwards" + std::to_string(i));
    EXPECT_FALSE(picture.empty());
    EXPECT_TRUE(picture == folder.Read("backwards" + std::to_string(i))) << i;
  }
}

// The host stops the run at its n-th turn, in whatever the engine is doing.
static int turnsLeft;
static InterfaceRec* stoppedHost;

TEST_F(PictureOf, StoppingAtAnyTurnKeepsWhatWasWhole) {
  frame.settings.width = frame.settings.height = 12;
  frame.settings.format = k32Bits | kBoxFilter;
  frame.settings.quality |= kTransparency;
  Add(Disc(2, 5, 6));
  Add(Square(1, 4, {20, 200, 90}, 0.4), Surface{.opacity = 100});
  folder.Write("scene.geo", geometry.Content());

  for (const Pictures format : {Pictures::native, Pictures::png}) {
    const auto runUpTo = [&](int frameCount, int turns) {
      ControlFile job;
      job.pictures = format;
      job.Init({.frameCount = 2, .output = "out"});
      for (int i = 0; i < frameCount; ++i) job.Main("out", frame);
      return RunEngine(folder, job.Compose(), [=](InterfaceRec& record) {
        turnsLeft = turns;
        stoppedHost = &record;
        record.progressCallback = [] { stoppedHost->abort = --turnsLeft < 0; };
      });
    };
    const auto result = [&] { return folder.Has("out") ? folder.Read("out") : ""; };
    constexpr int kNever = 1 << 30;
    runUpTo(1, kNever);
    const std::string one = result();
    runUpTo(2, kNever);
    const std::string two = result();
    ASSERT_FALSE(one.empty());

    int stops = 0;
    for (int turns = 0; runUpTo(2, turns).aborted; turns += 1 + turns / 20) {
      const std::string left = result();
      EXPECT_TRUE(left.empty() || left == one || left == two) << turns << ": " << left.size() << " bytes";
      ++stops;
    }
    EXPECT_GT(stops, 50);
    EXPECT_EQ(result(), two);  // nothing is left of the stopped runs
  }
}

// As many modellers write the poles of balls, some with other last digits in the second corner.
TEST_F(PictureOf, AQuadrangleMayBeginWithACornerTwiceOrWithALine) {
  for (const uint32_t level : {uint32_t(kSmooth), uint32_t(kRayTraced)}) {
    frame.settings.quality = level;
    for (const Vector& second : {Vector{-9, -9, 5}, {0, -9, 5}, {-9, -9, 5.000002}, {0, -9, 5.001}}) {
      Mesh mesh;
      mesh.vertices = {{-9, -9, 5}, second, {9, -9, 5}, {0, 9, 5}};
      mesh.facets = {{.color = kWhite, .corners = {1, 2, 3, 4}}};
      frame.groups.clear();
      Add(mesh);
      EXPECT_EQ(MiddleGrey(), 255) << level << ", " << second.x << ", " << second.z;
    }
  }
}
