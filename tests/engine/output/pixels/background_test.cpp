#include "engine/output/pixels/background.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"

namespace engine {
namespace {

constexpr ColorARGB kNothing{};

// A band of one row.
struct PixelRow {
  std::vector<uint32_t> colors, transmissions;
  uint32_t* colorRow;
  uint32_t* transmissionRow;
  BandRec band;

  explicit PixelRow(std::vector<ColorARGB> pixels) {
    for (const ColorARGB pixel : pixels) colors.push_back(WordOfColor(pixel));
    transmissions.assign(colors.size(), WordOfColor(kOpaqueBlack));
    colorRow = colors.data();
    transmissionRow = transmissions.data();
    band.colorRows = &colorRow;
    band.transmissionRows = &transmissionRow;
    band.pixelRect = {0, 0, 1, int32_t(colors.size()), int32_t(colors.size()), 1};
  }
  ColorARGB Composited(size_t column = 0) {
    CompositeBackground(band);
    return ColorOfWord(colors[column]);
  }
};

class Background : public testing::Test {
 protected:
  Background() {
    ResetErrorState();
    frame = FrameState();
    frame.keepsTransmission = true;
    frame.settings.raster.samplesPerSide = 1;
  }
  // Blue at the zenith, white at the horizon.
  void SetSky() {
    frame.settings.gradient1 = true;
    frame.environment.gradient[0] = {1, {0, 0, 1}, {1, 1, 0}};
  }
  // Black straight down, red at the horizon.
  void SetGround() {
    frame.settings.gradient2 = true;
    frame.environment.gradient[1] = {1, {0, 0, 0}, {1, 0, 0}};
  }
  // All pixels look along this slope.
  void LookAtSlope(double slope) { frame.environment.gradientCenterY = slope; }
};

TEST_F(Background, LiesBehindThePixels) {
  SetSky();
  LookAtSlope(-1);  // white
  PixelRow row({kNothing, {255, 10, 20, 30}, {200, 10, 20, 30}});
  EXPECT_EQ(row.Composited(), kOpaqueWhite);
  EXPECT_EQ(ColorOfWord(row.colors[1]), (ColorARGB{255, 10, 20, 30}));
  EXPECT_EQ(ColorOfWord(row.colors[2]), (ColorARGB{255, 62, 70, 78}));
  EXPECT_TRUE(row.band.hasSurfaces);
}

TEST_F(Background, HorizonIsSmoothed) {
  SetGround();
  frame.settings.raster.samplesPerSide = 4;
  // Of the samples, the first row of four and half of the second lie below.
  frame.environment.gradientCenterY = -0.15;
  frame.environment.gradientUpY = 0.4;
  frame.environment.gradientUpX = 0.12;
  const uint8_t alpha = PixelRow({kNothing}).Composited().alpha;
  EXPECT_EQ(alpha, uint8_t(std::lround(0.375 * 255)));  // 6 of 16
  SetSky();
  frame.environment.gradient[0] = {1, {0, 0, 1}, {0, 0, 0}};
  EXPECT_EQ(PixelRow({kNothing}).Composited(), (ColorARGB{255, 96, 0, 159}));
}

TEST_F(Background, HalfABackgroundCoversHalfOfAPixel) {
  SetGround();
  frame.settings.raster.samplesPerSide = 2;
  frame.environment.gradientCenterY = -0.1;
  frame.environment.gradientUpY = 0.4;
  struct Case {
    ColorARGB pixel, expected;
  };
  // The ground covers 128 of 255, in red.
  const Case cases[] = {
      {kNothing, {128, 255, 0, 0}},
      {{64, 0, 255, 0}, {128, 170, 85, 0}},
      {{200, 0, 255, 0}, {200, 55, 200, 0}},
  };
  for (const Case& test : cases) EXPECT_EQ(PixelRow({test.pixel}).Composited(), test.expected);
}

TEST_F(Background, ShinesThroughWhatTransmits) {
  SetSky();
  LookAtSlope(-1);  // white
  frame.layeredSamples = true;
  PixelRow row({{255, 100, 200, 0}});
  row.transmissions[0] = WordOfColor({255, 51, 102, 0});
  EXPECT_EQ(row.Composited(), (ColorARGB{255, 151, 255, 0}));

  // Without a background the pixel becomes clearer, and its colour stays over black.
  frame.settings.gradient1 = false;
  PixelRow clear({{255, 50, 100, 0}, kOpaqueBlack, {255, 255, 0, 0}});
  clear.transmissions.assign(3, WordOfColor({255, 51, 51, 51}));
  EXPECT_EQ(clear.Composited(), (ColorARGB{204, 62, 125, 0}));
  EXPECT_EQ(ColorOfWord(clear.colors[1]), (ColorARGB{204, 0, 0, 0}));
  EXPECT_EQ(ColorOfWord(clear.colors[2]), (ColorARGB{255, 255, 0, 0}));
}

TEST_F(Background, FillsTheGapsOfLineDrawings) {
  SetSky();
  LookAtSlope(-1);
  frame.settings.lineMode = true;
  PixelRow row({kNothing, kOpaqueBlack});
  EXPECT_EQ(row.Composited(), kOpaqueWhite);
  EXPECT_EQ(ColorOfWord(row.colors[1]), kOpaqueBlack);
}

TEST_F(Background, StaysAwayFromWhatIsNoPlainPicture) {
  SetSky();
  const auto isUntouched = [] {
    PixelRow row({kNothing});
    return row.Composited() == kNothing && !row.band.hasSurfaces;
  };
  EXPECT_FALSE(isUntouched());
  frame.pass.glowGroup = 1;
  EXPECT_TRUE(isUntouched());
  frame.pass.glowGroup = 0;
  frame.settings.singleSample = true;
  EXPECT_TRUE(isUntouched());
  frame.settings.singleSample = false;
  frame.keepsTransmission = false;
  EXPECT_TRUE(isUntouched());
}

}  // namespace
}  // namespace engine
