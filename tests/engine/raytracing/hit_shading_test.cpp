#include "engine/raytracing/hit_shading.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

using test_support::ExpectColor;

// Rays on behalf of one sample, which lies at the origin and looks along z.
class HitShading : public testing::Test {
 protected:
  HitShading() {
    run = RunState();
    eye.group = &nothing;
    eye.material = &nothing.material;
    SetSampleDefaults(eye);
  }
  ~HitShading() override { run = RunState(); }

  // A wide wall at z = 2.
  GroupRec& AddWall() {
    GroupRec& wall = scene.AddGroup();
    scene.AddFacet(wall, {{-9, -9, 2}, {9, -9, 2}, {9, 9, 2}, {-9, 9, 2}});
    return wall;
  }
  void AddLight(const Point& position) {
    light.position = position;
    light.color = {1, 1, 1};
    light.flags2 = 1 << 6;  // active in every pass
    lights.first = lights.firstOfAll = &light;
  }

  Color3 ColorTowards(double x, double y = 0) {
    if (!rayTracer.contexts) scene.Prepare();
    Color3 color;
    RaytTraceForShader(eye, {}, {x, y, 2}, &color, nullptr);
    return color;
  }
  float BrightnessTowards(double x) { return ColorTowards(x).green; }

  test_support::RayScene scene;
  GroupRec nothing;
  ShadingSampleRec eye;
  LightRec light;
};

TEST_F(HitShading, AllRaysOfASampleFindTheLightWhereTheyHit) {
  AddWall();
  AddLight({0, 0, 1});
  for (const double x : {0.0, 1.0, 3.0, 1.0}) {
    EXPECT_NEAR(BrightnessTowards(x), 1 / std::sqrt(1 + x * x), 1e-5) << x;
  }
}

// Part of the light goes round through the surface, and has to come along with the answer to each ray.
TEST_F(HitShading, TheSameRayFindsTheSameLightAgain) {
  GroupRec& body = AddWall();
  body.featureFlags |= kFeatureVolume | kFeatureShadows;
  body.material.surface = {1, 1, 1};
  body.material.volumeTransmission = body.material.scattering = 0.5f;
  body.material.volumeScale = body.material.scatteringDepth = 1;
  AddLight({0, 0, 1});
  light.flags = kLightRayTracedShadows;
  light.flags2 |= kLightTranslucency;
  const Color3 first = ColorTowards(0);
  EXPECT_GT(first.red, 0.9f);
  ExpectColor(ColorTowards(0), first);
}

TEST_F(HitShading, AFlatFacetKeepsTheColorThatItWasGiven) {
  GroupRec& wall = AddWall();
  AddLight({0, 0, 1});
  wall.renderingLevel = 1;
  EXPECT_EQ(BrightnessTowards(3), 1);
}

TEST_F(HitShading, FogThickensAlongTheWholeWay) {
  GroupRec& wall = AddWall();
  wall.featureFlags |= kFeatureFog;
  frame.environment.ambientTotal = {1, 1, 1};
  frame.environment.fogKind = 1;
  frame.environment.fogColor = {0, 0, 1};
  frame.environment.fogEnd = 10;
  frame.environment.fogAmountRange = 1;
  frame.environment.fogInverseLength = 0.1f;
  eye.fogDistance = 3;
  ExpectColor(ColorTowards(0), {0.5f, 0.5f, 1});
  eye.fogDistance = 30;
  ExpectColor(ColorTowards(0), {0, 0, 1});
}

TEST_F(HitShading, AThinSurfaceShowsWhatLiesBehind) {
  GroupRec& veil = AddWall();
  veil.flags |= kGroupTransparent;
  veil.material.opacity = 0.25f;
  frame.environment.ambientTotal = {1, 0, 0};
  frame.environment.background = {255, 0, 0, 255};
  ExpectColor(ColorTowards(0), {0.25f, 0, 0.75f});
}

