#include "colorpicker/color_conversions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

// Colours all over the cube, black and white among them.
void ForManyColors(const std::function<void(const FWRGBTriple&)>& check) {
  for (int32_t red = 0; red < 256; red += 15) {
    for (int32_t green = 0; green < 256; green += 17) {
      for (int32_t blue = 0; blue < 256; blue += 5) check({uint8_t(red), uint8_t(green), uint8_t(blue)});
    }
  }
}

int32_t Distance(const FWRGBTriple& a, const FWRGBTriple& b) {
  return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

}  // namespace

// The numbers are those of Python's colorsys.
TEST(ColorConversions, AgreeWithAnotherProgram) {
  const struct {
    float r, g, b, h, s, v;
  } cases[] = {
      {1, 0, 0, 0, 1, 1},
      {0, 0.5f, 0, 120, 1, 0.5f},
      {0.25f, 0.5f, 1, 220, 0.75f, 1},
      {0.75f, 0.25f, 0.5f, 330, 0.6666667f, 0.75f},
      {1, 0.75f, 0.25f, 40, 0.75f, 1},
      {0.5f, 0.75f, 0.5f, 120, 0.3333333f, 0.75f},
      {0.125f, 0.25f, 0.1875f, 150, 0.5f, 0.25f},
      {0.5f, 0.5f, 0.5f, 0, 0, 0.5f},
      {0, 0, 0, 0, 0, 0},
  };
  for (const auto& each : cases) {
    float a, b, c;
    RGBToHSV(each.r, each.g, each.b, a, b, c);
    EXPECT_NEAR(a, each.h, 1e-4);
    EXPECT_NEAR(b, each.s, 1e-6);
    EXPECT_EQ(c, each.v);
    HSVToRGB(each.h, each.s, each.v, a, b, c);
    EXPECT_NEAR(a, each.r, 1e-6);
    EXPECT_NEAR(b, each.g, 1e-6);
    EXPECT_NEAR(c, each.b, 1e-6);
  }
}

TEST(ColorConversions, TakeHuesAllAround) {
  const struct {
    float hue, same;
  } cases[] = {{360, 0}, {370, 10}, {720, 0}, {1e9f, std::fmod(1e9f, 360.0f)}};
  for (const auto& each : cases) {
    float r = -1, g = -1, b = -1, sameR, sameG, sameB;
    HSVToRGB(each.hue, 0.75f, 0.5f, r, g, b);
    HSVToRGB(each.same, 0.75f, 0.5f, sameR, sameG, sameB);
    EXPECT_TRUE(r == sameR && g == sameG && b == sameB) << each.hue;
  }
  for (const float hue : {-10.0f, -INFINITY, INFINITY, NAN}) {
    float r = 0.1f, g = 0.2f, b = 0.3f;
    HSVToRGB(hue, 1, 1, r, g, b);
    EXPECT_TRUE(r == 0.1f && g == 0.2f && b == 0.3f) << hue;
  }
}

TEST(ColorConversions, InksGiveTheirColorBack) {
  ForManyColors([](const FWRGBTriple& color) {
    const FWFloatColor floats = FWFloatsFromColor(FWColor(255, color.red, color.green, color.blue));
    float c, m, y, k, r, g, b;
    RGBToCMYK(floats.red, floats.green, floats.blue, c, m, y, k);
    EXPECT_EQ(std::min({c, m, y}), 0);
    CMYKToRGB(c, m, y, k, r, g, b);
    EXPECT_NEAR(r, floats.red, 1e-6);
    EXPECT_NEAR(g, floats.green, 1e-6);
    EXPECT_NEAR(b, floats.blue, 1e-6);
  });
  float c, m, y, k;
  RGBToCMYK(0, 0, 0, c, m, y, k);
  EXPECT_TRUE(c == 0 && m == 0 && y == 0 && k == 1);
}

TEST(ColorConversions, BytesAreOfTheSameColorsAsFloats) {
  ForManyColors([](const FWRGBTriple& color) {
    float r, g, b;
    HSVToRGB(float(color.red) * 360 / 255, float(color.green) / 255, float(color.blue) / 255, r, g, b);
    const FWRGBTriple bytes = HSVToRGB8({color.red, color.green, color.blue});
    EXPECT_LT(std::abs(float(bytes.red) - r * 255), 1.001f);
    EXPECT_LT(std::abs(float(bytes.green) - g * 255), 1.001f);
    EXPECT_LT(std::abs(float(bytes.blue) - b * 255), 1.001f);
  });
}

// Hues in bytes are coarse: each stands for 6 steps of a channel, and one is lost on either way.
TEST(ColorConversions, BytesComeNearlyBack) {
  ForManyColors([](const FWRGBTriple& color) {
    EXPECT_LE(Distance(HSVToRGB8(RGBToHSV8(color)), color), 12);
    EXPECT_LE(Distance(HWBToRGB8(RGBToHWB8(color)), color), 12);
    EXPECT_LE(Distance(CMYKToRGB8(RGBToCMYK8(color)), color), 1);
  });
}

TEST(ColorConversions, BytesWrapAndStopWhereTheyEnd) {
  const struct {
    FWRGBTriple color;
    uint8_t hue;
  } hues[] = {
      {{255, 0, 0}, 0}, {{0, 255, 0}, 85}, {{0, 0, 255}, 170}, {{255, 0, 200}, 223}, {{255, 0, 10}, 255}};
  for (const auto& [color, hue] : hues) EXPECT_EQ(RGBToHue8(color), hue);
  EXPECT_EQ(HueToRGB8(255), HueToRGB8(0));
  EXPECT_EQ(HWBToRGB8({99, 200, 155}), (FWRGBTriple{100, 100, 100})) << "more white than the black leaves";
  EXPECT_EQ(RGBToCMYK8({0, 0, 0}), (CMYK8{0, 0, 0, 255}));
  EXPECT_EQ(HueLightnessToRGB8(40, 255), (FWRGBTriple{255, 255, 255}));
  EXPECT_EQ(HueLightnessToRGB8(40, 0), (FWRGBTriple{0, 0, 0}));
  EXPECT_EQ(HLSToRGB8(40, 77, 0), (FWRGBTriple{77, 77, 77}));
}

TEST(ColorConversions, PickedColorsStayWithinTheirLimits) {
  const FWFloatColor color = FWLimitedColor({1.1f, -0.1f, NAN, 0.5f});
  EXPECT_TRUE(color.alpha == 1 && color.red == 0 && color.green == 0 && color.blue == 0.5f);
  for (int32_t value = 0; value < 256; ++value) {
    const FWColor bytes(uint8_t(value), uint8_t(255 - value), uint8_t(value ^ 85), uint8_t(value));
    EXPECT_EQ(FWColor(FWFloatsFromColor(bytes)), bytes);
  }
}
