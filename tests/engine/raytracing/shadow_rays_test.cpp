#include "engine/raytracing/shadow_rays.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/runtime/color_math.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

using test_support::ExpectColor;

// A wide floor at z = 0 under a white light at z = 4. Samples of the picture lie side by side on the floor,
// one unit apart.
class ShadowRays : public testing::Test {
 protected:
  ShadowRays() {
    floor.flags |= kGroupInPass;
    sample.group = &floor;
    sample.facet = &AddSquare(floor, 50, 0);
    sample.material = &floor.material;
    SetSampleDefaults(sample);
    light.position = {0, 0, 4};
    light.color = {1, 1, 1};
  }

  // Across the way to the light.
  static FacetRec& AddSquare(GroupRec& group, double halfSide, double z) {
    const double a = halfSide;
    return test_support::RayScene::AddFacet(group, {{-a, -a, z}, {a, -a, z}, {a, a, z}, {-a, a, z}});
  }

  GroupRec& AddVolume(double bottom, double top, const Color3& passing, float scale) {
    GroupRec& group = scene.AddGroup();
    group.featureFlags |= kFeatureVolume;
    group.material.absorptionLogarithm = {std::log(passing.red), std::log(passing.green),
                                          std::log(passing.blue)};
    group.material.volumeScale = scale;
    AddSquare(group, 10, bottom);
    AddSquare(group, 10, top);
    return group;
  }

  Color3 LightAt(double x, double y = 0) {
    if (!rayTracer.contexts) scene.Prepare();
    sample.point = sample.surfacePoint = {x, y, 0};
    AnswerOf(sample, light).color = light.color;
    return RaytShadowTest(sample, light) ? AnswerOf(sample, light).color : Color3();
  }

  test_support::RayScene scene;
  GroupRec& floor = scene.AddGroup();
  ShadingSampleRec sample;
  LightRec light;
};

TEST_F(ShadowRays, EndAtWhatStandsInTheirWay) {
  AddSquare(scene.AddGroup(), 1, 2);
  struct Case {
    const char* name;
    uint32_t flags, flags2;
    double halfSide;  // of the shadow
  };
  for (const Case& test : {Case{"point light", 0, 0, 2}, Case{"parallel light", kLightParallel, 0, 1},
                           Case{"light through volumes", 0, kLightTranslucency, 2}}) {
    SCOPED_TRACE(test.name);
    light.flags = test.flags;
    light.flags2 = test.flags2;
    light.direction = {0, 0, 1};
    for (const double side : {-1, 1}) {
      ExpectColor(LightAt(side * (test.halfSide - 0.001)), {});
      ExpectColor(LightAt(0, side * (test.halfSide - 0.001)), {});
      ExpectColor(LightAt(side * (test.halfSide + 0.001)), light.color);
    }
  }
}

TEST_F(ShadowRays, AreNotStoppedBySurfacesThatTheLightLiesIn) {
  light.position.z = 3.7;
  scene.AddFacet(scene.AddGroup(), {{-1, -2, 3.3}, {1, -2, 3.3}, {1, 2, 4.1}, {-1, 2, 4.1}});
  for (double x = -3; x < 3; x += 0.01) ASSERT_EQ(LightAt(x).red, 1) << x;
}

TEST_F(ShadowRays, TakeTheColorOfGlass) {
  GroupRec& glass = scene.AddGroup();
  glass.flags |= kGroupTransparent;
  glass.material.transparency = {1, 0.25f, 0};
  AddSquare(glass, 1, 2);
  for (const uint32_t flags2 : {uint32_t(0), uint32_t(kLightTranslucency)}) {
    light.flags2 = flags2;
    ExpectColor(LightAt(0), {1, 0.25f, 0});
    ExpectColor(LightAt(3), {1, 1, 1});
  }
  light.color = {-1, -1, -1};  // takes light away
  ExpectColor(LightAt(0), {-1, -0.25f, 0});
}

TEST_F(ShadowRays, PassWhatThrowsNoShadow) {
  GroupRec& group = scene.AddGroup();
  AddSquare(group, 1, 2);
  uint8_t excluded[4] = {0x20};
  group.excludedLights = excluded;
  for (const uint32_t flags2 : {uint32_t(0), uint32_t(kLightTranslucency)}) {
    light.flags2 = flags2;
    light.number = 2;
    EXPECT_EQ(LightAt(0).red, 1);
    light.number = 3;
    EXPECT_EQ(LightAt(0).red, 0);
    group.featureFlags = 0;
    EXPECT_EQ(LightAt(0).red, 1);
    group.featureFlags = kFeatureCastsShadows;
  }
}

