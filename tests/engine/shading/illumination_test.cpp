#include "engine/shading/illumination.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "engine/runtime/shared_tables.h"
#include "tests/engine/shading/lit_surface.h"
#include "tests/support/resident_shadow.h"

namespace engine {
namespace {

constexpr double kDegree = std::numbers::pi / 180;

TEST(Illumination, FollowsTheCosineOfTheAngle) {
  for (const int degrees : {0, 30, 60, 89}) {
    LitSurface surface;
    surface.AddLight(7 * std::sin(degrees * kDegree), 0, 7 * std::cos(degrees * kDegree));
    EXPECT_NEAR(surface.Brightness(), std::cos(degrees * kDegree), 1e-6) << degrees;
  }
}

TEST(Illumination, LightsAddUp) {
  LitSurface surface;
  surface.AddLight(0, 0, 2).color = {0.5f, 0, 0.25f};
  surface.AddLight(0, 3, 3).color = {0.1f, 1, -0.1f};
  surface.material.surface = {1, 0.5f, 1};
  const Color3 color = surface.Illuminated();
  EXPECT_NEAR(color.red, 0.5 + 0.1 * std::sqrt(0.5), 1e-6);
  EXPECT_NEAR(color.green, 0.5 * std::sqrt(0.5), 1e-6);
  EXPECT_NEAR(color.blue, 0.25 - 0.1 * std::sqrt(0.5), 1e-6);
}

// The noise of all that follows stays as it is when a lamp is dimmed to nothing.
TEST(Illumination, BlackLightsDrawAsManyRandomNumbersAsOthers) {
  ResidentShadow shadow(64, 4, false);
  shadow.Look([](double, double) { return 0; });
  shadow.settings.mostSamples = 16;
  int drawing = 0;
  for (float footprint = 1; footprint < 3; footprint += 0.125f) {
    shadow.settings.minimumFootprint = footprint;
    const auto stateAfter = [&](float brightness) {
      LitSurface surface;
      surface.sample.parent = &surface.sample;
      surface.sample.flags |= kFeatureShadows;
      LightRec& light = surface.AddLight(0, 0, 2);
      light.color = {brightness, brightness, brightness};
      light.flags |= kLightShadowBuffer;
      light.shadow = &shadow.settings;
      tables.EngineRandomState = 1;
      EXPECT_EQ(surface.Brightness(), brightness);
      return tables.EngineRandomState;
    };
    EXPECT_EQ(stateAfter(0), stateAfter(1)) << footprint;
    drawing += stateAfter(1) != 1;
  }
  EXPECT_EQ(drawing, 8);
}

TEST(Illumination, HighlightsLieWhereTheLightIsMirrored) {
  LitSurface surface;
  LightRec& light = surface.AddLight(1, 0, 1);
  surface.material.surface = {};
  surface.material.specularExponent = 10;
  surface.sample.flags = kFeatureSpecular;
  for (const int degrees : {0, 10, 40}) {  // off the mirrored direction
    surface.sample.eye = {float(std::sin((degrees - 45) * kDegree)), 0,
                          -float(std::cos((degrees - 45) * kDegree))};
    light.color = {1, 1, 1};
    surface.sample.specularCutoff = 0.8f;
    const double highlight = std::pow(std::cos(degrees * kDegree), 10);
    EXPECT_NEAR(surface.Brightness(), degrees < 36 ? highlight : 0, 1e-5) << degrees;
    surface.sample.specularCutoff = 0;
    EXPECT_NEAR(surface.Brightness(), highlight, 1e-5) << degrees;
    light.color = {-1, -1, -1};
    surface.material.addedColor = {1, 1, 1};
    surface.sample.flags |= kFeatureAddedColor;
    EXPECT_EQ(surface.Brightness(), 1);
    surface.sample.flags = kFeatureSpecular;
  }
}

TEST(Illumination, LightFromBehindShowsOnlyThroughTranslucentSurfaces) {
  LitSurface surface;
  surface.AddLight(0, 0, -4);
  surface.material.translucency = {0.5f, 0.5f, 0.5f};
  EXPECT_EQ(surface.Brightness(), 0);
  surface.sample.flags = kFeatureTranslucency;
  EXPECT_FLOAT_EQ(surface.Brightness(), 0.5f);
  surface.ownLights[0].position.z = -3;
  EXPECT_EQ(surface.Brightness(), 1);
}

TEST(Illumination, MaterialShapesTheResult) {
  struct Case {
    const char* name;
    uint32_t flags;
    std::function<void(LitSurface&)> prepare;
    float expected;
  };
  // A grey surface of 0.5 under a light of 2 from the front.
  const Case cases[] = {
      {"plain", 0, [](auto&) {}, 1},
      {"ambient", 0,
       [](auto& s) {
         s.sample.ambientLight = {0.5f, 0, 0};
       },
       1.25f},
      {"ambient, scaled", kFeatureAmbientScaled,
       [](auto& s) {
         s.sample.ambientLight = {0.5f, 0, 0};
         s.material.ambientReflectance = {0.2f, 0, 0};
       },
       1.05f},
      {"ambient minimum", 0,
       [](auto& s) {
         s.sample.ambientMinimum = {3, 0, 0};
       },
       1.5f},
      {"knee", kFeatureDiffuseKnee, [](auto& s) { s.material.diffuseKnee = 0.8f; }, 1.6f},
      {"diffuse factors", kFeatureDiffuseFactors,
       [](auto& s) {
         s.material.diffuseFactors = {0.1f, 0, 0};
       },
       0.1f},
      {"colour mix", kFeatureDiffuseFactors,
       [](auto& s) {
         s.material.diffuseFactors = {0.1f, 0, 0};
         s.material.colorMix = 0.25f;
       },
       0.2f},
      {"added colour", kFeatureAddedColor,
       [](auto& s) {
         s.material.addedColor = {0.3f, 0, 0};
       },
       1.3f},
      {"reflection", 0,
       [](auto& s) {
         s.sample.reflection = {0.5f, 0, 0};
         s.material.reflectivity = {0.5f, 0, 0};
       },
       1.25f},
      {"no light left", 0,
       [](auto& s) {
         s.sample.ambientLight = {-9, 0, 0};
       },
       0},
  };
  for (const Case& test : cases) {
    LitSurface surface;
    surface.AddLight(0, 0, 4).color = {2, 0, 0};
    surface.material.surface = {0.5f, 0, 0};
    surface.sample.ambientMinimum = {-99, 0, 0};
    surface.sample.flags = test.flags;
    test.prepare(surface);
    EXPECT_NEAR(surface.Brightness(), test.expected, 1e-6) << test.name;
  }
}

TEST(Illumination, TransparencyMixesWhatIsClearAndWhatIsMissing) {
  struct Case {
    float opacity, clipped, alpha, transparency;
    bool visible;
    float expectedOpacity, expectedTransmission;
  };
  const Case cases[] = {
      {1, 1, 1, 0.25f, true, 1, 0.25f},
      {0.5f, 1, 1, 0.25f, true, 0.5f, 0.625f},
      {0.5f, 0.5f, 1, 0, true, 0.25f, 0.75f},
      {0.5f, 1, 0.5f, 0, true, 0.25f, 0.75f},
      {0, 1, 1, 0, false, 0, 1},
      {1, 1, 0, 0, false, 0, 1},
  };
  for (const Case& test : cases) {
    LitSurface surface;
    surface.sample.flags = kFeatureAlphaOpacity;
    surface.material.opacity = test.opacity;
    surface.sample.opacity = test.clipped;
    surface.material.alpha = test.alpha;
    surface.material.transparency = {test.transparency, test.transparency, test.transparency};
    EXPECT_EQ(SampleTransparency(surface.sample), test.visible);
    EXPECT_FLOAT_EQ(surface.sample.opacity, test.expectedOpacity);
    EXPECT_FLOAT_EQ(surface.sample.transmission.green, test.expectedTransmission);
  }
}

TEST(Illumination, FogHidesTheColorOrTheSurface) {
  LitSurface surface;
  frame.environment.fogKind = 1;
  frame.environment.fogColor = {0, 1, 0};
  frame.environment.fogEnd = 4;
  frame.environment.fogInverseLength = 0.25f;
  frame.environment.fogAmountRange = 1;
  const auto apply = [&](float distance, bool toAlpha) {
    frame.settings.fogToAlpha = toAlpha;
    surface.sample.fogDistance = distance;
    surface.sample.alpha = 1;
    surface.sample.color = {1, 0, 0};
    ApplyFog(surface.sample);
    return surface.sample;
  };
  EXPECT_FLOAT_EQ(apply(1, false).color.red, 0.75f);
  EXPECT_FLOAT_EQ(apply(1, false).color.green, 0.25f);
  EXPECT_EQ(apply(9, false).color.red, 0);
  EXPECT_FLOAT_EQ(apply(1, true).alpha, 0.75f);
  EXPECT_EQ(apply(1, true).color.red, 1);
  EXPECT_EQ(apply(9, true).color.red, 0);
  frame.environment.fogAmountRange = 2;
  EXPECT_EQ(apply(9, true).alpha, 0);
}

TEST(Illumination, GlowPassShowsTheGlowOfItsGroup) {
  LitSurface surface;
  surface.material.luminous = {0.5f, 0.5f, 0.5f};
  const auto glow = [&](float color, float threshold, int32_t group) {
    frame.pass.glowGroup = 3;
    surface.group.glowGroup = group;
    surface.material.luminousThreshold = threshold;
    surface.sample.color = {color, color, color};
    AddLuminousColor(surface.sample);
    return surface.sample.color.blue;
  };
  EXPECT_FLOAT_EQ(glow(0.25f, 0.2f, 3), 0.75f);
  EXPECT_FLOAT_EQ(glow(0.75f, 0.2f, 3), 1);
  EXPECT_FLOAT_EQ(glow(0.1f, 0.2f, 3), 0.5f);
  EXPECT_FLOAT_EQ(glow(0.25f, 0, 3), 0.5f);
  EXPECT_FLOAT_EQ(glow(0.25f, 0, 4), 0);
}

}  // namespace
}  // namespace engine
