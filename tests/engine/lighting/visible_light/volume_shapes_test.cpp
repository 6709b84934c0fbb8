#include "engine/lighting/visible_light/volume_shapes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/runtime/vector_math.h"

namespace engine {
namespace {

constexpr double kEndless = 1e100;

// What a picture shows at (x, y), where 1 is as far to the side as ahead, down to a depth.
VolumeSegment ViewRay(double x, double y, double depth = kEndless) {
  return {{}, {x * depth, y * depth, depth}};
}

// Shines along a direction, within an angle from it.
void SetCone(LightRec& light, const Point& direction, double angle) {
  light.flags |= kLightSpot;
  PointScale(light.direction, direction, -1 / PointLength(direction));
  light.outerCosine = light.innerCosine = float(std::cos(angle));
  const double axis[] = {light.direction.x, light.direction.y, light.direction.z};
  const double square = std::cos(angle) * std::cos(angle);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      light.coneQuadric[row][column] = float(axis[row] * axis[column] - (row == column ? square : 0));
    }
  }
  light.coneNearDistance = 1e-9f;
}

class VolumeShapes : public testing::Test {
 protected:
  VolumeShapes() {
    light.position = {0, 0, 10};
    volume.outerRadius = 4;
    volume.innerColor = {1, 1, 1};
    volume.flags = kVolumeMixesRgb;
  }

  // 0 where it does not show.
  float Opacity(const VolumeSegment& ray, VolumeRay kind = VolumeRay::view) {
    AlphaColor result;
    const bool shows = light.flags & kLightSpot ? VolumeCone(light, volume, kind, ray, result)
                                                : VolumeSphere(light, volume, kind, ray, result);
    EXPECT_TRUE(std::isfinite(result.alpha));
    return shows ? result.alpha : 0;
  }

  LightRec light;
  LightVolumeRec volume;
};

TEST_F(VolumeShapes, ASphereFadesWithTheDistanceOfTheRay) {
  for (const double slope : {0.0, 0.1, 0.2, 0.3, 0.4, 0.43}) {
    const double distance = 10 * slope / std::sqrt(1 + slope * slope);
    EXPECT_NEAR(Opacity(ViewRay(slope, 0)), 1 - distance / 4, 1e-6) << slope;
    EXPECT_NEAR(Opacity(ViewRay(0, -slope, 100)), 1 - distance / 4, 1e-6) << slope;
  }
  const double touching = 4 / std::sqrt(100 - 16);
  EXPECT_GT(Opacity(ViewRay(touching - 1e-6, 0)), 0);
  EXPECT_EQ(Opacity(ViewRay(touching + 1e-9, 0)), 0);
}

TEST_F(VolumeShapes, SurfacesHideTheirShareOfIt) {
  volume.innerRadius = volume.outerRadius;
  const auto between = [](double from, double to) { return VolumeSegment{{0, 0, from}, {0, 0, to}}; };
  EXPECT_FLOAT_EQ(Opacity(between(0, 8)), 0.25f);
  EXPECT_FLOAT_EQ(Opacity(between(8, kEndless)), 0.75f);
  EXPECT_FLOAT_EQ(Opacity(between(7, 11)), 0.5f);
  EXPECT_EQ(Opacity(between(0, 6)), 0);
  EXPECT_EQ(Opacity(between(14, kEndless)), 0);
  EXPECT_EQ(Opacity(between(0, 8), VolumeRay::traced), 1);
  volume.flags |= kVolumeEndsAtSurface;
  EXPECT_EQ(Opacity(between(0, 8)), 1);
}

TEST_F(VolumeShapes, FadeByTheirExponent) {
  struct Case {
    uint32_t flags;
    float exponent, expected;
  };
  for (const Case& test : {Case{0, 1, 0.5f}, Case{kVolumePower | kVolumePowerAbove1, 3, 0.125f},
                           Case{kVolumePower, 3, 0.875f}}) {
    volume.flags = kVolumeMixesRgb | test.flags;
    volume.exponent = test.exponent;
    AlphaColor result;
    ASSERT_TRUE(VolumeSphere(light, volume, VolumeRay::view, {{2, 0, 0}, {2, 0, 100}}, result));
    EXPECT_FLOAT_EQ(result.alpha, test.expected);
    EXPECT_FLOAT_EQ(result.color.red, test.expected);  // on the way from black to white
  }
}

