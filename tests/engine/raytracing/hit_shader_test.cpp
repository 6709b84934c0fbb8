#include <gtest/gtest.h>

#include "engine/raytracing/sample_rays.h"
#include "engine/shading/sample_defaults.h"
#include "tests/engine/shading/shaders/shader_of_test.h"
#include "tests/support/ray_scene.h"

using namespace engine;

namespace {

// A wall with a shader, and a sample of its group in front of it.
struct WallWithShader {
  explicit WallWithShader(uint32_t needs) : shader(wall, needs) {
    wall.mapFlags = kMapsObjectSpace;
    wall.maps = &shader.record;
    scene.AddFacet(wall, {{-1, -1, 5}, {1, -1, 5}, {1, 1, 5}, {-1, 1, 5}});
    scene.Prepare();
    SetSampleDefaults(sample);
    sample.group = &wall;
    sample.material = &material;
    sample.normal = {0, 0, 1};
  }

  test_support::RayScene scene;
  GroupRec& wall = scene.AddGroup();
  ShaderOfTest shader;
  MaterialRec material;
  ShadingSampleRec sample;
};

}  // namespace

TEST(HitShaders, LeaveTheCallThatWaitsForTheRay) {
  WallWithShader scene(kShaderTraces | kShaderRayColor);
  scene.shader.shade = [&](ShaderCallRecord& call) {
    if (scene.shader.calls == 2) {
      EXPECT_EQ(call.coordinates.z, 5);
      call.bump = call.coordinates = {7, 7, 7};
      call.rayColor = {0, 0.5f, 0};
      return;
    }
    call.coordinates = {1, 2, 3};
    call.bump = {4, 5, 6};
    call.trace(&call.rayColor.x, nullptr, 0, 0, 4, 0, 0, 1);
    EXPECT_EQ(call.coordinates.y, 2);
    EXPECT_EQ(call.bump.y, 5);
    EXPECT_EQ(call.rayColor.y, 0.5f);
  };
  ScalShadeSample(scene.shader.record, scene.sample);
  EXPECT_EQ(scene.shader.calls, 2);
  EXPECT_EQ(scene.sample.color.green, 0.5f);
}

// The shadow ray of a call for bumps alone still finds the holes that the shader cuts. There it may not ask
// for light or rays, whatever it tries.
TEST(HitShaders, LetLightThroughWhileTheyAskForIt) {
  WallWithShader scene(kShaderBumps | kShaderCoverage | kShaderTraces);
  scene.wall.flags |= kGroupTransparent;
  scene.wall.channels = kChannelOpacity;
  LightRec light;
  light.flags = kLightRayTracedShadows;
  light.flags2 = 1 << 6;
  light.position = {0, 0, 9};
  light.color = {1, 0.5f, 0.25f};
  lights.first = &light;
  scene.sample.flags = kFeatureShadows;

  for (const float coverage : {0.f, 1.f}) {
    AnswerOf(scene.sample, light) = {};
    scene.shader.calls = 0;
    int32_t isLit = 0;
    scene.shader.shade = [&](ShaderCallRecord& call) {
      const bool isInShadowRay = scene.shader.calls == 2;
      void* cursor = &light;
      int32_t lit, shines;
      float cosine, x, y, z;
      Color3 color;
      call.illuminate(&cursor, &lit, &shines, &cosine, &x, &y, &z, &color.red, &color.green, &color.blue);
      if (isInShadowRay) {
        EXPECT_EQ(lit, 0);
        call.trace(&color.red, nullptr, 0, 0, 4, 0, 0, 1);
        EXPECT_EQ(color.red, 0);
        call.coverage = coverage;
        return;
      }
      isLit = lit;
      if (lit) test_support::ExpectColor(color, light.color);
    };
    Vec3 normal = scene.sample.normal;
    ScalShadeNeighbour(scene.shader.record, scene.sample, normal);
    EXPECT_EQ(scene.shader.calls, 2);
    EXPECT_EQ(isLit, coverage == 0);
  }
}

// As when a slide has coloured it: the shader asks after its ray, which has asked the light about the wall.
TEST(HitShaders, LeaveWhatLightsHaveAnswered) {
  WallWithShader scene(kShaderTraces);
  scene.wall.maps = nullptr;
  LightRec light;
  light.flags2 = 1 << 6;
  light.position = {0, 0, 4.5};
  light.color = {1, 1, 1};
  lights.first = &light;
  scene.shader.shade = [&](ShaderCallRecord& call) {
    const auto ask = [&] {
      void* cursor = &light;
      int32_t lit, shines;
      float cosine, x, y, z;
      Color3 color;
      call.illuminate(&cursor, &lit, &shines, &cosine, &x, &y, &z, &color.red, &color.green, &color.blue);
      return color;
    };
    test_support::ExpectColor(ask(), {1, 1, 1});
    AnswerOf(scene.sample, light).color = {1, 0.5f, 0};
    float seen[3];
    call.trace(seen, nullptr, 0, 0, 4, 0, 0, 1);
    EXPECT_GT(seen[0], 0.5f);
    test_support::ExpectColor(ask(), {1, 0.5f, 0});
  };
  ScalShadeSample(scene.shader.record, scene.sample);
  EXPECT_EQ(scene.shader.calls, 1);
}