TEST_F(ShadowRays, FadeWithinTheirRange) {
  light.flags = kLightShadowRange;
  AddSquare(scene.AddGroup(), 1, 1);
  AddSquare(scene.AddGroup(), 1, 2);
  const auto lightWithin = [&](float range) {
    light.shadowRange = range;
    light.inverseShadowRange = 1 / range;
    return LightAt(0).red;
  };
  EXPECT_EQ(lightWithin(0.9f), 1);
  EXPECT_NEAR(lightWithin(1.25f), 0.8, 1e-5);
  EXPECT_NEAR(lightWithin(4), 0.25 * 0.5, 1e-5);
}

TEST_F(ShadowRays, LoseLightInVolumes) {
  light.flags2 = kLightTranslucency;
  AddVolume(1, 3, {0.5f, 0.25f, 0.9f}, 1);
  ExpectColor(LightAt(0), {0.25f, 0.0625f, 0.81f});
  ExpectColor(LightAt(3), {std::pow(0.5f, 2.5f), std::pow(0.25f, 2.5f), std::pow(0.9f, 2.5f)});

  light.flags = kLightShadowRange;
  light.shadowRange = 4;
  light.inverseShadowRange = 0.25f;
  ExpectColor(LightAt(0), {0.25f + 0.75f / 4, 0.0625f + 0.9375f / 4, 0.81f + 0.19f / 4});
  light.shadowRange = 1;
  ExpectColor(LightAt(0), {1, 1, 1});
}

TEST_F(ShadowRays, LoseLightInTheInnermostOfVolumes) {
  light.flags2 = kLightTranslucency;
  AddVolume(0.5, 3.5, {0.5f, 0.5f, 0.5f}, 1);
  AddVolume(1, 2, {1, 0.25f, 1}, 1);
  ExpectColor(LightAt(0), {0.25f, 0.0625f, 0.25f});
}

TEST_F(ShadowRays, LoseLightFromTheFloorOfAVolumeOn) {
  light.flags2 = kLightTranslucency;
  AddVolume(-1, 1, {0.5f, 0.25f, 0.9f}, 1);
  floor.featureFlags = 0;
  ExpectColor(LightAt(0), {0.5f, 0.25f, 0.9f});
}

// The samples of a block share their light, and its rays where neighbouring cells agree.
TEST_F(ShadowRays, ShareTheLightOfABlock) {
  frame.settings.raster.antialiasing = true;
  frame.settings.raster.sampleRect = {-8, -8, 8, 8, 16, 16};
  frame.camera.projection.perspective = false;
  frame.counters.tracedShadowLights = 1;
  sample.rasterRect = frame.settings.raster.sampleRect;
  uint8_t mask[2];
  sample.coverageMask = mask;
  floor.shadingResolution = 4;
  light.flags = kLightParallel;
  light.direction = {0, 0, 1};
  scene.AddFacet(scene.AddGroup(), {{1.5, -9, 2}, {9, -9, 2}, {9, 9, 2}, {1.5, 9, 2}});
  scene.AddFacet(scene.AddGroup(), {{-3.5, -0.5, 2}, {-2.5, -0.5, 2}, {-2.5, 0.5, 2}, {-3.5, 0.5, 2}});
  scene.Prepare();

  const auto lightOf = [&](int32_t column, int32_t row, uint32_t covered) {
    sample.pixelColumn = column;
    sample.pixelRow = row;
    mask[0] = uint8_t(covered);
    mask[1] = uint8_t(covered >> 8);
    return LightAt(column, row).red;
  };
  EXPECT_EQ(lightOf(0, -4, 0xFFFF), 0.5f);
  EXPECT_EQ(lightOf(0, 0, 0x3333), 1);
  EXPECT_EQ(lightOf(0, 0, 0x0007), 2 / 3.0f);
  EXPECT_EQ(lightOf(4, 0, 0xFFFF), 0);

  EXPECT_EQ(lightOf(-4, 0, 0xFFFF), 15 / 16.0f);  // with a hole of one sample
  for (const int32_t row : {-4, 0}) lightOf(-8, row, 0xFFFF);
  lightOf(-4, -4, 0xFFFF);
  EXPECT_EQ(lightOf(-4, 0, 0xFFFF), 1);  // which the neighbours don't know
}

}  // namespace
}  // namespace engine