TEST_F(VolumeShapes, MixHuesTheShortWay) {
  volume.flags = 0;
  volume.outerHsv = {5.5f, 1, 1};
  volume.innerHsv = {6.5f, 1, 1};
  AlphaColor result;
  ASSERT_TRUE(VolumeSphere(light, volume, VolumeRay::view, {{2, 0, 0}, {2, 0, 100}}, result));
  EXPECT_EQ(result.color.red, 1);
  EXPECT_EQ(result.color.green, 0);
  EXPECT_EQ(result.color.blue, 0);
}

TEST_F(VolumeShapes, OnSurfacesLieBetweenTheRadii) {
  volume.innerRadius = 2;
  const auto ring = [&](double distance) {
    AlphaColor result;
    return VolumeRing(light, volume, {0, distance, 10}, result) ? result.alpha : 0;
  };
  const auto spill = [&](double distance) {
    AlphaColor result;
    return VolumeSpill(light, volume, {0, distance, 10}, result) ? result.alpha : 0;
  };
  for (const double dark : {0.0, 2.0, 4.0, 1e100}) {
    EXPECT_EQ(ring(dark), 0);
    EXPECT_EQ(spill(dark), 0);
  }
  EXPECT_FLOAT_EQ(ring(3.8), 1);
  EXPECT_FLOAT_EQ(ring(3.95), 0.5f);
  EXPECT_FLOAT_EQ(ring(2.9), 0.5f);
  EXPECT_FLOAT_EQ(spill(2.5), 0.75f);
}

TEST_F(VolumeShapes, ALineGlowsAroundAllOfIt) {
  light.axis = {0, -1, 0};  // down to the light, from an end that is 5 above it
  light.axisLength = 5;
  const auto glow = [&](const VolumeSegment& ray) {
    AlphaColor result;
    return VolumeLineGlow(light, volume, ray, result) ? result.alpha : 0;
  };
  EXPECT_FLOAT_EQ(glow({{1, 3, 0}, {1, 3, kEndless}}), 0.75f);
  EXPECT_FLOAT_EQ(glow({{0, 8, 0}, {0, 8, kEndless}}), 0.25f);
  EXPECT_FLOAT_EQ(glow({{0, -2, 0}, {0, -2, kEndless}}), 0.5f);
  EXPECT_FLOAT_EQ(glow({{0, 3, 0}, {0, 3, 8}}), 0.5f);
  EXPECT_EQ(glow({{0, 9, 0}, {0, 9, kEndless}}), 0);
  EXPECT_FLOAT_EQ(glow({{0, 3, 9}, {0, 3, 9}}), 0.75f);
}

// ---- Cones ----

TEST_F(VolumeShapes, RaysMeetAConeWhereTheirPointsAreInIt) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> number(-1, 1);
  const auto point = [&](double size) {
    return Point{size * number(random), size * number(random), size * number(random)};
  };
  int metCount = 0;
  for (int i = 0; i < 2000; ++i) {
    const double angle = 0.8 + 0.75 * number(random);
    SetCone(light, point(1), angle);
    const VolumeSegment ray = {point(20), point(20)};
    VolumeRange range = {-2, 3};
    const bool meets = VolumeClipCone(light, ray, range);
    metCount += meets;
    float largest = -1;
    for (double place = -2; place <= 3; place += 0.01) {
      const Point at = VolumePointAt(ray, place);
      const float cosine = VolumeConeCosine(light, {at, at});
      if (std::fabs(cosine - light.outerCosine) > 1e-3) {
        const bool isInside = meets && place >= range.from && place <= range.to;
        ASSERT_EQ(isInside, cosine > light.outerCosine) << "ray " << i << " at " << place;
      }
      largest = std::max(largest, cosine);
    }
    ASSERT_NEAR(VolumeConeCosine(light, VolumePart(ray, {-2, 3})), largest, 0.01) << "ray " << i;
  }
  EXPECT_GT(metCount, 500);
}

