#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/maps/map_records.h"
#include "engine/shading/shaders/shader_state.h"
#include "tests/engine/shading/shaders/shader_of_test.h"

namespace engine {
namespace {

constexpr float kRoot = std::numbers::sqrt2_v<float> / 2;

// A shader with every result at 1 and half the amount, on a surface where all that it may change is 0.
TEST(ShaderCalls, ApplyTheResultsThatTheShaderGives) {
  struct Result {
    const char* name;
    uint32_t need;
    uint32_t target;
    std::function<float(const LitSurface&)> changed;
    float expected;
  };
  const Result results[] = {
      {"coverage", kShaderCoverage, 0, [](auto& s) { return s.sample.opacity; }, 0.5f},
      {"transmission", kShaderTransmission, 0, [](auto& s) { return s.sample.transmission.green; }, 0.5f},
      {"specular", kShaderSpecular, 0, [](auto& s) { return s.sample.specularSum.green; }, 0.5f},
      {"reflection", kShaderReflection, 0, [](auto& s) { return s.sample.reflection.green; }, 0.5f},
      {"ray colour", kShaderRayColor, 0, [](auto& s) { return s.sample.color.green; }, 0.5f},
      {"surface", 0, kTargetSurface, [](auto& s) { return s.material.surface.green; }, 0.25f},
      {"inverted colour", 0, uint32_t{kTargetSurface} | kShaderInvertsColor,
       [](auto& s) { return s.material.surface.green; }, 0},
      {"inverted amount", 0, uint32_t{kTargetSurface} | kShaderInvertsAmount,
       [](auto& s) { return s.material.surface.green; }, 0.25f},
  };
  for (const Result& result : results) {
    for (const Result& other : results) {
      LitSurface surface;
      surface.material.surface = {};
      surface.sample.opacity = 0;
      ShaderOfTest shader(surface.group, result.need);
      shader.record.call.target = result.target;
      shader.record.call.amount = 0.5f;
      shader.shade = [](ShaderCallRecord& call) {
        call.coverage = 1;
        call.transmission = call.specular = call.reflection = call.rayColor = call.channelColor = {1, 1, 1};
        call.channelAmount = 0.5f;
      };
      ScalShadeSample(shader.record, surface.sample);
      const bool isSameValue = other.target && result.target;
      const float expected = &other == &result || isSameValue ? result.expected : 0;
      EXPECT_FLOAT_EQ(other.changed(surface), expected) << result.name << ", " << other.name;
    }
  }
}

// A ramp of one in one turns the normal by half a right angle, wherever the shader's axes point.
TEST(ShaderCalls, BendNormalsAlongTheAxesOfTheShader) {
  LitSurface surface;
  Matrix4d& transform = surface.group.transform;  // the object's x axis is the camera's y axis
  transform[0][0] = transform[1][1] = 0;
  transform[0][1] = 3;
  transform[1][0] = -3;
  ShaderOfTest shader(surface.group, kShaderBumps);
  shader.shade = [](ShaderCallRecord& call) { call.bump = {1, 0, 0}; };
  Vec3 neighbor = surface.sample.normal;
  ScalShadeSample(shader.record, surface.sample);
  ScalShadeNeighbour(shader.record, surface.sample, neighbor);
  for (const Vec3& normal : {surface.sample.normal, neighbor}) {
    EXPECT_NEAR(normal.x, 0, 1e-6);
    EXPECT_NEAR(normal.y, -kRoot, 1e-6);
    EXPECT_NEAR(normal.z, -kRoot, 1e-6);
  }
  EXPECT_EQ(shader.record.call.needFlags, kShaderBumps);
}

TEST(ShaderCalls, FadeInABox) {
  LitSurface surface;
  ShaderOfTest shader(surface.group, kShaderRayColor);
  ShaderCallRecord& call = shader.record.call;
  call.boxFade = {4, 0, 0};
  call.fadesInBox = 1;
  shader.shade = [](ShaderCallRecord& record) { record.rayColor = record.displacement = {1, 1, 1}; };
  for (const float x : {0.f, 1.f, -3.f, 4.f, 9.f}) {
    surface.sample.surfacePoint = {x, 7, 7};
    surface.sample.color = {};
    call.coordinates = {x, 7, 7};
    call.displacement = {};
    shader.calls = 0;
    ScalShadeSample(shader.record, surface.sample);
    ScalShaderDisplacement(shader.record, surface.sample);
    const float amount = std::max(1 - std::fabs(x) / 4, 0.0f);
    EXPECT_FLOAT_EQ(surface.sample.color.red, amount) << x;
    EXPECT_FLOAT_EQ(call.displacement.z, amount) << x;
    EXPECT_EQ(shader.calls, amount > 0 ? 2 : 0) << x;
  }
}

TEST(ShaderCalls, TellWhatTheyAreFor) {
  constexpr uint32_t kNeeds = kShaderDisplaces | kShaderBumps | kShaderNeighbors | kShaderCoverage;
  LitSurface surface;
  ShaderOfTest shader(surface.group, kNeeds);
  ShaderCallRecord& call = shader.record.call;
  call.outputFlags = 5;
  uint32_t needs = 0;
  shader.shade = [&](ShaderCallRecord& record) {
    needs = record.needFlags;
    EXPECT_EQ(record.group, &surface.group);
    EXPECT_EQ(record.point->normal.z, surface.sample.normal.z);
    EXPECT_EQ(record.surface->color.x, surface.material.surface.red);
  };
  const auto passKind = [&] { return (needs & kShaderPassKind) >> kShaderPassKindShift; };
  const auto wanted = [&] { return needs & ~kShaderPassKind; };

  ScalShadeSample(shader.record, surface.sample);
  EXPECT_EQ(passKind(), 0u);
  EXPECT_EQ(wanted(), kNeeds & ~kShaderDisplaces);
  ScalShadeHit(shader.record, surface.sample);
  EXPECT_EQ(wanted(), kShaderBumps | kShaderCoverage);
  frame.pass.glowGroup = 3;
  ScalShaderDisplacement(shader.record, surface.sample);
  EXPECT_EQ(passKind(), 2u);
  EXPECT_EQ(wanted(), kShaderDisplaces);
  frame.settings.singleSample = true;
  ShaderKeepsSample(shader.record, surface.sample);
  EXPECT_EQ(passKind(), 1u);
  EXPECT_EQ(wanted(), kShaderNeighbors | kShaderCoverage);
  EXPECT_EQ(call.needFlags, kNeeds);
  EXPECT_EQ(call.outputFlags, 5u);
}

TEST(ShaderCalls, TakeHitsIntoTheSpaceOfTheShader) {
  LitSurface surface;
  ShaderOfTest shader(surface.group, kShaderNeighbors);
  ShaderCallRecord& call = shader.record.call;
  Matrix4f projector;  // what is twice as far counts half
  projector[2][3] = 1, projector[3][3] = 0;
  shader.SetTransform(projector);
  call.coordinates = {6, 4, 2};
  ScalShadeHit(shader.record, surface.sample);
  EXPECT_EQ(call.coordinates.x, 3);
  EXPECT_EQ(call.coordinates.y, 2);
  EXPECT_EQ(call.leftCoordinates.x, 3);
  call.coordinates = {6, 4, 0};
  ScalShadeHit(shader.record, surface.sample);
  EXPECT_EQ(call.coordinates.x, 0);

  call.coordinates = {1, 0, 0}, call.leftCoordinates = {3, 0, 0}, call.upCoordinates = {0, 0, 5};
  ScalShadeSample(shader.record, surface.sample);
  EXPECT_EQ(call.extents.x, 3);
  EXPECT_EQ(call.extents.z, 5);
}

// Seen from the front at half a right angle, the mirrored view goes off to the other side.
TEST(ShaderCalls, ShowShadersOfReflectionsWhatTheSurfaceMirrors) {
  LitSurface surface;
  ShadingSampleRec& sample = surface.sample;
  sample.eye = {kRoot, 0, -kRoot};
  ShaderOfTest shader(surface.group, kShaderKeepsChannel);
  shader.record.call.target = kTargetReflection;
  shader.shade = [](ShaderCallRecord& call) {
    EXPECT_NEAR(call.coordinates.x, -kRoot, 1e-6);
    EXPECT_NEAR(call.coordinates.z, -kRoot, 1e-6);
    EXPECT_NEAR(call.point->eye.x, -kRoot, 1e-6);
    EXPECT_EQ(call.surface->color.x, 0.5f);
    EXPECT_EQ(call.surface->color.y, 0);
    call.channelAmount = 1;
    call.channelColor = {0, 1, 0};
  };
  for (const auto shade : {ScalShadeSample, ScalShadeHit}) {
    sample.reflection = {0.5f, 0, 0};
    shade(shader.record, sample);
    EXPECT_EQ(sample.reflection.green, 1);
    EXPECT_EQ(sample.eye.x, kRoot);
    EXPECT_EQ(surface.material.surface.green, 1);
  }
  EXPECT_EQ(shader.calls, 2);
}

TEST(ShaderCalls, KeepSamplesThatTheShaderCoversByHalf) {
  for (const float coverage : {0.f, 0.49f, 0.5f, 1.f}) {
    LitSurface surface;
    ShaderOfTest byCoverage(surface.group, kShaderCoverage), byColor(surface.group, kShaderKeepsChannel),
        lit(surface.group, kShaderTakesLighting | kShaderCoverage);
    byCoverage.shade = lit.shade = [=](ShaderCallRecord& call) { call.coverage = coverage; };
    byColor.shade = [=](ShaderCallRecord& call) {
      call.channelAmount = 1;
      call.channelColor = {0, coverage, 0};
    };
    EXPECT_EQ(ShaderKeepsSample(byCoverage.record, surface.sample), coverage >= 0.5f) << coverage;
    EXPECT_EQ(ShaderKeepsSample(byColor.record, surface.sample), coverage >= 0.5f) << coverage;
    EXPECT_TRUE(ShaderKeepsSample(lit.record, surface.sample));
    byCoverage.record.call.amount = 0.5f;
    EXPECT_TRUE(ShaderKeepsSample(byCoverage.record, surface.sample));
  }
}

TEST(ShaderCalls, NestAndReturnToTheOuterOne) {
  LitSurface surface;
  ShadingSampleRec hit = surface.sample;
  ShaderOfTest outer(surface.group), inner(surface.group);
  inner.shade = [&](ShaderCallRecord&) {
    EXPECT_EQ(ScalCurrentShader(), &inner.record);
    EXPECT_EQ(shaderHost.sample, &hit);
  };
  outer.shade = [&](ShaderCallRecord&) {
    ScalShadeHit(inner.record, hit);
    EXPECT_EQ(ScalCurrentShader(), &outer.record);
    EXPECT_EQ(shaderHost.sample, &surface.sample);
  };
  ScalShadeSample(outer.record, surface.sample);
  EXPECT_EQ(inner.calls, 1);
  EXPECT_EQ(ScalCurrentShader(), nullptr);
  EXPECT_EQ(shaderHost.sample, nullptr);
}

TEST(ShaderCalls, LeaveOutShadersThatCouldNotStart) {
  LitSurface surface;
  ShaderOfTest shader(surface.group, kShaderCoverage);
  shader.record.call.initialized = 0;
  ScalShadeSample(shader.record, surface.sample);
  ScalShadeHit(shader.record, surface.sample);
  ScalShaderDisplacement(shader.record, surface.sample);
  EXPECT_TRUE(ShaderKeepsSample(shader.record, surface.sample));
  EXPECT_EQ(shader.calls, 0);
}

}  // namespace
}  // namespace engine
