#include "engine/runtime/hsv_color.h"

#include <gtest/gtest.h>

#include <random>

namespace engine {
namespace {

void ExpectColor(const Color3& color, const Color3& expected, const char* what) {
  EXPECT_NEAR(color.red, expected.red, 1e-5f) << what;
  EXPECT_NEAR(color.green, expected.green, 1e-5f) << what;
  EXPECT_NEAR(color.blue, expected.blue, 1e-5f) << what;
}

TEST(HsvColor, ColorsComeBack) {
  std::mt19937 random(1);
  std::uniform_int_distribution level(0, 4);  // few levels, so that channels are often equal
  for (int i = 0; i < 1000; ++i) {
    const Color3 color = {level(random) * 0.5f, level(random) * 0.5f, level(random) * 0.5f};
    const HsvColor hsv = RgbToHsv(color);
    ExpectColor(HsvToRgb(hsv), color, "once");
    ExpectColor(HsvToRgb({hsv.hue > 5 ? hsv.hue : hsv.hue + 6, hsv.saturation, hsv.value}), color, "around");
  }
}

TEST(HsvColor, HuesGoAroundInSixSteps) {
  const Color3 circle[] = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}, {1, 0, 1}};
  for (int i = 0; i < 12; ++i) ExpectColor(HsvToRgb({float(i), 1, 1}), circle[i % 6], "hue");
  ExpectColor(HsvToRgb({0.5f, 1, 1}), {1, 0.5f, 0}, "between");
  EXPECT_EQ(RgbToHsv({1, 0.5f, 0.5f}).hue, 6);
  for (const float hue : {-0.5f, 12.0f, 1e30f})
    ExpectColor(HsvToRgb({hue, 0.5f, 1}), {hue, 0.5f, 1}, "outside");
}

}  // namespace
}  // namespace engine
