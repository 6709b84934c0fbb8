#include "engine/scene/packed_color.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>

namespace engine {
namespace {

std::array<uint8_t, 4> Packed(float red, float green, float blue) {
  std::array<uint8_t, 4> bytes;
  PackColorExp(bytes.data(), red, green, blue);
  return bytes;
}

TEST(PackedColor, HasTheStoredLayout) {
  using Bytes = std::array<uint8_t, 4>;
  EXPECT_EQ(Packed(1, 0.5f, 0.25f), (Bytes{145, 0, 128, 64}));
  EXPECT_EQ(Packed(0, 0, 0), Bytes{});
  EXPECT_EQ(Packed(1e-6f, 0, 0), Bytes{});
  EXPECT_EQ(Packed(40000, 1, 1), Packed(32767, 1, 1));
  EXPECT_EQ(Packed(std::numeric_limits<float>::infinity(), -1, std::nanf("")), Packed(32767, 0, 0));
}

TEST(PackedColor, ComesBackWithinHalfAStep) {
  for (float brightest = 3e-5f; brightest < 32767; brightest *= 1.37f) {
    const float channels[3] = {brightest * 0.3f, brightest, brightest * 0.77f};
    const Color3 color = UnpackColorExp(Packed(channels[0], channels[1], channels[2]).data());
    const float tolerance = brightest / 256 / 2 * 1.001f;
    EXPECT_NEAR(color.red, channels[0], tolerance);
    EXPECT_NEAR(color.green, channels[1], tolerance);
    EXPECT_NEAR(color.blue, channels[2], tolerance);
  }
}

}  // namespace
}  // namespace engine
