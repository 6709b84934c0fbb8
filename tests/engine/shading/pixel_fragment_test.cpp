#include "engine/shading/pixel_fragment.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/runtime/color_word.h"

using namespace engine;

namespace {

struct Fragment {
  ColorARGB color, transmission;
};

Fragment Merged(const Fragment& front, const Fragment& behind) {
  uint32_t color = WordOfColor(front.color), transmission = WordOfColor(front.transmission);
  MergePixelFragment(color, transmission, WordOfColor(behind.color), WordOfColor(behind.transmission));
  return {ColorOfWord(color), ColorOfWord(transmission)};
}

TEST(PixelFragment, EmptyOnesChangeNothing) {
  const Fragment glass{{255, 10, 20, 30}, {255, 128, 64, 0}}, empty{};
  for (const Fragment& merged : {Merged(glass, empty), Merged(empty, glass)}) {
    EXPECT_EQ(merged.color, glass.color);
    EXPECT_EQ(merged.transmission, glass.transmission);
  }
}

// Light from behind passes channel by channel, as in exact arithmetic but for rounding.
TEST(PixelFragment, FrontLayersFilterWhatLiesBehind) {
  std::mt19937 random(5);
  const auto byte = [&](int limit = 255) { return uint8_t(random() % unsigned(limit + 1)); };
  for (int i = 0; i < 100000; ++i) {
    const Fragment front{{255, byte(), byte(), byte()}, {255, byte(), byte(), byte()}};
    const Fragment behind{{uint8_t(1 + byte(254)), byte(), byte(), byte()}, {255, byte(), byte(), byte()}};
    const Fragment merged = Merged(front, behind);
    for (uint8_t ColorARGB::*channel : {&ColorARGB::red, &ColorARGB::green, &ColorARGB::blue}) {
      const double passing = front.transmission.*channel / 255.0;
      ASSERT_NEAR(merged.color.*channel,
                  std::min(255.0, front.color.*channel + passing * behind.color.*channel), 1);
      ASSERT_NEAR(merged.transmission.*channel, passing * behind.transmission.*channel, 1);
    }
    const double most =
        std::max({front.transmission.red, front.transmission.green, front.transmission.blue}) / 255.0;
    ASSERT_NEAR(merged.color.alpha, 255 * (1 - most) + behind.color.alpha * most, 2);
    if (behind.color.alpha == 255) {
      ASSERT_EQ(merged.color.alpha, 255);
    }
  }
}

}  // namespace
