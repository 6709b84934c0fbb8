#include "engine/lighting/indirect_light/light_lookup.h"

#include <functional>
#include <numbers>

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/lighting/indirect_light/lit_square.h"
#include "engine/lighting/indirect_light/refined_window.h"
#include "engine/runtime/color_math.h"
#include "tests/support/ray_scene.h"

using namespace engine;
using test_support::RayScene;

namespace {

constexpr int32_t kSide = 32;  // pixels of the picture

// A wall across the picture, a unit for each pixel, whose light is known everywhere.
class LitWall {
 public:
  using Light = std::function<Color3(double x, double y)>;

  explicit LitWall(Light light, int32_t spacing = 8, int32_t samplesPerSide = 4) {
    lightOf = std::move(light);
    lookCount = 0;
    wall.group = &group;
    other.group = &otherGroup;
    frame.settings.raster.samplesPerSide = samplesPerSide;
    frame.settings.raster.sampleRect = {.left = 0, .width = kSide * samplesPerSide};
    GiSettings& settings = gi.settings;
    settings.directions = 100;
    settings.coneAngle = 176;
    settings.normalTolerance = 30;
    settings.colorPrecision = 1;
    settings.interpolationThreshold = 0.5f;
    EXPECT_TRUE(GillBuildFalloffTables() && GillBuildDirections() && gi.samples.Begin() && gi.lights.Begin());
    const int32_t size = kSide + 3 * spacing + 1;
    gi.grid.rect = {.width = size, .height = size};
    gi.grid.offsetX = gi.grid.offsetY = float(spacing);
    gi.grid.spacing = spacing;
    cells.resize(size_t(size) * size_t(size));
    gi.grid.cells = cells.data();
    for (int32_t row = 0; row < size; ++row) {
      for (int32_t column = 0; column < size; ++column) {
        const uint32_t number = gi.samples.Add();
        gi.grid.At(column, row).first = number;
        GiSample& sample = gi.samples[number];
        sample.facet = &wall;
        sample.position = {double(column - spacing), double(row - spacing), 100};
        sample.normal = {0, 0, -1};
      }
    }
  }
  ~LitWall() {
    gi = {};
    lightSharing = {};
    lastLitSquare = {};
  }

  static GiSample& At(int32_t x, int32_t y) {
    const int32_t margin = gi.grid.spacing;
    return gi.samples[gi.grid.At(x + margin, y + margin).first];
  }

  static bool Look(GiSample& sample) {
    if (sample.flags & kGiEvaluated) return false;
    sample.flags |= kGiEvaluated;
    GillLightRecordOf(sample).seen.light.diffuse = lightOf(sample.position.x, sample.position.y);
    ++lookCount;
    return true;
  }

  // Whatever a lookup may ask for.
  static void PrepareAll() {
    const int32_t spacing = gi.grid.spacing;
    for (int32_t row = spacing; row <= kSide + spacing; row += spacing) {
      for (int32_t column = spacing; column <= kSide + spacing; column += spacing) {
        GillPrepareWindow({column, row}, Look);
      }
    }
  }

  // What a place between the pixels gets. It is like its pixel.
  Color3 Ask(double x, double y, const Vec3& bump = {}) {
    const int32_t samplesPerSide = frame.settings.raster.samplesPerSide;
    const GiSample& pixel = At(int32_t(std::floor(x)), int32_t(std::floor(y)));
    ShadingSampleRec sample;
    sample.facet = pixel.facet;
    sample.group = pixel.facet->group;
    sample.sampleX = float(x * samplesPerSide);
    sample.sampleY = float(y * samplesPerSide);
    sample.surfacePoint = {x, y, pixel.position.z};
    sample.baseNormal = pixel.normal;
    sample.normal = bump == Vec3() ? pixel.normal : bump;
    GatheredLight light;
    isMarked = !GillLookupIrradiance(sample, light);
    return light.diffuse;
  }

  RayScene scene;
  GroupRec &group = scene.AddGroup(), &otherGroup = scene.AddGroup();
  FacetRec wall, other;
  bool isMarked = false;
  static inline int lookCount = 0;

 private:
  static inline Light lightOf;
  std::vector<GiCell> cells;
};

template <class Visit>
void ForEachSample(Visit visit) {
  for (double y = 0; y < kSide; y += 0.25) {
    for (double x = 0; x < kSide; x += 0.25) visit(x, y);
  }
}

}  // namespace