TEST_F(HitShading, AGlowPassShowsTheGlowOfItsGroupOnly) {
  GroupRec& wall = AddWall();
  frame.environment.ambientTotal = frame.environment.fogColor = {1, 1, 1};
  frame.environment.background = {255, 255, 255, 255};
  frame.pass.glowGroup = 7;
  wall.material.luminous = {0, 0.5f, 0};
  ExpectColor(ColorTowards(0), {});
  wall.glowGroup = 7;
  ExpectColor(ColorTowards(0), {0, 0.5f, 0});
  wall.featureFlags |= kFeatureFog;
  frame.environment.fogStartAmount = 0.5f;  // hides the glow, and does not shine itself
  ExpectColor(ColorTowards(0), {0, 0.25f, 0});
  ExpectColor(ColorTowards(20), {});  // beside the wall
}

// A ball of light around (0, 0, 1).
TEST_F(HitShading, ShowsTheLightsOnTheWay) {
  AddWall();
  AddLight({0, 0, 1});
  light.color = {};
  LightVolumeRec ball;
  ball.innerRadius = ball.outerRadius = 0.5f;
  ball.innerColor = ball.outerColor = {1, 0.5f, 0};
  ball.intensity = 0.5f;
  ball.flags = kVolumeMixesRgb;
  light.flags = kLightGlow;
  light.glow = &ball;
  frame.visibleVolumes = true;
  frame.environment.ambientTotal = {0, 0, 1};
  ExpectColor(ColorTowards(0), {0.5f, 0.25f, 0.5f});
  ExpectColor(ColorTowards(5), {0, 0, 1});

  frame.environment.background = {255, 0, 255, 0};
  light.position = {20, 0, 1};
  ExpectColor(ColorTowards(40), {0.5f, 0.75f, 0});  // before the background
}

// ---- Shadows ----

// A veil that is clear at its left edge and dense at its right one, across the way of a ray along z.
class ShadowHit : public HitShading {
 protected:
  ShadowHit() {
    veil.flags |= kGroupTransparent | kGroupHasColors;
    veil.featureFlags |= kFeatureAlphaOpacity;
    veil.colorPlace = int32_t(veil.vertices.stride);
    veil.vertices.stride += 8;
    FacetRec& facet = scene.AddFacet(veil, {{0, -1, 2}, {1, -1, 2}, {1, 1, 2}, {0, 1, 2}});
    for (int i = 0; i < 4; ++i) {
      const bool isRight = i == 1 || i == 2;
      facet.vertex[i]->At<ColorARGB>(veil.colorPlace) = {uint8_t(isRight ? 255 : 0), 0, 255, 0};
    }
    scene.Prepare();
  }

  bool PassesAt(double x) {
    RayContextRec& ray = RaytShadowContext();
    BeginRay(ray, eye, kShadowRay);
    ray.origin = {x, 0, 0};
    ray.direction = {0, 0, 3};
    EXPECT_TRUE(RaytTraceNearest(ray));
    return RaytFilterShadowHit(ray, light);
  }
  const ShadingSampleRec& Hit() const { return RaytShadowContext().sample; }

  GroupRec& veil = scene.AddGroup();
};

TEST_F(ShadowHit, IsAsDenseAsTheSurfaceIsThere) {
  for (const float x : {0.25f, 0.5f, 0.75f}) {
    EXPECT_TRUE(PassesAt(x));
    EXPECT_NEAR(Hit().opacity, x, 1e-5);
    EXPECT_NEAR(Hit().transmission.red, 1 - x, 1e-5);
  }
  EXPECT_FALSE(PassesAt(1));
}

TEST_F(ShadowHit, OfColoredGlassHasItsColor) {
  veil.featureFlags = kFeatureCastsShadows | kFeatureSurfaceTransparency;
  EXPECT_TRUE(PassesAt(0.5));
  ExpectColor(Hit().transmission, {0, 1, 0});
}

TEST_F(ShadowHit, IsDenserWhereLightGrazesTheSurface) {
  veil.featureFlags = kFeatureCastsShadows | kFeatureAngleFalloff;
  veil.material.opacity = 0;
  veil.material.edgeOpacity = 1;
  veil.material.falloffPower = 1;
  EXPECT_TRUE(PassesAt(0.5));
  EXPECT_NEAR(Hit().opacity, 0, 1e-5);
  RayContextRec& ray = RaytShadowContext();
  ray.origin = {0.5 - 2 * std::sqrt(3), 0, 0};  // 60 degrees
  EXPECT_TRUE(RaytFilterShadowHit(ray, light));
  EXPECT_NEAR(Hit().opacity, 0.5, 1e-5);
}

}  // namespace
}  // namespace engine
