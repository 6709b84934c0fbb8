#include "engine/output/pixels/pixel_alpha.h"

#include <gtest/gtest.h>

#include "engine/runtime/color_word.h"

using namespace engine;

static ColorARGB Adjust(ColorARGB color, ColorARGB transmission) {
  return ColorOfWord(AdjustPixelAlpha(WordOfColor(color), WordOfColor(transmission)));
}

TEST(PixelAlpha, FollowsWhatPasses) {
  EXPECT_EQ(Adjust({255, 10, 20, 30}, {255, 0, 0, 0}), (ColorARGB{255, 10, 20, 30}));
  EXPECT_EQ(Adjust({255, 0, 0, 0}, {255, 255, 255, 255}), (ColorARGB{}));
  EXPECT_EQ(Adjust({255, 0, 0, 0}, {255, 0, 191, 0}), (ColorARGB{64, 0, 0, 0}));
  EXPECT_EQ(Adjust({255, 255, 0, 9}, {127, 255, 255, 255}), (ColorARGB{127, 255, 0, 9}));
}

// Over black the pixel looks the same as before.
TEST(PixelAlpha, KeepsTheLightOfThePixel) {
  for (int passing = 1; passing < 256; passing += 7) {
    for (int bright = 1; bright < 255; bright += 5) {
      const ColorARGB color = {255, uint8_t(bright), uint8_t(bright / 2), 0};
      const ColorARGB result = Adjust(color, {255, uint8_t(passing), 0, 0});
      EXPECT_NEAR(result.red * result.alpha / 255.0, color.red, 2) << passing << ' ' << bright;
      EXPECT_NEAR(result.green * result.alpha / 255.0, color.green, 2) << passing << ' ' << bright;
    }
  }
}
