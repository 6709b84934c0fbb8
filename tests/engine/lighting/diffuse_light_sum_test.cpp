#include "engine/lighting/diffuse_light_sum.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/light_preparation.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/heaps.h"
#include "tests/engine/shading/lit_surface.h"

using namespace engine;

namespace {

// A surface that rays see which gather light.
class GatheredLight : public testing::Test {
 protected:
  GatheredLight() { InitHeaps(1 << 20); }
  ~GatheredLight() override {
    indirectLight = IndirectLight();
    frame = FrameState();
    FreeAllHeaps();
  }

  Color3 Gathered() {
    ShdwBuildLightList();
    frame.pass.gatherDepth = 1;
    const Color3 color = surface.Illuminated();
    frame.pass.gatherDepth = 0;
    return color;
  }

  LightAccumulation& AddCurve(LightRec& light) {
    LightAccumulation& accumulation = accumulations.emplace_back();
    accumulation.curve = &curve;
    accumulation.next = indirectLight.first;
    return *(indirectLight.first = light.accumulation = &accumulation);
  }

  // Means of up to 0.8 lose half of their light.
  LightResponseCurve curve{nullptr, 0.8f, 0.4f, 0.9f, 0.9f, {}};
  LitSurface surface;
  std::deque<LightAccumulation> accumulations;
};

void ExpectNear(const Color3& color, const Color3& expected) {
  EXPECT_NEAR(color.red, expected.red, 1e-5);
  EXPECT_NEAR(color.green, expected.green, 1e-5);
  EXPECT_NEAR(color.blue, expected.blue, 1e-5);
}

}  // namespace

// Matt surfaces look the same from everywhere.
TEST_F(GatheredLight, IsWhatTheEyeSeesOfAMattSurface) {
  std::mt19937 random(7);
  std::uniform_real_distribution<float> within(-3, 3), share(0, 1);
  const auto color = [&] { return Color3{share(random), share(random), share(random)}; };
  for (int i = 0; i < 3; ++i) surface.AddLight(within(random), within(random), within(random));
  for (int i = 0; i < 100; ++i) {
    for (LightRec& light : surface.ownLights) {
      light.position = {within(random), within(random), within(random)};
      light.color = color();
    }
    MaterialRec& material = surface.material;
    for (Color3* part : {&material.surface, &material.diffuseFactors, &material.ambientReflectance,
                         &material.translucency, &material.addedColor, &surface.sample.ambientLight}) {
      *part = color();
    }
    material.diffuseExponent = 2;
    surface.sample.flags = random() & (kFeatureAmbientScaled | kFeatureDiffuseFactors | kFeatureTranslucency |
                                       kFeatureDiffuseExponent | kFeatureAddedColor);
    const bool isTranslucent = surface.sample.flags & kFeatureTranslucency;
    material.colorMix = isTranslucent ? 0 : share(random);
    const Color3 seen = surface.Illuminated();
    ExpectNear(Gathered(), seen);
  }
}

TEST_F(GatheredLight, FollowsTheFramesSettings) {
  surface.AddLight(0, 0, 1);
  surface.material.surface = {0.8f, 0.4f, 0};
  surface.material.addedColor = {0.1f, 0.1f, 0.1f};
  surface.sample.flags = kFeatureAddedColor;
  AccumulationSetParameters(0.5f, 2, 0.75f);
  ExpectNear(Gathered(), {0.4f + 0.2f, 0.25f + 0.2f, 0.1f + 0.2f});
  AccumulationSetParameters(1, 0, 0);
  ExpectNear(Gathered(), {0.8f, 0.8f, 0.8f});  // grey
  uint8_t linked[] = {0x80};
  surface.group.linkedLights = linked;  // what it shines by itself comes from that light
  AccumulationSetParameters(1, 2, 1);
  ExpectNear(Gathered(), {0.8f, 0.4f, 0});
}

TEST_F(GatheredLight, OfALightMayFollowACurveOfItsOwn) {
  surface.AddLight(0, 0, 1).color = {0.25f, 0.25f, 0.25f};
  LightRec& curved = surface.AddLight(0, 0, 2);
  AddCurve(curved);
  ASSERT_TRUE(AccumulationAllocateBuffers(4));
  for (const float scale : {1.0f, 0.5f}) {
    AccumulationSetParameters(scale, 1, 1);
    AccumulationBegin(4);
    Color3 found[4];
    for (int i = 0; i < 4; ++i) {
      AccumulationBeginDirection(i);
      const float strength = float(i) / 2;  // 0.75 in the mean
      curved.color = {strength, strength, 0};
      if (i != 2) found[i] = Gathered();  // nothing is hit there
    }
    AccumulationFinish();
    for (int i = 0; i < 4; ++i) {
      AccumulationApply(found[i], i);
      const float plain = 0.25f * scale, halved = plain + float(i) / 4 * scale;
      ExpectNear(found[i], i == 2 ? Color3() : Color3{halved, halved, plain});
    }
  }
}

TEST_F(GatheredLight, OfAllPhotonsFollowsTheFirstOfTheirCurves) {
  LightRec &first = surface.AddLight(0, 0, 1), &second = surface.AddLight(0, 0, 1);
  LightAccumulation& curveOfFirst = AddCurve(first);
  AddCurve(second);
  EXPECT_EQ(TakePhotonAccumulation(surface.AddLight(0, 0, 1)), nullptr);
  EXPECT_EQ(TakePhotonAccumulation(first), &curveOfFirst);
  EXPECT_NE(TakePhotonAccumulation(second), &curveOfFirst);
  EXPECT_EQ(indirectLight.ofPhotons, &curveOfFirst);
  EXPECT_EQ(first.accumulation, nullptr);
  Color3 color{0.8f, 0, 3};
  ApplyPhotonAccumulationCurve(color);
  ExpectNear(color, {0.4f, 0, 3});
}

// Whatever ambient light the surface takes, and however maps darken it.
TEST_F(GatheredLight, IsAddedWhole) {
  surface.group.featureFlags = surface.sample.flags = kFeatureAmbientScaled;
  surface.material.ambientReflectance = {0.5f, 1 / 256.f, 0};
  ShdwAddAmbientLight(surface.sample, {0.25f, 0.25f, 0.25f});
  ExpectNear(surface.Illuminated(), {0.25f, 0.25f, 0});
}
