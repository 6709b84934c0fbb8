#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/shading/shaders/shader_state.h"
#include "tests/engine/shading/shaders/shader_of_test.h"

namespace engine {
namespace {

constexpr uint32_t kAll = UINT32_MAX;

// A shader that says it needs and changes everything, as far as the frame lets it.
struct Features {
  static inline uint32_t needs, outputs;
  LitSurface surface;
  ShaderOfTest shader{surface.group};
  bool isUseful = false;

  Features(void (*prepare)(FrameSettings&), uint32_t target, uint32_t shaderNeeds = 0,
           uint32_t shaderOutputs = kAll) {
    FrameSettings& settings = frame.settings;
    settings.transparencies = settings.reflections = settings.rayTracedShaders = true;
    prepare(settings);
    needs = shaderNeeds, outputs = shaderOutputs;
    shader.module.information = [](plugin_protocol::ShaderInformationRecord* record) {
      record->needFlags = needs;
      record->outputFlags = outputs;
      return 0;
    };
    shader.record.call.target = target;
    isUseful = ChooseShaderFeatures(surface.group, shader.record);
  }
  const ShaderCallRecord& Call() const { return shader.record.call; }
};

TEST(ShaderFeatures, LeaveOutWhatTheFrameDoes) {
  const struct {
    void (*prepare)(FrameSettings&);
    uint32_t outputs;  // that stay
    uint32_t lostNeeds;
    std::vector<uint32_t> lostTargets;
  } parts[] = {
      {[](auto&) {}, kAll, 0, {}},
      {[](auto& s) { s.bumpMapsAllowed = false; }, kAll, 0x14000, {1}},
      {[](auto& s) { s.clipMapsAllowed = false; }, kAll, 0, {3}},
      {[](auto& s) { s.diffuseFactorsAllowed = false; }, 0xFBFFFBBF, 0, {11}},
      {[](auto& s) { s.transparencies = false; }, 0xFDBFFCF7, 0, {3, 4, 15, 22}},
      {[](auto& s) { s.specularAllowed = false; }, 0xF7FFF7FB, 0x80000, {13}},
      {[](auto& s) { s.addedColorAllowed = false; }, 0xBEFFBFDF, 0, {6, 16}},
      {[](auto& s) { s.translucencyAllowed = false; }, 0x7FFF7F7F, 0, {17}},
      {[](auto& s) { s.reflections = false; }, 0xEFFFEFEF, 0x8000, {14, 28}},
      {[](auto& s) { s.rayTracedShaders = false; }, kAll, 0x40000, {}},
  };
  constexpr uint32_t kNeeds = kAll & ~kShaderKeepsChannel;
  for (const auto& part : parts) {
    const int number = int(&part - parts);
    const Features features(part.prepare, 10, kNeeds);
    EXPECT_EQ(features.Call().outputFlags, part.outputs) << number;
    EXPECT_EQ(features.Call().needFlags, kNeeds & ~part.lostNeeds) << number;
    for (uint32_t target = 1; target < 32; ++target) {
      const bool isLost = std::ranges::count(part.lostTargets, target) > 0;
      EXPECT_EQ(Features(part.prepare, target).Call().target, isLost ? 0 : target) << number;
    }
  }
}

TEST(ShaderFeatures, AreDroppedWhereThePassSeesNothingOfThem) {
  const struct {
    int32_t pass, group;
    bool depths;
    uint32_t needs, outputs;
    bool isUseful;
    uint32_t left;
  } cases[] = {
      {0, 0, false, 0, 0, true, 0},
      {3, 3, false, 0, kAll, true, 0x580000},
      {3, 4, false, 0, kAll, true, 0x400000},
      {3, 4, false, 0, 0x180000, false, 0},
      {3, 4, false, kShaderDisplaces, 0, true, 0},
      {0, 0, true, 0, kAll, true, 0x400000},
      {0, 0, true, kShaderBumps, 0x180000, false, 0},
      {0, 0, true, kShaderDisplaces, 0, true, 0},
  };
  for (const auto& test : cases) {
    Features features([](auto&) {}, 0, test.needs, test.outputs);
    frame.settings.singleSample = test.depths;
    frame.pass.glowGroup = test.pass;
    features.surface.group.glowGroup = test.group;
    EXPECT_EQ(ChooseShaderFeatures(features.surface.group, features.shader.record), test.isUseful);
    EXPECT_EQ(features.Call().outputFlags, test.left);
  }
}

}  // namespace
}  // namespace engine
