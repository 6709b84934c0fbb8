#include <gtest/gtest.h>

#include <algorithm>

#include "engine/runtime/run_state.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

using engine::EffectOutput;
using engine::EngineSettings;
using scene_writer::ControlFile;
using test_support::RunEngine;
using test_support::TemporaryFolder;

static const EngineSettings& SettingsAfter(std::string_view preferences) {
  TemporaryFolder folder;
  folder.Write("Zq Resources/PellixPreferences.txt", preferences);
  EXPECT_EQ(RunEngine(folder, ControlFile().Compose()).error, "");
  return engine::run.settings;
}

TEST(Preferences, AreReadKeyByKey) {
  const EngineSettings& settings = SettingsAfter(
      "RTSHADOW,0\r\n"
      "\n"
      "unknown 7\n\r"
      "rtrecursion\t0\r"
      "  RtReflection  -0 and the rest is ignored\n"
      "RTSHADER 1\n"
      "CULLGROUPS\n"
      "RTBSP 1\n"
      "RTBSP 12x");
  EXPECT_FALSE(settings.rayTracedShadows);
  EXPECT_FALSE(settings.rayTracedReflection);
  EXPECT_FALSE(settings.groupCulling);
  EXPECT_TRUE(settings.rayTracedShaders);
  EXPECT_TRUE(settings.rayTracedRefraction);
  EXPECT_EQ(settings.rayRecursion, 1u);
  EXPECT_EQ(settings.bspSetting, 12u);
  EXPECT_EQ(settings.blockSize, 1048576u);
}

TEST(Preferences, KeepSizesInRange) {
  EXPECT_EQ(SettingsAfter("BLOCKSIZE 100").blockSize, 1024u);
  EXPECT_EQ(SettingsAfter("BLOCKSIZE 0").blockSize, 1048576u);
  EXPECT_EQ(SettingsAfter("BLOCKSIZE 5000").blockSize, 5000u);
  EXPECT_EQ(SettingsAfter("RTBSP 2").bspSetting, 3u);
}

TEST(Preferences, LongLinesAndTokensKeepToThemselves) {
  const std::string blanks(300, ' '), digits(300, '0');
  const EngineSettings& settings =
      SettingsAfter("RTBSP" + blanks + "7\nRTRECURSION " + digits + "9 5\nBLOCKSIZE 4096\n");
  EXPECT_EQ(settings.bspSetting, 7u);
  EXPECT_EQ(settings.rayRecursion, 1u);  // a token's first 255 characters count
  EXPECT_EQ(settings.blockSize, 4096u);
}

static const EffectOutput& EffectsAfter(std::string_view text, const char* error) {
  TemporaryFolder folder;
  folder.Write("EFXSettings.txt", text);
  EXPECT_EQ(RunEngine(folder, ControlFile().Compose()).error, error);
  return engine::run.effects;
}

TEST(EffectSettings, ComeFromTheirTextFile) {
  struct Case {
    int code;
    uint32_t type;
    int32_t sources[3];
  };
  for (const Case& expected :
       {Case{1, 0, {-1, -1, -1}}, Case{41, 3, {1, -1, -1}}, Case{5, 6, {0, -1, -1}}, Case{6, 8, {1, -1, -1}},
        Case{7, 9, {1, -1, -1}}, Case{42, 4, {1, 2, -1}}, Case{43, 5, {0, 1, 2}}, Case{52, 7, {0, 1, -1}}}) {
    const EffectOutput& effects =
        EffectsAfter("\nsecond path\n3\n1\n1\n1\n0.5\n" + std::to_string(expected.code) + " x\n9\n", "");
    EXPECT_TRUE(effects.present);
    EXPECT_FALSE(effects.active);
    EXPECT_EQ(effects.width, 720u);
    EXPECT_EQ(effects.height, 576u);
    EXPECT_TRUE(effects.keyOutput);
    EXPECT_EQ(effects.effectType, expected.type) << expected.code;
    EXPECT_TRUE(std::ranges::equal(effects.channelSource, expected.sources)) << expected.code;
  }
  EXPECT_EQ(EffectsAfter("\n\n0\n0\n0\n0\n0\n1\n0\n", "").height, 486u);
  EffectsAfter("\n\n0\n0\n0\n0\n0\n8\n0\n", "CTRL 16");
}

TEST(EffectSettings, ComeFromTheJob) {
  TemporaryFolder folder;
  std::string block(640, '\0');
  const auto set = [&](size_t offset, uint32_t value) { std::memcpy(&block[offset], &value, sizeof value); };
  set(532, 100);
  set(536, 200);
  set(544, 1);
  set(608, 11);
  ControlFile job;
  for (const size_t size : {640, 612, 700}) {
    job.effectSettings = block;
    job.effectSettings->resize(size);
    EXPECT_EQ(RunEngine(folder, job.Compose()).error, "");
    const EffectOutput& effects = engine::run.effects;
    EXPECT_EQ(effects.height, 100u);
    EXPECT_EQ(effects.width, 200u);
    EXPECT_EQ(effects.effectType, 11u);
    EXPECT_TRUE(effects.channel1Used);
    EXPECT_TRUE(effects.coloredMasks);
  }

  std::string tooLong = job.Compose();
  tooLong[56] = 0x7F;
  EXPECT_EQ(RunEngine(folder, tooLong).error, "CTRL 14");
}

TEST(EffectSettings, LeadTheJobOfAMasterOnlyIntoItsFolder) {
  TemporaryFolder outside, folder;
  outside.Write("own.efx", "a person's file");
  folder.Write("job/own.efx", "from an earlier run");
  for (const std::string& path : {outside / "own.efx", outside.Path() + "\\own.efx"}) {
    ControlFile job;
    job.effectSettings = std::string(8, '\0') + path;
    const std::string jobFolder = folder / "job";
    RunEngine(folder, job.Compose(), [&](InterfaceRec& record) { record.jobFolder = jobFolder.c_str(); });
    EXPECT_EQ(outside.Read("own.efx"), "a person's file");
    EXPECT_NE(folder.Read("job/own.efx"), "from an earlier run");
  }
}