TEST(LightLookup, FollowsLightThatChangesEvenly) {
  const auto light = [](double x, double y) { return Color3{float(x * 0.002 + y * 0.003), 1, 0}; };
  LitWall wall(light);
  wall.PrepareAll();
  EXPECT_EQ(wall.lookCount, 64);  // the corners of all blocks and of those around the picture
  ForEachSample([&](double x, double y) {
    // The first corners are smoothed with neighbours on one side only.
    const double tolerance = std::min(x, y) >= 8 ? 1e-5 : 0.02;
    const Color3 color = wall.Ask(x, y);
    ASSERT_NEAR(color.red, light(x, y).red, tolerance) << x << " " << y;
    ASSERT_NEAR(color.green, 1, 1e-5);
  });
}

TEST(LightLookup, LooksMoreOftenWhereLightChanges) {
  using Distance = double (*)(double x, double y);
  const Distance edges[] = {
      [](double x, double) { return x - 13.5; },
      [](double, double y) { return 18.5 - y; },
      [](double x, double y) { return (x + y - 30.5) / std::sqrt(2); },
      [](double x, double y) { return std::hypot(x - 15, y - 15) - 9; },
  };
  for (const Distance edge : edges) {
    LitWall wall([edge](double x, double y) { return Color3{edge(x, y) > 0 ? 1.0f : 0.0f, 0, 0}; });
    wall.PrepareAll();
    EXPECT_LT(wall.lookCount, 300);
    ForEachSample([&](double x, double y) {
      const double distance = edge(x, y);
      if (std::fabs(distance) < 3) return;
      ASSERT_NEAR(wall.Ask(x, y).red, distance > 0, 1e-5) << x << " " << y;
    });
  }
}

TEST(LightLookup, KeepsLightOnItsSurface) {
  using Change = void (*)(LitWall&, GiSample&);
  const Change changes[] = {
      [](LitWall& wall, GiSample& sample) { sample.facet = &wall.other; },
      [](LitWall&, GiSample& sample) { sample.position.z = 150; },
      [](LitWall&, GiSample& sample) {
        sample.position.z += sample.position.x * 4 / 3;
        sample.normal = {0.8f, 0, -0.6f};
      },
  };
  const auto isChanged = [](double x, double y) { return std::floor(x) + 2 * std::floor(y) > 40; };
  for (const Change change : changes) {
    LitWall wall([&](double x, double y) { return isChanged(x, y) ? Color3{0, 1, 0} : Color3{1, 0, 0}; });
    for (int32_t y = -8; y < kSide + 8; ++y) {
      for (int32_t x = -8; x < kSide + 8; ++x) {
        if (isChanged(x, y)) change(wall, wall.At(x, y));
      }
    }
    wall.PrepareAll();
    EXPECT_LT(wall.lookCount, 500);
    double darkCount = 0;
    ForEachSample([&](double x, double y) {
      const Color3 color = wall.Ask(x, y);
      ASSERT_EQ(isChanged(x, y) ? color.red : color.green, 0) << x << " " << y;
      darkCount += 1 - color.red - color.green;
    });
    EXPECT_LT(darkCount / kSide / kSide, 1);  // those with few neighbours look around by themselves
  }
}

TEST(LightLookup, TreatsRowsAndColumnsAlike) {
  const auto light = [](double x, double y) {
    return Color3{float(std::sin(x * 0.3) * std::cos(y * 0.2) * 0.5 + 0.5), x > 13.5 ? 1.0f : 0.0f, 0};
  };
  std::vector<Color3> colors;
  {
    LitWall wall(light);
    wall.PrepareAll();
    ForEachSample([&](double x, double y) { colors.push_back(wall.Ask(x, y)); });
  }
  LitWall turned([&](double x, double y) { return light(y, x); });
  turned.PrepareAll();
  auto color = colors.begin();
  ForEachSample([&](double x, double y) {
    ASSERT_LT(LargestPart(turned.Ask(y, x) - *color++), 1e-5) << x << " " << y;
  });
}

