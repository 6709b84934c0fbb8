#include "engine/maps/texels/hdr_texel.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

#include "engine/runtime/control_input.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using Channels = std::array<float, 4>;

Channels Of(const AlphaColor& texel) {
  return {texel.alpha, texel.color.red, texel.color.green, texel.color.blue};
}

TEST(HdrTexel, BytesShareAnExponent) {
  const struct {
    uint8_t texel[4];
    Channels channels;
  } cases[] = {
      {{255, 0, 51, 128}, {1, 1, 0, 0.2f}},
      {{255, 0, 51, 131}, {1, 8, 0, 1.6f}},
      {{255, 255, 255, 0}, {1, 0, 0, 0}},
      {{255, 0, 0, 10}, {1, std::ldexp(1.0f, -118), 0, 0}},
      {{255, 0, 0, 255}, {1, std::ldexp(1.0f, 127), 0, 0}},
  };
  for (const auto& test : cases) {
    const Channels channels = Of(DecodeHdrTexel(test.texel, 34));
    for (int i = 0; i < 4; ++i) EXPECT_FLOAT_EQ(channels[i], test.channels[i]) << &test - cases;
  }
}

// 1.5, -2, infinity and -0.5, as numbers of 16 bits.
TEST(HdrTexel, HalvesBelowZeroAreBlack) {
  const uint16_t halves[4] = {0x3E00, 0xC000, 0x7C00, 0xB800};
  const auto* texel = reinterpret_cast<const uint8_t*>(halves);
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  EXPECT_EQ(Of(DecodeHdrTexel(texel, 49)), (Channels{1, 1.5f, 0, kInfinity}));
  EXPECT_EQ(Of(DecodeHdrTexel(texel, 65)), (Channels{0, 1.5f, 0, kInfinity}));
  const uint16_t noNumbers[4] = {0x7E00, 0xFE00, 0x0001, 0x7E00};
  EXPECT_EQ(Of(DecodeHdrTexel(reinterpret_cast<const uint8_t*>(noNumbers), 65)),
            (Channels{0, 0, 0, std::ldexp(1.0f, -24)}));
}

TEST(HdrTexel, TheToneCurveEndsAtItsKnee) {
  ToneCurveRec curve = {.enabled = 1, .knee = 1, .top = 1, .exponent = 2};
  Color3 color = {0, 0.5f, 3};
  EXPECT_TRUE(ApplyToneCurve(&curve, color));
  EXPECT_EQ(Of({0, color}), (Channels{0, 0, 0.75f, 1}));
  curve = {.enabled = 1, .knee = 4, .top = 2, .exponent = 0.5f};
  color = {3, 4, 0};
  EXPECT_TRUE(ApplyToneCurve(&curve, color));
  EXPECT_EQ(Of({0, color}), (Channels{0, 1, 2, 0}));
  curve.enabled = 0;
  EXPECT_FALSE(ApplyToneCurve(&curve, color));
  EXPECT_FALSE(ApplyToneCurve(nullptr, color));
  EXPECT_EQ(Of({0, color}), (Channels{0, 1, 2, 0}));
}

class ToneCurves : public EngineFiles {
 protected:
  ToneCurveRec* Read(uint32_t version, float maximum) {
    test_support::StoredBytes stored;
    stored.Put(version, 0.25f, 1, maximum, 7, uint8_t(1), 3.0f, 4.0f, 5.0f);
    folder.Write("control", stored.bytes + "!");
    control.file = Spec("control");
    BfioOpenRead(control.file);
    return ReadToneCurve();
  }
  ~ToneCurves() override { control = {}; }
};

TEST_F(ToneCurves, AreReadFromTheControlFile) {
  const ToneCurveRec* curve = Read(2, 9);
  ASSERT_TRUE(curve);
  EXPECT_EQ(BfioReadByte(control.file), '!');
  EXPECT_EQ(curve->minimum, 0.25f);
  EXPECT_EQ(curve->minimumOff, 1u);
  EXPECT_EQ(curve->maximum, 9);
  EXPECT_EQ(curve->count, 7u);
  EXPECT_EQ(curve->enabled, 1u);
  EXPECT_EQ(curve->knee, 3);
  EXPECT_EQ(curve->top, 4);
  EXPECT_EQ(curve->exponent, 5);
  EXPECT_EQ(Read(2, 0)->maximum, 0.0001f);
  EXPECT_EQ(Read(1, 9), nullptr);
}

}  // namespace
}  // namespace engine
