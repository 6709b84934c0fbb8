#include "engine/runtime/noise_texture.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "engine/runtime/lattice_noise.h"
#include "engine/runtime/shared_tables.h"

namespace engine {
namespace {

class Noise : public testing::Test {
 protected:
  Noise() { InitLatticeNoise(std::malloc, nullptr); }
  ~Noise() override { FreeLatticeNoise(std::free); }

  static float LatticeValue(int64_t i, int64_t j, int64_t k) {
    return tables.latticeNoise[(i * 74809041 + j * 113448903 + k * 184734183) & 4095];
  }

  static NoiseTextureRec Texture() {
    NoiseTextureRec texture;
    texture.gain = 0.5f;
    texture.threshold = 0.9f;
    texture.amplitude = 1;
    texture.maximumSamples = 100;
    texture.smoothOctaves = 1;
    texture.octaves = 2;
    return texture;
  }
};

TEST_F(Noise, StartsFromTheSameTable) { EXPECT_NEAR(tables.latticeNoise[0], 0.256935f, 1e-6f); }

TEST_F(Noise, RunsThroughTheLattice) {
  for (const int i : {-3, -1, 0, 2, 1000000}) {
    EXPECT_NEAR(LatticeNoiseLinear(i, 7, -2), LatticeValue(i, 7, -2), 1e-6f);
    EXPECT_NEAR(LatticeNoiseLinear(i + 0.25, 7, -2),
                0.75f * LatticeValue(i, 7, -2) + 0.25f * LatticeValue(i + 1, 7, -2), 1e-6f);
    double mean = 0;
    for (int corner = 0; corner < 8; ++corner)
      mean += LatticeValue(i + (corner & 1), 7 + (corner >> 1 & 1), -2 + (corner >> 2)) / 8;
    EXPECT_NEAR(LatticeNoise(i, 7, -2), mean, 1e-6);
  }
}

TEST_F(Noise, HasNoSeams) {
  constexpr double kStep = 1e-3;
  double jump = 0, kink = 0;
  for (double x = -4; x < 4; x += kStep) {
    const double before = LatticeNoise(x - kStep, x / 3, 0.3), here = LatticeNoise(x, x / 3, 0.3);
    const double after = LatticeNoise(x + kStep, (x + kStep) / 3, 0.3);
    jump = std::max(jump, std::fabs(after - here));
    kink = std::max(kink, std::fabs(LatticeNoise(x + kStep, x / 3, 0.3) - 2 * here + before));
  }
  EXPECT_LT(jump, 3 * kStep);
  EXPECT_LT(kink, 1e-5);
}

TEST_F(Noise, CountsOctaves) {
  const double x = 0.3, y = -1.7, z = 5.1;
  const auto smooth = [&](int scale) { return LatticeNoise(scale * x, scale * y, scale * z); };
  const float fine = LatticeNoiseLinear(4 * x, 4 * y, 4 * z);
  const float two = 0.5f + 3 * (smooth(1) - 0.5f) + 1.5f * (smooth(2) - 0.5f);
  EXPECT_NEAR(Turbulence(x, y, z, 0.5f, 3, 2, 3), two + 0.75f * (fine - 0.5f), 1e-5f);
  EXPECT_NEAR(Turbulence(x, y, z, 0.5f, 3, 3, 2), two, 1e-5f);
  EXPECT_NEAR(Turbulence(x, y, z, 0.5f, 3, 2, 0), two, 1e-5f);
  const float bands = 10 - 6 + 6 * smooth(1) + 3 * smooth(2) + 1.5f * smooth(4);
  EXPECT_NEAR(TurbulenceSine(x, y, z, 0.5f, 10, 1, 2, 3, 2), std::fabs(std::sin(2 * bands)), 1e-5f);
}

TEST_F(Noise, TextureCoversTheShareAskedFor) {
  NoiseTextureRec texture = Texture();
  texture.threshold = 0.25f;
  texture.exponent = -2;
  texture.samplesPerUnit = -1;
  texture.flags = kNoiseBands;
  texture.amplitude = 0;
  FixNoiseTexture(texture);
  EXPECT_EQ(texture.flags, kNoiseCurve | kNoiseCurveFromBlack | kNoiseAtLight);
  EXPECT_EQ(texture.threshold, 0.75f);
  EXPECT_EQ(texture.scale, 4);
  EXPECT_EQ(texture.exponent, 2);

  for (const float coverage : {0.0f, -1.0f, NAN}) {
    NoiseTextureRec empty = Texture();
    empty.threshold = coverage;
    FixNoiseTexture(empty);
    EXPECT_EQ(NoiseTextureAt(empty, {0.5, 0.5, 0.5}), 0);
  }
}

TEST_F(Noise, CurvesAndBlendingBendTheValue) {
  NoiseTextureRec plain = Texture();
  FixNoiseTexture(plain);
  const Point point = {0.4, 0.2, 0.8};
  const float value = NoiseTextureAt(plain, point);
  ASSERT_GT(value, 0.1f);
  ASSERT_LT(value, 0.9f);
  const auto changed = [&](float exponent, float blend) {
    NoiseTextureRec texture = Texture();
    texture.exponent = exponent;
    texture.blend = blend;
    FixNoiseTexture(texture);
    return NoiseTextureAt(texture, point);
  };
  EXPECT_NEAR(changed(-2, 0), value * value, 1e-6f);
  EXPECT_NEAR(changed(2, 0), 1 - (1 - value) * (1 - value), 1e-6f);
  EXPECT_NEAR(changed(1, 0.5f), (1 + value) / 2, 1e-6f);
  EXPECT_EQ(changed(1, 7), 1);
}

TEST_F(Noise, MeanAlongASegment) {
  NoiseTextureRec texture = Texture();
  texture.matrix[0][0] = 2;
  FixNoiseTexture(texture);
  const Point from = {0.1, 0.2, 0.3};
  const auto value = [&](double distance) { return NoiseTextureAt(texture, {0.1 + distance / 2, 0.2, 0.3}); };
  const auto mean = [&](double distance, int32_t maximum) {
    texture.maximumSamples = maximum;
    return NoiseTextureGradient(texture, from, {0.1 + distance / 2, 0.2, 0.3});
  };
  EXPECT_NEAR(mean(2.5, 100), (value(0) + value(1) + value(2) / 2) / 2.5f, 1e-5f);
  EXPECT_NEAR(mean(2.5, 1), (value(0) + value(1) / 2) / 1.5f, 1e-5f);
  EXPECT_EQ(mean(0.7, 100), value(0));
  EXPECT_NEAR(mean(2, 0), value(0), 1e-6f);
  EXPECT_NEAR(mean(2.5, 0), value(0), 1e-6f);
}

TEST_F(Noise, StaysInRangeFarAwayAndForAnyNumberOfOctaves) {
  for (const uint32_t flags : {0u, uint32_t(kNoiseBands)}) {
    NoiseTextureRec texture = Texture();
    texture.flags = flags;
    texture.octaves = INT32_MAX;
    FixNoiseTexture(texture);
    for (const double x : {0.5, 3e9, -1e20, 1e100, -1e100}) {
      const float values[] = {NoiseTextureAt(texture, {x, -x, x}),
                              NoiseTextureGradient(texture, {}, {x, x, -x})};
      for (const float value : values) EXPECT_TRUE(value >= 0 && value <= 1) << x;
    }
  }
}

}  // namespace
}  // namespace engine