// Shaders may ask for any place; those outside the picture get the light at its border.
TEST(LightLookup, StaysInsideTheGrid) {
  for (const int32_t spacing : {2, 8, 32}) {
    LitWall wall([](double x, double y) { return Color3{float(std::sin(x * y)), 1, 0}; }, spacing, 1);
    gi.grid.looksEverywhere = spacing == 2;
    wall.PrepareAll();
    for (const float x : {-1e30f, -3.0f, 0.0f, 15.5f, kSide - 1.0f, kSide + 3.0f, 1e30f, NAN}) {
      for (const float y : {-1e30f, 0.0f, kSide - 1.0f, NAN}) {
        ShadingSampleRec sample;
        sample.facet = &wall.wall;
        sample.group = &wall.group;
        sample.sampleX = x;
        sample.sampleY = y;
        sample.baseNormal = sample.normal = {0, 0, -1};
        sample.surfacePoint = {15, 15, 100};
        GatheredLight light;
        EXPECT_TRUE(GillLookupIrradiance(sample, light));
        EXPECT_NEAR(light.diffuse.green, 1, 1e-5) << x << " " << y;
      }
    }
  }
}

TEST(LightLookup, MarksPlacesThatHaveLooked) {
  LitWall wall([](double, double) { return Color3{1, 1, 1}; });
  wall.PrepareAll();
  gi.settings.showsSamples = 1;
  int markedCount = 0;
  ForEachSample([&](double x, double y) {
    wall.Ask(x, y);
    markedCount += wall.isMarked;
  });
  EXPECT_EQ(markedCount, 16 * 16);  // 4 x 4 samples of the corner of each block
}

// The closer a surface's bump turns towards the light, the more of it the surface gets.
TEST(LightLookup, TurnsLightToBumps) {
  LitWall wall([](double, double) { return Color3{1, 1, 1}; });
  wall.PrepareAll();
  constexpr double kDegree = std::numbers::pi / 180;
  const auto at = [](double angle) {
    return Vec3{float(std::sin(angle * kDegree)), 0, float(-std::cos(angle * kDegree))};
  };
  GiSpot spot;
  spot.normal = at(0);
  Vec3 direction;
  const auto shareAt = [&](double angle) { return GillDirectionalFalloff(spot, direction, at(angle)); };

  // Light from everywhere lies within 88 degrees around the normal.
  for (const double angle : {0.0, 30.0, 60.0, 90.0, 135.0, 170.0, 180.0}) {
    const double share = std::clamp(0.5 + (90 - angle) / 176, 0.0, 1.0);
    EXPECT_NEAR(shareAt(angle), (3 - 2 * share) * share * share, 2e-4) << angle;
  }
  EXPECT_NEAR(wall.Ask(10.5, 10.5, at(60)).red, shareAt(60), 1e-5);
  // Light from one side follows the cosine of its angle. The turned surface sees fewer surroundings too.
  const double surroundings = shareAt(70);
  direction = at(50);
  EXPECT_NEAR(shareAt(70), surroundings * std::cos(20 * kDegree) / std::cos(50 * kDegree), 1e-5);
  EXPECT_NEAR(shareAt(0), 1, 1e-5);
  EXPECT_NEAR(shareAt(-45), 0, 1e-5);  // from behind
  direction = {direction.x / 2, 0, direction.z / 2};
  EXPECT_GT(shareAt(-45), 0.25f);
}

// A dark sample beside another surface looks again from a place half way to the next pixel.
TEST(LightLookup, MovesDarkSamplesOutOfCorners) {
  for (const bool sharesFacet : {true, false}) {
    LitWall wall([](double x, double y) { return Color3{x == 12 && y == 15 ? 0.0f : 1.0f, 0, 0}; }, 2, 1);
    gi.grid.looksEverywhere = true;
    for (int32_t y = -2; y < kSide + 4; ++y) {
      for (int32_t x = -2; x < 12; ++x) wall.At(x, y).facet = &wall.other;
    }
    const auto addWall = [&](double left, double right) {
      return &wall.scene.AddFacet(wall.group,
                                  {{left, -5, 100}, {right, -5, 100}, {right, 50, 100}, {left, 50, 100}});
    };
    FacetRec* const facets[] = {addWall(0, 12.4), addWall(12.4, 50)};
    wall.scene.Prepare();
    for (int32_t y = -2; y < kSide + 4; ++y) {
      for (int32_t x = 12; x < kSide + 4; ++x) wall.At(x, y).facet = facets[x > 12 || sharesFacet];
    }
    wall.PrepareAll();
    const GiSample& moved = wall.At(12, 15);
    EXPECT_DOUBLE_EQ(moved.position.x, 12.5);
    EXPECT_DOUBLE_EQ(moved.position.y, 15.5);
    EXPECT_EQ(moved.facet, facets[1]);
    EXPECT_EQ(SeenBy(moved).light.diffuse.red, 1);
    EXPECT_EQ(wall.At(13, 15).position.x, 13);
  }
}
