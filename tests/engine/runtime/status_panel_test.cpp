#include "engine/runtime/status_panel.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "platform/system.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

class StatusPanel : public EngineFiles {
 protected:
  StatusPanel() {
    Reset();
    SetHost(&record);
    PostStatusEvent(kStatusReset);
    for (uint32_t& changed : record.infoChanged) changed = 0;
  }
  ~StatusPanel() override {
    SetHost(nullptr);
    Reset();
  }
  static void Reset() {
    run = RunState();
    frame = FrameState();
  }

  std::string Text(int slot) const { return std::string(record.infoText[slot - 1].View()); }

  InterfaceRec record;
};

TEST_F(StatusPanel, DescribesTheSettings) {
  FrameSettings& settings = frame.settings;
  settings.raster.antialiasingKind = 3;
  settings.minimumShadingResolution = 2;
  settings.renderingLevel = 4;
  settings.shadows = true;
  settings.fieldRendering = true;
  PostStatusEvent(kStatusSettings);
  EXPECT_EQ(Text(9), "4x4 Adaptive");
  EXPECT_EQ(Text(10), "2x2");
  EXPECT_EQ(Text(12), "Even Field");
  EXPECT_EQ(Text(13), "Millions+");
  EXPECT_EQ(Text(14), "Ray Traced");
  EXPECT_EQ(Text(21), "Enabled");
  EXPECT_EQ(Text(22), "Disabled");
  EXPECT_EQ(Text(43), "Status: Rendering Frame");
  EXPECT_EQ(record.infoChanged[21], 1u);
  EXPECT_EQ(record.infoChanged[0], 1u);

  record.infoChanged[21] = record.infoChanged[0] = 0;
  PostStatusEvent(kStatusSettings);
  EXPECT_EQ(record.infoChanged[21], 0u);
  EXPECT_EQ(record.infoChanged[0], 0u);

  settings.raster.antialiasingKind = 1;
  PostStatusEvent(kStatusSettings);
  EXPECT_EQ(Text(9), "4x4 Average");
}

TEST_F(StatusPanel, NamesImageTypes) {
  const struct {
    uint32_t kind, formatWord, colorType, bits;
    const char* text;
  } cases[] = {{0, 2, 0, 1, "B&W Dithered"}, {1, 0, 0, 0, "Z Buffer"},   {4, 1, 1, 8, "256 Shades"},
               {7, 2, 2, 24, "256 Colors"},  {4, 3, 3, 16, "Thousands"}, {4, 3, 3, 24, "Millions"},
               {9, 0, 0, 0, "Dev=9"}};
  for (const auto& test : cases) {
    frame.settings.imageKind = test.kind;
    frame.settings.formatWord = test.formatWord;
    frame.settings.colorType = test.colorType;
    frame.settings.bitsPerPixel = test.bits;
    PostStatusEvent(kStatusSettings);
    EXPECT_EQ(Text(13), test.text);
  }
}

TEST_F(StatusPanel, DescribesTheScene) {
  BuildByteFractionTable();
  const auto fraction = [](int byte) { return tables.ByteFractionTable[byte]; };
  frame.settings.raster.imageRect = {0, 0, 486, 720, 720, 486};
  frame.settings.textures = true;
  frame.counters = {{.triangles = 1234567}};
  frame.counters.bentFacets = 2;
  frame.counters.addedFacets = 3;
  frame.counters.textures = 4;
  frame.counters.lights = 5;
  frame.environment.background = {255, 255, 0, 128};
  frame.environment.fogColor = {fraction(255), fraction(0), fraction(128)};
  frame.environment.fogKind = 1;
  frame.environment.ambient = {0.125f, 0.125f, 0.125f};
  frame.camera.projection.aspect = -0.9;  // of a picture that stands upright
  PostStatusEvent(kStatusScene);
  EXPECT_EQ(Text(8), "720x486");
  EXPECT_EQ(Text(11), "0.9");
  EXPECT_EQ(Text(15), "On");
  EXPECT_EQ(Text(16), "Cue to Background");
  EXPECT_EQ(Text(17), "Color");
  EXPECT_EQ(Text(18), "13%");
  EXPECT_EQ(Text(22), "4");
  EXPECT_EQ(Text(23), "");
  EXPECT_EQ(Text(24), "5");
  EXPECT_EQ(Text(30), "1,234,567");
  EXPECT_EQ(Text(39), "5");

  for (const auto& [color, name] : {std::pair{ColorARGB{0, 255, 255, 255}, "White"},
                                    {ColorARGB{0, 0, 255, 255}, "Cyan"},
                                    {ColorARGB{0, 255, 0, 0}, "Red"},
                                    {ColorARGB{0, 128, 128, 128}, "Shade"}}) {
    frame.environment.background = color;
    PostStatusEvent(kStatusScene);
    EXPECT_EQ(Text(17), name);
  }
}

