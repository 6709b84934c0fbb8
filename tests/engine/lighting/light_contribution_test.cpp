#include "engine/lighting/light_contribution.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "engine/raytracing/ray_tracer.h"
#include "tests/engine/shading/lit_surface.h"

namespace engine {
namespace {

bool IsLit(LitSurface& surface, LightRec& light) {
  ++surface.sample.sampleColumn;
  return LightContribution(surface.sample, light, surface.sample.normal);
}

float FactorAt(LitSurface& surface, LightRec& light, double distance) {
  light.position = {0, 0, 1 - distance};
  return IsLit(surface, light) ? AnswerOf(surface.sample, light).factor : 0;
}

TEST(LightContribution, FallsOffWithTheDistance) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, 1);
  EXPECT_EQ(FactorAt(surface, light, 1e6), 1);

  light.flags = kLightRange;
  light.range = 8;
  EXPECT_FLOAT_EQ(FactorAt(surface, light, 2), 0.75f);
  EXPECT_EQ(FactorAt(surface, light, 8), 0);
  EXPECT_EQ(FactorAt(surface, light, 9), 0);

  light.flags = 0;
  light.flags2 |= kLightInverseSquare;
  light.inverseSquareReference = 4;
  EXPECT_FLOAT_EQ(FactorAt(surface, light, 1), 4);
  EXPECT_FLOAT_EQ(FactorAt(surface, light, 2), 1);
  EXPECT_FLOAT_EQ(FactorAt(surface, light, 4), 0.25f);
}

TEST(LightContribution, SamplesOnTheLightAreNotLit) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, 0);
  light.flags2 |= kLightInverseSquare;
  light.inverseSquareReference = 4;
  for (const uint32_t flags : {uint32_t(0), uint32_t(kFeatureTranslucency)}) {
    surface.sample.flags = flags;
    EXPECT_FALSE(IsLit(surface, light));
    EXPECT_EQ(surface.Brightness(), 0);
  }
}

TEST(LightContribution, SpotsShineInTheirCone) {
  struct Case {
    uint32_t shape;
    float exponent, expected;  // half-way between the cosines
  };
  for (const Case& test : {Case{0, 1, 0.5f}, Case{kLightConeShaped | kLightConeSoft, 2, 0.25f},
                           Case{kLightConeShaped, 2, 0.75f}}) {
    LitSurface surface;
    LightRec& light = surface.AddLight(0, 0, 2);
    light.flags = kLightSpot;
    light.flags2 |= test.shape;
    light.coneExponent = test.exponent;
    light.innerCosine = 0.9f;
    light.outerCosine = 0.7f;
    const auto factorAt = [&](float cosine) {
      light.direction = {std::sqrt(1 - cosine * cosine), 0, -cosine};  // back from where it shines
      return IsLit(surface, light) ? AnswerOf(surface.sample, light).factor : 0;
    };
    EXPECT_EQ(factorAt(0.95f), 1);
    EXPECT_NEAR(factorAt(0.8f), test.expected, 1e-5);
    EXPECT_EQ(factorAt(0.69f), 0);
    EXPECT_EQ(factorAt(-0.95f), 0);
  }
}

TEST(LightContribution, LinesShineFromTheirNearestPoint) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, 2);  // the line runs to (6, 0, 2)
  light.flags = kLightLine;
  light.axis = {-1, 0, 0};
  light.axisLength = 6;
  const auto slopeAt = [&](double x) {  // of the way to the light
    surface.sample.point.x = x;
    EXPECT_TRUE(IsLit(surface, light));
    return AnswerOf(surface.sample, light).direction.x / -AnswerOf(surface.sample, light).direction.z;
  };
  EXPECT_NEAR(slopeAt(0), 0, 1e-6);
  EXPECT_NEAR(slopeAt(5), 0, 1e-6);
  EXPECT_NEAR(slopeAt(-2), 1, 1e-6);
  EXPECT_NEAR(slopeAt(8), -1, 1e-6);
}

TEST(LightContribution, ParallelLightsShineFromTheirDirection) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, -50);
  light.flags = kLightParallel;
  light.direction = {0, 0.6, -0.8};
  EXPECT_FLOAT_EQ(surface.Brightness(), 0.8f);
  light.direction = {0, 0.6, 0.8};
  EXPECT_EQ(surface.Brightness(), 0);
}

