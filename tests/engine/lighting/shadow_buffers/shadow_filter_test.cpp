#include "engine/lighting/shadow_buffers/shadow_filter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "engine/lighting/shadow_buffers/facet_depth_planes.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/lanes.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"
#include "tests/support/resident_shadow.h"

using namespace engine;

namespace {

constexpr int32_t kSize = 200;
constexpr double kScale = 100;

// A pixel of the camera on what a light sees. The light stands at the eye and looks along z.
struct LitPixel {
  ResidentShadow shadow;
  ShadowSettingsRec& settings = shadow.settings;
  GroupRec group;
  FacetRec facet;
  ShadingSampleRec sample;

  explicit LitPixel(bool isPerspective) : shadow(kSize, kScale, isPerspective) {
    std::mt19937 random(1);
    for (float& value : tables.RandomFloatTable) value = float(random() >> 24) / 256;
    sample.group = &group;
    sample.facet = &facet;
    settings.mostSamples = 64;
  }

  // Of a square pixel, in texels. `depthAt` is that of its surface, as the buffer was told.
  template <class DepthAt>
  float Fraction(double x, double y, double side, DepthAt depthAt) {
    const double corners[4][2] = {{x, y}, {x, y - side}, {x - side, y - side}, {x - side, y}};
    for (int i = 0; i < 4; ++i) {
      const double rayX = (corners[i][0] - kSize / 2) / kScale, rayY = (corners[i][1] - kSize / 2) / kScale;
      const double z = depthAt(rayX, rayY);
      const double away = settings.isPerspective ? z : 1;
      sample.pixelQuad[i] = {rayX * away, rayY * away, z};
    }
    settings.edge = {};
    return ShdoShadowFraction(sample, settings);
  }

  // Prepares the plane of a facet that lies on the surface.
  template <class DepthAt>
  void SetPlane(DepthAt depthAt) {
    const double rays[3][2] = {{-0.5, -0.5}, {0.5, -0.5}, {0, 0.5}};
    Point corners[3];
    for (int i = 0; i < 3; ++i) {
      const double z = depthAt(rays[i][0], rays[i][1]), away = settings.isPerspective ? z : 1;
      corners[i] = {rays[i][0] * away, rays[i][1] * away, z};
    }
    PrepareFacet(3, corners, false);
  }

  void PrepareFacet(int count, const Point* corners, bool facingTest, const Point& lightPosition = {}) {
    LightRec light;
    light.position = lightPosition;
    light.flags = kLightNoDiffuse;  // its highlights can still lie in the shadow
    light.shadow = &settings;
    lights.first = lights.firstOfAll = &light;
    ShdoFacetDepthPlanes(count, corners, facingTest);
    lights = {};
  }