// A second may pass while the test runs, so durations are compared by their days.
TEST_F(StatusPanel, EstimatesTheAnimation) {
  run.animation.startTime = platform::CalendarTime() - 10 * 86400;
  run.animation.frameCount = 100;
  PostStatusEvent(kStatusFrameTimes);
  EXPECT_EQ(Text(45), "");

  run.animation.frameCounter = 9;
  run.animation.outputLength = 1 << 20;
  PostStatusEvent(kStatusFrameTimes);
  EXPECT_EQ(Text(43), "Caution: Low disk space!");
  StatusOpenOutput(Spec("picture"));
  StatusWriteLine(43);
  EXPECT_EQ(Text(43), "Status: Rendering Animation");
  EXPECT_EQ(Text(44), "picture");
  EXPECT_EQ(Text(45).substr(0, 4), "10D ");
  EXPECT_EQ(Text(46), "");
  EXPECT_EQ(Text(47).substr(0, 3), "1D ");
  EXPECT_EQ(Text(48).substr(0, 5), "100D ");
  EXPECT_EQ(Text(49).substr(0, 4), "90D ");
  EXPECT_EQ(Text(51), "1,024K");
  EXPECT_EQ(Text(53), "102K");
  EXPECT_EQ(Text(55), "9,215K");

  run.animation.frameCounter = 200;  // more than were announced
  PostStatusEvent(kStatusFrameTimes);
  EXPECT_EQ(Text(49), "0 Seconds");
  EXPECT_EQ(Text(46).substr(0, 1), "-");
  EXPECT_EQ(Text(51), "0K");
  EXPECT_EQ(Text(52), "-1,024K");
  EXPECT_EQ(Text(55), "0K");
}

TEST_F(StatusPanel, OutlinesThePicture) {
  std::vector<uint32_t> pixels(240 * 180, 1);
  record.previewBounds = {0, 0, 240, 180};
  record.previewPixels = reinterpret_cast<uint8_t*>(pixels.data());
  record.previewRowBytes = 240 * 4;
  frame.settings.raster.imageRect = {0, 0, 486, 720, 720, 486};
  PostStatusEvent(kStatusPreviewFrame);
  EXPECT_EQ(StatusPreviewFrame(), (PreviewFrame{13, 6, 167, 234, 228, 154}));
  const auto pixel = [&](int x, int y) { return pixels[size_t(y * 240 + x)]; };
  constexpr uint32_t kBlack = 0xFF000000, kWhite = 0x00FFFFFF;
  EXPECT_EQ(pixel(5, 12), kBlack);
  EXPECT_EQ(pixel(4, 12), kWhite);
  EXPECT_EQ(pixel(5, 11), kWhite);
  EXPECT_EQ(pixel(234, 167), kBlack);
  EXPECT_EQ(pixel(235, 167), kWhite);
  EXPECT_EQ(pixel(234, 168), kWhite);
  EXPECT_EQ(record.previewChanged.right, 240);

  pixels[0] = 1;
  PostStatusEvent(kStatusPreviewFrame);
  EXPECT_EQ(pixels[0], 1u);
}

TEST_F(StatusPanel, CountsFrames) {
  run.animation = {.firstFrame = 5, .frameCount = 8, .frameStep = 3};
  StatusFrameCountersInit();
  EXPECT_EQ(record.lastFrame, InterfaceRec::kLastFrameUnknown);
  StatusFrameCountersRange();
  EXPECT_EQ(record.lastFrame, 26);
  EXPECT_EQ(record.frameStep, 3);
  frame.settings.fieldRendering = true;
  StatusFrameCountersRange();
  EXPECT_EQ(record.lastFrame, 14);
  run.animation.frameCounter = 5;
  StatusFrameCountersCurrent();
  EXPECT_EQ(record.currentFrame, 11);
  EXPECT_EQ(record.frameChanges, 15u);
}

}  // namespace
}  // namespace engine
