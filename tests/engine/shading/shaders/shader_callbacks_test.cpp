#include <gtest/gtest.h>

#include <random>

#include "engine/runtime/color_math.h"
#include "engine/shading/shaders/shader_state.h"
#include "tests/engine/shading/shaders/shader_of_test.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

struct Answer {
  int32_t isLit = 7, shines = 7;
  float cosine = 7;
  Vec3 direction;
  Color3 color;
};

Answer Illuminate(const ShaderCallRecord& call, void*& cursor) {
  Answer a;
  call.illuminate(&cursor, &a.isLit, &a.shines, &a.cosine, &a.direction.x, &a.direction.y, &a.direction.z,
                  &a.color.red, &a.color.green, &a.color.blue);
  return a;
}

// The light on a white matt surface, as a shader adds it up.
Color3 SumOfLight(const ShaderCallRecord& call) {
  Color3 sum;
  void* cursor = nullptr;
  do {
    const Answer light = Illuminate(call, cursor);
    sum += light.color * std::max(light.cosine, 0.0f);
  } while (cursor);
  return sum;
}

TEST(ShaderCallbacks, GiveTheLightThatTheIlluminationModelFinds) {
  std::mt19937 random(4);
  std::uniform_real_distribution<float> within(-3, 3);
  for (int i = 0; i < 200; ++i) {
    LitSurface surface;
    surface.sample.ambientLight = {0.1f, 0.2f, 0};
    for (int n = 0; n < 4; ++n) {
      LightRec& light = surface.AddLight(within(random), within(random), within(random));
      light.color = {std::fabs(within(random)), 0.5f, 1};
    }
    LightRec& ranged = surface.ownLights[1];
    ranged.flags = kLightRange;
    ranged.range = 3;
    uint8_t excluded[] = {0x20};  // light 2
    surface.group.excludedLights = excluded;

    Color3 found;
    ShaderOfTest shader(surface.group);
    shader.shade = [&](ShaderCallRecord& call) { found = SumOfLight(call); };
    ScalShadeSample(shader.record, surface.sample);
    const Color3 expected = surface.Illuminated();
    EXPECT_NEAR(found.red, expected.red, 1e-5);
    EXPECT_NEAR(found.green, expected.green, 1e-5);
    EXPECT_NEAR(found.blue, expected.blue, 1e-5);
  }
}

// Shaders that go through the lights by themselves get a stand-in for those that their group excludes.
TEST(ShaderCallbacks, ExcludedLightsLeaveTheOthersAlone) {
  LitSurface surface;
  surface.AddLight(0, 0, 2);
  surface.AddLight(0, 0, 2);
  uint8_t excluded[] = {0x40};  // light 1
  surface.group.excludedLights = excluded;
  ShaderOfTest shader(surface.group);
  int lit = 0;
  shader.shade = [&](ShaderCallRecord& call) {
    void *cursor = nullptr, *light = nullptr;
    LightCursorCallback(&cursor, &light);
    while (cursor) {
      LightCursorCallback(&cursor, &light);
      lit += Illuminate(call, light).isLit;
    }
  };
  AskLights(surface.sample);
  ScalShadeSample(shader.record, surface.sample);
  EXPECT_EQ(lit, 1);
  IlluminateSample(surface.sample);
  EXPECT_EQ(surface.sample.color.red, 1);
}

// The answers may go right into the call.
TEST(ShaderCallbacks, ShowWhatRaysMeet) {
  test_support::RayScene scene;
  GroupRec& wall = scene.AddGroup();
  scene.AddFacet(wall, {{-1, -1, 5}, {1, -1, 5}, {0, 1, 5}});
  scene.Prepare();
  frame.environment.ambientTotal = {0.5f, 0.25f, 0};

  GroupRec seen;
  MaterialRec material;
  ShadingSampleRec sample;
  sample.group = &seen;
  sample.material = &material;
  sample.normal = {0, 0, 1};
  ShaderOfTest shader(seen, kShaderRayColor | kShaderTraces);
  double distance = 0;
  shader.shade = [&](ShaderCallRecord& call) { call.trace(&call.rayColor.x, &distance, 0, 0, 3, 0, 0, 1); };
  ScalShadeSample(shader.record, sample);
  EXPECT_NEAR(distance, 2, 1e-9);
  test_support::ExpectColor(sample.color, {0.5f, 0.25f, 0});

  shader.record.call.needFlags = kShaderRayColor;
  ScalShadeSample(shader.record, sample);
  EXPECT_EQ(distance, 0);
  test_support::ExpectColor(sample.color, {0.5f, 0.25f, 0});
}

TEST(ShaderCallbacks, GiveNothingWhereShadersMustNotAsk) {
  LitSurface surface;
  surface.AddLight(0, 0, 2);
  surface.sample.ambientLight = {0.25f, 0, 0};
  ShaderOfTest shader(surface.group, kShaderTraces);
  Color3 found;
  shader.shade = [&](ShaderCallRecord& call) {
    found = SumOfLight(call);
    void* cursor = &surface.ownLights.front();
    EXPECT_EQ(Illuminate(call, cursor).isLit, 0);
    EXPECT_EQ(cursor, nullptr);
    float color[3] = {7, 7, 7};
    double distance = 7;
    call.trace(color, &distance, 0, 0, 0, 0, 0, 1);
    EXPECT_EQ(color[0] + color[1] + color[2], 0);
    EXPECT_EQ(distance, 0);
  };
  surface.sample.shadersMayAsk = false;
  ScalShadeHit(shader.record, surface.sample);
  EXPECT_EQ(found.red, 0.25f);
  surface.sample.shadersMayAsk = true;
  frame.pass.gatherDepth = 1;
  ScalShadeHit(shader.record, surface.sample);
  EXPECT_EQ(found.red, 0);
  EXPECT_EQ(shader.calls, 2);
}

}  // namespace
}  // namespace engine