  float DepthOfPlane(double x, double y) const {
    const double* plane = settings.facetPlane;
    return float(plane[0] * x + plane[1] * y + plane[2]);
  }
};

struct Kernel {
  bool isPerspective;
  uint32_t flags;
};
constexpr Kernel kKernels[] = {
    {true, 0},
    {true, kFeatureCastsShadows},
    {true, kFeaturePlaneShadows},
    {true, kFeatureCastsShadows | kFeaturePlaneShadows},
    {false, 0},
    {false, kFeatureCastsShadows},
    {false, kFeaturePlaneShadows},
    {false, kFeatureCastsShadows | kFeaturePlaneShadows},
};

// A wall, the left half of which lies in the shadow of a board. The share of light is that of the footprint,
// which reaches as far to each side as the pixel is wide.
TEST(ShadowFilter, ShadowEndsWhereTheLightPassesTheBlocker) {
  for (const Kernel& kernel : kKernels) {
    SCOPED_TRACE(testing::Message() << kernel.isPerspective << ' ' << kernel.flags);
    LitPixel pixel(kernel.isPerspective);
    pixel.sample.flags = kernel.flags;
    const auto wall = [](double, double) { return 10.0; };
    pixel.shadow.Look([](double x, double) { return x < 0 ? 4 : 10; });
    pixel.SetPlane(wall);
    for (const double side : {1.5, 3.0, 12.0}) {  // the first is taken texel by texel
      double error = 0;
      int count = 0;
      for (double x = -20; x < 20; x += 0.37, ++count) {
        const double expected = std::clamp(0.5 + x / side / 2, 0.0, 1.0);
        const float lit = pixel.Fraction(kSize / 2 + x, 70.2, side, wall);
        ASSERT_NEAR(lit, expected, side < 2 ? 1e-4 : 0.08) << side << ' ' << x;
        error += lit - expected;
      }
      EXPECT_NEAR(error / count, 0, 0.005);
    }
  }
}

TEST(ShadowFilter, ASurfaceShadowsOthersButNotItself) {
  for (const Kernel& kernel : kKernels) {
    const bool usesPlane = kernel.flags & kFeaturePlaneShadows;
    for (const double tilt : {0.0, 0.5, 1.5, 8.0}) {
      if (tilt > 2 && !usesPlane) continue;
      SCOPED_TRACE(testing::Message() << kernel.isPerspective << ' ' << kernel.flags << ' ' << tilt);
      LitPixel pixel(kernel.isPerspective);
      pixel.sample.flags = kernel.flags;
      // z = 10 + tilt x + y / 2
      const auto floor = [&](double x, double y) {
        return kernel.isPerspective ? 10 / (1 - (tilt * x + y / 2) / 10) : 10 + tilt * x + y / 2;
      };
      pixel.SetPlane(floor);
      for (const float nearer : {0.5f, 1.0f}) {
        pixel.shadow.Look([&](double x, double y) { return nearer * floor(x, y); });
        for (const double side : {0.3, 2.0, 9.0}) {
          for (double at = 40; at < 160; at += 7.3) {
            ASSERT_EQ(pixel.Fraction(at, 190 - at, side, floor), nearer == 1) << side << ' ' << at;
          }
        }
      }
    }
  }
}

// Of the footprint's four columns one is blocked, one is lit, one shows what lies far behind and one nothing.
TEST(ShadowFilter, TexelsFarBehindCanBeLeftOut) {
  for (const Kernel& kernel : kKernels) {
    SCOPED_TRACE(testing::Message() << kernel.isPerspective << ' ' << kernel.flags);
    LitPixel pixel(kernel.isPerspective);
    pixel.sample.flags = kernel.flags;
    const auto table = [](double, double) { return 10.0; };
    pixel.SetPlane(table);
    pixel.shadow.Look([&](double x, double) {
      constexpr double kDepths[] = {5, 10, 50, 0};
      return kDepths[int(std::floor(x * kScale)) & 3];
    });
    const bool nearOnly = kernel.flags & kFeatureCastsShadows;
    EXPECT_NEAR(pixel.Fraction(102, 100, 1.9999, table), nearOnly ? 0.5 : 0.75, 1e-4);
    pixel.shadow.Look([](double, double) { return 0; });
    EXPECT_EQ(pixel.Fraction(102, 100, 2, table), 1);
  }
}

// The depths are those of a parallel light, with a bias of 0.5 and partial shadow over the next 2.
TEST(ShadowFilter, ShadowDeepensWithTheDistanceToTheBlocker) {
  LitPixel pixel(false);
  pixel.sample.parent = &pixel.sample;  // of a ray: covers what the settings say
  pixel.sample.point = {0.005, 0.005, 10};
  pixel.settings.minimumFootprint = 0.2f;
  pixel.settings.bias = 0.5;
  pixel.settings.softness = 4;
  const struct {
    double blocker;
    float lit;
  } cases[] = {{9.75, 1}, {9.5, 1}, {9, 0.75}, {8.5, 0.5}, {7.5, 0}, {3, 0}};
  for (const auto& [blocker, lit] : cases) {
    pixel.shadow.Look([&](double, double) { return blocker; });
    EXPECT_EQ(ShdoShadowFraction(pixel.sample, pixel.settings), lit) << blocker;
  }
}

TEST(ShadowFilter, OutsideTheBufferTheSettingsDecide) {
  constexpr double kNaN = std::numeric_limits<double>::quiet_NaN(), kInfinity = HUGE_VAL;
  const struct {
    Point point;
    float inside;
  } cases[] = {
      {{0, 0, 10}, 1},         {{9.9999, 0, 10}, 0.5}, {{-10, -10, 10}, 0.25}, {{0, 11, 10}, 0},
      {{0, 0, 0.005}, 0},      {{0, 0, -10}, 0},       {{kNaN, 0, 10}, 0},     {{0, 0, kNaN}, 0},
      {{0, -kInfinity, 5}, 0}, {{0, 0, kInfinity}, 0}, {{1e300, 0, 1}, 0},
  };
  LitPixel pixel(true);
  pixel.shadow.Look([](double, double) { return 0; });
  pixel.sample.parent = &pixel.sample;
  for (const auto& [point, inside] : cases) {
    SCOPED_TRACE(testing::Message() << point.x << ' ' << point.y << ' ' << point.z);
    pixel.sample.point = point;
    pixel.settings.outsideIsLit = false;
    EXPECT_NEAR(ShdoShadowFraction(pixel.sample, pixel.settings), inside, 0.001);
    pixel.settings.outsideIsLit = true;
    EXPECT_NEAR(ShdoShadowFraction(pixel.sample, pixel.settings), 1, 1e-6);
  }
}

// There a texel is not much wider than the steps of its coordinate, and no page follows.
TEST(ShadowFilter, TheLastTexelsOfAWideBufferAreItsOwn) {
  constexpr int32_t kWidth = 1023 * 64;
  ResidentMap map(32, kWidth, 2);
  LitPixel pixel(false);
  ShadowSettingsRec& settings = pixel.settings;
  settings.projection = {};
  settings.width = kWidth;
  settings.height = 2;
  settings.pages = map.image.pages[0];
  settings.tilesAcross = map.image.tilesAcross;
  for (int32_t column = kWidth - 4; column < kWidth; ++column) {
    for (int32_t row = 0; row < 2; ++row) std::memset(map.Texel(column, row), 0, 4);
  }
  pixel.sample.parent = &pixel.sample;
  pixel.sample.point = {kWidth, 1, 1};
  settings.outsideIsLit = true;
  for (const uint32_t most : {1, 64}) {
    settings.mostSamples = most;
    EXPECT_NEAR(ShdoShadowFraction(pixel.sample, settings), 1, 1e-6);
  }
}

// Positions go down one column of cells after the other, and their places in them through the random table.
TEST(ShadowFilter, LargeFootprintsTakeOneRandomPositionInEachCell) {
  LitPixel pixel(false);
  pixel.settings.mostSamples = 24;
  pixel.sample.parent = &pixel.sample;
  pixel.sample.point = {0, 0, 10};
  const auto isOpen = [](int32_t x, int32_t y) { return (x * 7 + y * 13) % 5 < 2; };
  pixel.shadow.Look([&](double x, double y) {
    return isOpen(int32_t(x * kScale + kSize / 2), int32_t(y * kScale + kSize / 2)) ? 10 : 1;
  });
  for (const float halfSize : {6.0f, 40.0f, 99.0f}) {
    pixel.settings.minimumFootprint = halfSize;
    RandomSteps random{tables.EngineRandomState = 77};
    const float lit = ShdoShadowFraction(pixel.sample, pixel.settings);
    auto u = uint8_t(random.Draw(8)), v = uint8_t(random.Draw(8));
    EXPECT_EQ(tables.EngineRandomState, random.state);
    int open = 0;
    const double right = 100 + halfSize, left = 100 - halfSize;
    const int rows = 5, columns = 4;  // the root of 24, and what it leaves
    for (int column = 0; column < columns; ++column) {
      for (int row = 0; row < rows; ++row) {
        const double x = left + (column + tables.RandomFloatTable[u++]) * (right - left) / columns;
        const double y = left + (row + tables.RandomFloatTable[v++]) * (right - left) / rows;
        open += isOpen(int32_t(x), int32_t(y));
      }
    }
    EXPECT_FLOAT_EQ(lit, float(open) / 20);
  }
}

// A farm has processors of both kinds. Soft edges make the order of the sums count.
TEST(ShadowFilter, FourLanesGiveTheSameBitsAsEight) {
  if (!hasEightLanes) GTEST_SKIP() << "This processor has one kind only.";
  std::mt19937 random(1);
  const auto between = [&](double low, double high) { return low + (high - low) * random() / 0x1p32; };
  const auto wall = [](double x, double) { return 10 + x; };
  int partlyLit = 0;
  for (const Kernel& kernel : kKernels) {
    LitPixel pixel(kernel.isPerspective);
    pixel.sample.flags = kernel.flags;
    pixel.shadow.Look([&](double x, double y) { return random() % 9 ? wall(x, y) + between(-2, 1) : 0; });
    pixel.SetPlane(wall);
    for (int i = 0; i < 200; ++i) {
      pixel.settings.softness = i % 2 ? 20 : 0;
      pixel.settings.fewestSamples = uint32_t(1 + i % 11);
      const double x = between(0, kSize), y = between(0, kSize), side = between(1, 8);
      const auto fraction = [&](bool isWide) {
        const Kept processor(hasEightLanes);
        hasEightLanes = isWide;
        tables.EngineRandomState = uint32_t(i) << 24;
        return pixel.Fraction(x, y, side, wall);
      };
      const float lit = fraction(true);
      ASSERT_EQ(fraction(false), lit) << kernel.flags << ", " << i;
      partlyLit += lit > 0 && lit < 1;
    }
  }
  EXPECT_GT(partlyLit, 1000);
}

TEST(ShadowFilter, WhatShadowLeavesOfALight) {
  LitPixel pixel(false);
  const auto wall = [](double, double) { return 10.0; };
  ShadowSettingsRec& settings = pixel.settings;
  const auto apply = [&](double x, float& factor, Color3& color) {
    pixel.Fraction(100 + x, 100, 2, wall);
    factor = 0.5f, color = {0.8f, 0.8f, 0.8f};
    settings.edge = {};
    return ShdoApplyShadow(pixel.sample, settings, factor, color);
  };
  pixel.shadow.Look([](double x, double) { return x < 0 ? 4 : 10; });
  float factor;
  Color3 color;
  EXPECT_TRUE(apply(5, factor, color));
  EXPECT_EQ(factor, 0.5f);
  EXPECT_TRUE(apply(1, factor, color));
  EXPECT_NEAR(factor, 0.375f, 1e-6);
  EXPECT_EQ(color.red, 0.8f);
  EXPECT_FALSE(apply(-5, factor, color));

  settings.isColored = true;
  settings.passing = {1, 0.5f, 0};
  settings.shadowed = {0, 0.5f, 1};
  EXPECT_TRUE(apply(-5, factor, color));
  EXPECT_EQ(factor, 0.5f);
  EXPECT_EQ(color.red, 0.8f);
  EXPECT_EQ(color.green, 0.4f);
  EXPECT_EQ(color.blue, 0);
  EXPECT_TRUE(apply(1, factor, color));
  EXPECT_NEAR(color.green, 0.7f, 1e-6);
  EXPECT_NEAR(color.blue, 0.6f, 1e-6);
}

// The next pixel of a row takes over two corners, but not from another surface.
TEST(ShadowFilter, NeighboringFacetsShareNoCorners) {
  LitPixel pixel(true);
  const auto wall = [](double, double) { return 10.0; };
  pixel.shadow.Look([](double x, double) { return x < -0.1 ? 4 : 10; });
  pixel.sample.sampleColumn = 4;
  EXPECT_EQ(pixel.Fraction(50, 100, 2, wall), 0);
  const ShadowSettingsRec::PixelEdge edge = pixel.settings.edge;
  pixel.sample.sampleColumn = 5;
  FacetRec next;
  pixel.sample.facet = &next;
  pixel.Fraction(110, 100, 2, wall);
  pixel.settings.edge = edge;
  EXPECT_EQ(ShdoShadowFraction(pixel.sample, pixel.settings), 1);
}

// What the plane says at a place of the facet is its depth there, less the slope within a texel.
TEST(FacetDepthPlanes, HoldTheFacetHoweverMuchOfItTheLightSees) {
  const Point light = {1, 2, -3};
  const struct {
    const char* name;
    int count;
    Point corners[4];
  } cases[] = {
      {"all", 3, {{-5, -5, 20}, {5, -5, 25}, {0, 5, 30}}},
      {"the first", 3, {{0, 0, 20}, {5, -5, -5}, {0, 5, -20}}},
      {"the last two", 3, {{0, 0, -20}, {5, -5, 15}, {0, 5, 20}}},
      {"only the fourth", 4, {{0, 0, -4}, {1, 0, -5}, {1, 0.1, -3.6}, {0, 1, 10}}},
      {"all four", 4, {{-5, -5, 20}, {5, -5, 20}, {5, 5, 20}, {-5, 5, 20}}},
  };
  for (const bool isPerspective : {true, false}) {
    for (const auto& [name, count, corners] : cases) {
      SCOPED_TRACE(testing::Message() << name << ' ' << isPerspective);
      LitPixel pixel(isPerspective);
      Matrix4d toLight;
      MatrixTranslate4d(toLight, -light.x, -light.y, -light.z);
      MatrixPreConcat4d(pixel.settings.projection, toLight);
      pixel.PrepareFacet(count, corners, false);
      const double* plane = pixel.settings.facetPlane;
      int seen = 0;
      for (double u = 0; u <= 1; u += 0.05) {
        for (double v = 0; u + v <= 1; v += 0.05) {
          const auto mix = [&](double Point::*part) {
            const double first = corners[0].*part;
            return first + u * (corners[1].*part - first) + v * (corners[count - 1].*part - first);
          };
          BufferPoint at;
          const Point point = {mix(&Point::x), mix(&Point::y), mix(&Point::z)};
          if (point.z - light.z < 0.5 || !ProjectToBuffer(pixel.settings, point, at)) continue;
          ++seen;
          const double slope = std::fabs(plane[0]) + std::fabs(plane[1]);
          const double found = plane[0] * at.x + plane[1] * at.y + plane[2];
          ASSERT_NEAR(found + slope, at.depth, 1e-5 * std::fabs(at.depth)) << u << ' ' << v;
        }
      }
      EXPECT_GT(seen, 5);
    }
  }
}

TEST(FacetDepthPlanes, OfFacetsThatHaveNone) {
  LitPixel pixel(true);
  const Point inFront[] = {{0, 0, -1}, {1, 0, -1}, {0, 1, -2}};
  pixel.PrepareFacet(3, inFront, false);
  EXPECT_LT(pixel.DepthOfPlane(100, 100), -1e19f);
  const Point edgeOn[] = {{0, 0, 5}, {1, 0, 10}, {1, 0, 5}};
  pixel.PrepareFacet(3, edgeOn, false);
  EXPECT_GT(pixel.DepthOfPlane(100, 100), 1e19f);
}

// A bent quadrangle that stands between the eye and the light: its plane is moved to the nearest corner.
TEST(FacetDepthPlanes, DarkSidesCountFromTheNearestCorner) {
  const Point corners[] = {{-1, -1, 10}, {1, -1, 10}, {1, 1, 10}, {-1, 1, 9}};
  LitPixel pixel(false);
  for (const bool facingTest : {false, true}) {
    pixel.PrepareFacet(4, corners, facingTest, {0, 0, 20});
    EXPECT_FLOAT_EQ(pixel.DepthOfPlane(0, 0), facingTest ? 9 : 10);
    pixel.PrepareFacet(4, corners, facingTest, {0, 0, 5});
    EXPECT_FLOAT_EQ(pixel.DepthOfPlane(0, 0), 10);
  }
}

}  // namespace
