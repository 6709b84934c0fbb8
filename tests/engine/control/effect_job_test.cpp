#include <cstring>

#include "engine/output/switcher/effect_sink.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/support/effect_file.h"

// Whole jobs that put out effect data instead of pictures.
namespace {

using engine::EFXSettingsRec;

std::string SettingsOf(uint32_t type, const char* outputPath = "") {
  EFXSettingsRec settings;
  settings.width = settings.height = 33;
  settings.effectType = type;
  std::strcpy(settings.outputPath, outputPath);
  return std::string(reinterpret_cast<const char*>(&settings), sizeof settings);
}

TEST_F(PictureOf, AnEffectFileIsThatOfAPng) {
  constexpr uint32_t kBoxFilter = 1u << 3;
  frame.settings.format = k24Bits | kBoxFilter;
  frame.environment.background = {10, 200, 60};
  Add(Square(2.3, 4, {255, 128, 30}, 0.5));
  const Picture picture = Render();

  effectSettings = SettingsOf(6);
  EXPECT_EQ(Run().error, "");
  const test_support::EffectFile file = test_support::ReadEffectFile(folder.Read("out"));
  ASSERT_EQ(file.frames.size(), 1u);
  ASSERT_EQ(file.frames[0].lines.size(), 33u);
  for (int y = 0; y < 33; ++y) {
    const std::vector<double>& fill = file.frames[0].lines[size_t(y)][3];
    ASSERT_EQ(fill.size(), 32u * 3);
    for (int x = 0; x < 32; ++x) {
      const ColorARGB color = picture.At(x, y);
      ASSERT_NEAR(fill[size_t(3 * x)], color.blue, 1) << x << ", " << y;
      ASSERT_NEAR(fill[size_t(3 * x + 1)], color.green, 1) << x << ", " << y;
      ASSERT_NEAR(fill[size_t(3 * x + 2)], color.red, 1) << x << ", " << y;
    }
  }
}

// It comes in the engine's own format, whatever the job asks for.
TEST_F(PictureOf, AFrameOf256ColorsLeavesTheEffectsBeforeIt) {
  Add(Square(2, 4, kWhite));
  ControlFile job;
  job.effectSettings = SettingsOf(1);
  job.Init({.frameCount = 3, .effectFrames = 3, .output = "out"});
  for (int i = 0; i < 2; ++i) job.Main("out", frame);
  frame.settings.format = kNoAntialiasing;
  job.Main("out", frame);
  folder.Write("scene.geo", geometry.Content());
  EXPECT_EQ(RunEngine(folder, job.Compose()).error, "WRTI 9");
  EXPECT_EQ(test_support::ReadEffectFile(folder.Read("out")).frames.size(), 2u);
}

struct CountingSink : engine::EffectSink {
  static inline int lines = 0, finished = 0, aborted = 0;
  static inline bool isReady = true;

  bool Begin(const EFXSettingsRec&) override { return isReady; }
  bool WriteLine(const engine::EffectLine& line) override {
    lines += line.keyB && line.fill && !line.keyA;
    return true;
  }
  void Finish() override { ++finished; }
  void Abort() override { ++aborted; }
};

TEST_F(PictureOf, ASwitcherGetsEveryLineAndNoFile) {
  Add(Square(2, 4, kWhite));
  effectSettings = SettingsOf(1, "switcher");
  EXPECT_EQ(Run().error, "CTRL 15");  // no switcher
  engine::makeEffectSink = [] { return std::unique_ptr<engine::EffectSink>(new CountingSink); };
  EXPECT_EQ(Run().error, "");
  EXPECT_EQ(CountingSink::lines, 33);
  EXPECT_EQ(CountingSink::finished, 1);
  EXPECT_FALSE(folder.Has("out"));

  std::filesystem::remove(folder / "scene.geo");
  frame.groups[0].geometry = "missing.geo";
  EXPECT_NE(Run().error, "");
  EXPECT_EQ(CountingSink::aborted, 1);

  CountingSink::isReady = false;
  EXPECT_EQ(Run().error, "CTRL 15");
  EXPECT_EQ(CountingSink::finished + CountingSink::aborted, 2);
  engine::makeEffectSink = nullptr;
}

// Which reads past the end of a shorter line.
TEST_F(PictureOf, ASwitcherGetsNoBlurOfNarrowPictures) {
  engine::makeEffectSink = [] { return std::unique_ptr<engine::EffectSink>(new CountingSink); };
  CountingSink::isReady = true;
  for (const uint32_t width : {33u, 20u}) {
    CountingSink::lines = 0;
    frame.settings.width = width;
    ControlFile job;
    job.effectSettings = SettingsOf(1, "switcher");
    job.Init({.output = "out"});
    job.BlurTemp("frames", frame);
    job.Blur("frames", "out", 0);
    job.Quit();
    EXPECT_EQ(RunEngine(folder, job.Compose()).error, width == 33 ? "" : "WRTI 8");
    EXPECT_EQ(CountingSink::lines, width == 33 ? 33 : 0);
  }
  engine::makeEffectSink = nullptr;
}

}  // namespace