TEST(LightContribution, LightsMayBeSwitchedOff) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, 2);
  for (uint32_t mode = 0; mode < 8; ++mode) {
    light.flags2 = mode << 6;
    EXPECT_EQ(IsLit(surface, light), mode == 1 || mode == 2) << mode;
  }
  light.flags2 = 1 << 6;
  light.flags = kLightNoDiffuse | kLightNoSpecular;
  EXPECT_FALSE(IsLit(surface, light));
  light.flags = 0;
  uint8_t excluded[4] = {0, 0x20, 0, 0};
  surface.group.excludedLights = excluded;
  light.number = 9;
  EXPECT_TRUE(IsLit(surface, light));
  light.number = 10;
  EXPECT_FALSE(IsLit(surface, light));
}

TEST(LightContribution, SomeLightsShowInReflectionsOnly) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, 2);
  light.flags2 = 4 << 6;
  frame.globalIllumination = true;
  EXPECT_FALSE(IsLit(surface, light));
  const auto ray = std::make_unique<RayContextRec>();
  rayTracer.contexts = ray.get();
  rayTracer.depth = 1;
  for (const uint32_t kind : {kReflectionRay, kRefractionRay, kShaderRay}) {
    ray->kind = kind;
    EXPECT_EQ(IsLit(surface, light), kind != kShaderRay);
  }
  rayTracer = RayTracer();
}

TEST(LightContribution, AnswersTheSameQuestionFromMemory) {
  LitSurface surface;
  LightRec& light = surface.AddLight(0, 0, -2);  // behind the surface
  ShadingSampleRec& sample = surface.sample;
  const auto ask = [&](uint32_t flags) {
    sample.flags = flags;
    return LightContribution(sample, light, sample.normal);
  };
  EXPECT_TRUE(ask(kFeatureTranslucency));
  light.position.z = -1;  // would be in front, if it were looked at
  EXPECT_FALSE(ask(0));
  EXPECT_FLOAT_EQ(AnswerOf(surface.sample, light).cosine, -1);
  ++sample.sampleRow;
  EXPECT_TRUE(ask(0));
  light.position.z = 3;
  EXPECT_TRUE(ask(0));
  EXPECT_TRUE(ask(kFeatureTranslucency));  // a wider question is a new one
  EXPECT_FLOAT_EQ(AnswerOf(surface.sample, light).cosine, -1);
}

TEST(Fog, ClosesByItsCurve) {
  struct Case {
    uint32_t kind;
    double quarter, half, end, beyond;  // share of the way from start to end
  };
  const Case cases[] = {
      {1, 0.25, 0.5, 1, 1},
      {2, 1 - std::exp(-0.25), 1 - std::exp(-0.5), 1 - std::exp(-1), 1 - std::exp(-3)},
      {3, std::pow(0.25, 0.75), std::sqrt(0.5), 1, 1},
      {4, std::sqrt(0.4375), std::sqrt(0.75), 1, 1},
  };
  frame = FrameState();
  Environment& environment = frame.environment;
  environment.fogStart = 10;
  environment.fogEnd = 30;
  environment.fogInverseLength = 1 / 20.0f;
  environment.fogStartAmount = 0.2f;
  environment.fogAmountRange = 0.5f;
  for (const Case& test : cases) {
    environment.fogKind = test.kind;
    const auto expectShare = [&](float distance, double share) {
      EXPECT_NEAR(FogAmount(distance), 0.2 + 0.5 * share, 1e-6) << test.kind << " at " << distance;
    };
    expectShare(0, 0);
    expectShare(10, 0);
    expectShare(15, test.quarter);
    expectShare(20, test.half);
    expectShare(30, test.end);
    expectShare(70, test.beyond);
  }
  environment.fogEnd = 10;
  environment.fogInverseLength = INFINITY;
  for (environment.fogKind = 1; environment.fogKind <= 5; ++environment.fogKind) {
    EXPECT_FLOAT_EQ(FogAmount(10), 0.2f);
    EXPECT_FLOAT_EQ(FogAmount(10.5f), 0.7f);
  }
}

}  // namespace
}  // namespace engine