TEST_F(VolumeShapes, AGlanceFindsOnlySegmentsThatEnterTheInnerCone) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> number(-1, 1);
  const auto point = [&] { return Point{number(random), number(random), number(random)}; };
  int found = 0;
  for (int i = 0; i < 2000; ++i) {
    SetCone(light, point(), 1.5);
    light.innerCosine = float(number(random));
    const VolumeSegment segment = {PointAlong(light.position, point(), 9),
                                   PointAlong(light.position, point(), 9)};
    if (!VolumeEntersInnerCone(light, segment)) continue;
    ++found;
    ASSERT_GT(VolumeConeCosine(light, segment), std::max(light.innerCosine, light.outerCosine)) << i;
  }
  EXPECT_GT(found, 500);
}

// The ray runs along a side of the cone: what its quadratic equation has of a square is next to nothing.
TEST_F(VolumeShapes, RaysAlongTheSideOfAConeAreNotLost) {
  SetCone(light, {1, 0, 1}, std::atan(1));
  light.coneQuadric[0][0] = light.coneQuadric[2][2] = 0;
  light.coneQuadric[1][1] = -0.5f;
  const auto part = [&](double x) {
    VolumeRange range = {0, 1};
    return VolumeClipCone(light, {{x, 0, 0}, {x, 0, 40}}, range) ? VolumePart({{}, {0, 0, 40}}, range).from.z
                                                                 : -1;
  };
  EXPECT_NEAR(part(3), 10, 1e-5);
  EXPECT_NEAR(part(0.001), 10, 1e-5);
  EXPECT_EQ(part(-0.001), -1);
}

TEST_F(VolumeShapes, AConeShowsOnlyWhereItShines) {
  SetCone(light, {0, -1, 0}, 0.5);
  const double side = std::tan(0.5);  // at a depth of 10, one below the light
  const double beyond = 1e-4;
  EXPECT_GT(Opacity({{side - beyond, -1, 0}, {side - beyond, -1, 100}}), 0.5);
  EXPECT_EQ(Opacity({{side + beyond, -1, 0}, {side + beyond, -1, 100}}), 0);
  EXPECT_EQ(Opacity(ViewRay(0, 0.1)), 0);  // its mirror image above
  EXPECT_NEAR(Opacity({{0, -3, 0}, {0, -3, kEndless}}), 0.25, 1e-6);
  EXPECT_EQ(Opacity({{0, -5, 0}, {0, -5, kEndless}}), 0);
}

TEST_F(VolumeShapes, AConeTowardsTheViewerIsBrightestAtTheLight) {
  SetCone(light, {0, 0, -1}, 0.3);
  EXPECT_FLOAT_EQ(Opacity(ViewRay(0, 0)), 1);
  EXPECT_NEAR(Opacity(ViewRay(1e-4, 0)), 1, 1e-3);
  EXPECT_FLOAT_EQ(Opacity(ViewRay(0, 0, 8)), 0.5f);  // the half of it that lies in front of a surface

  volume.flags |= kVolumeLengthLimit;
  volume.inverseLengthLimit = 1 / 16.0f;
  volume.squaredLengthLimit = 256;
  EXPECT_FLOAT_EQ(Opacity(ViewRay(0, 0)), 0.25f);
}

TEST_F(VolumeShapes, AConeIsSoftBetweenItsAngles) {
  SetCone(light, {0, -1, 0}, 0.5);
  light.innerCosine = 1;
  const double angle = 0.4, distance = 2;
  const double x = distance * std::sin(angle), y = -distance * std::cos(angle);
  const double expected = (std::cos(angle) - std::cos(0.5)) / (1 - std::cos(0.5)) * 0.5;
  EXPECT_NEAR(Opacity({{x, y, 0}, {x, y, 100}}), expected, 1e-5);
}

TEST_F(VolumeShapes, OddValuesStaySound) {
  volume.innerRadius = volume.outerRadius = 0;
  EXPECT_EQ(Opacity(ViewRay(0, 0)), 0);
  volume.outerRadius = 4;
  EXPECT_EQ(Opacity({{0, 0, 10}, {1, 0, 10}}), 0);  // across the view
  EXPECT_EQ(Opacity({{0, 0, 10}, {0, 0, 10}}), 0);
  SetCone(light, {0, 0, -1}, 0.3);
  volume.intensity = 0.7f;
  EXPECT_EQ(Opacity({light.position, {0, 0, 20}}), 0.7f);
}

}  // namespace
}  // namespace engine
