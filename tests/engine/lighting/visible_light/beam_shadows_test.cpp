#include "engine/lighting/visible_light/beam_shadows.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <map>
#include <random>
#include <utility>

#include "engine/lighting/shadow_buffers/depth_reader.h"
#include "engine/runtime/random_numbers.h"
#include "tests/support/resident_shadow.h"

namespace engine {
namespace {

// The light stands at the origin and looks along z, as far to the sides as ahead. A blocker at a depth of 5
// hides the left half of its view.
class VolumeShadows : public testing::TestWithParam<bool> {
 protected:
  VolumeShadows() : shadow(100, GetParam() ? 50 : 5, GetParam()) {
    shadow.Look([](double x, double) { return x < 0 ? 5 : 0; });
    shadow.settings.nearest = GetParam() ? -0.2f : 5;
    light.shadow = &shadow.settings;
    volume.shadowSteps = 400;
  }

  float Lit(const VolumeSegment& segment) { return VolumeSegmentLit(light, volume, segment); }

  ResidentShadow shadow;
  LightRec light;
  LightVolumeRec volume;
};

TEST_P(VolumeShadows, BlockersCutShaftsOfDarkness) {
  const VolumeSegment across = {{-2, 1, 8}, {6, 1, 8}}, before = {{-2, 1, 4}, {3, 1, 4}};
  const VolumeSegment behind = {{-2, 1, 6}, {-1, -1, 9}};
  for (const bool isInverse : {false, true}) {
    light.flags = isInverse * kLightInverseVolumeShadows;
    EXPECT_NEAR(Lit(across), isInverse ? 0.25 : 0.75, 0.01);
    EXPECT_EQ(Lit(before), !isInverse);
    EXPECT_EQ(Lit(behind), isInverse);
    EXPECT_EQ(VolumePointLit(light, {-1, 0, 6}), isInverse);
    EXPECT_EQ(VolumePointLit(light, {-1, 0, 4}), !isInverse);
  }
}

// Blockers of all sizes at all depths, and gaps without any: a long way is asked as a whole, and must be as
// dark as its places one by one.
TEST_P(VolumeShadows, WholeStretchesAnswerLikeTheirPlaces) {
  std::mt19937 random(1);
  std::map<std::pair<int, int>, double> blockers;
  shadow.Look([&](double x, double y) {
    const double size = x < 0 ? 0.02 : 0.3, scale = GetParam() ? 1 : 10;
    double& depth = blockers[{int(std::floor(x / scale / size)), int(std::floor(y / scale / size))}];
    if (depth == 0) depth = random() % 3 == 0 ? 1e9 : 2 + random() % 1000 / 100.0;
    return depth == 1e9 ? 0 : depth;
  });
  shadow.settings.nearest = GetParam() ? -0.5f : 2;
  const auto between = [&](double low, double high) { return low + (high - low) * random() / 0x1p32; };
  DepthReader texels(shadow.settings);
  for (int i = 0; i < 200; ++i) {
    const double reach = i % 2 ? 4 : 0.5;  // long ways and short ones
    const Point middle = {between(-3, 3), between(-3, 3), between(5, 9)};
    const auto end = [&] {
      return Point{middle.x + between(-reach, reach), middle.y + between(-reach, reach),
                   middle.z + between(-reach, reach)};
    };
    const VolumeSegment segment = {end(), end()};
    float inBuffer = 0, lit = 0;
    for (int step = 0; step < 4000; ++step) {
      const double place = (step + 0.5) / 4000, from = segment.from.z, to = segment.to.z;  // in the buffer
      const double inSpace = GetParam() ? place * from / (to + (from - to) * place) : place;
      BufferPoint seen = {};
      ProjectToBuffer(shadow.settings, VolumePointAt(segment, inSpace), seen);
      if (!(seen.x >= 0 && seen.x < 100 && seen.y >= 0 && seen.y < 100)) continue;
      const float stored = texels.At(uint32_t(seen.x), uint32_t(seen.y));
      ++inBuffer;
      lit += stored == 0 || seen.depth - shadow.settings.bias * seen.depthFactor <= stored;
    }
    EXPECT_NEAR(Lit(segment), inBuffer > 0 ? lit / inBuffer : 0, 0.02) << i;
  }
}

TEST_P(VolumeShadows, SlopesStayOutOfTheirOwnShadow) {
  for (const double slope : {-0.5, 0.5}) {
    shadow.Look([&](double x, double) { return GetParam() ? 5 / (1 - slope * x) : 5 + slope * x; });
    for (double x = -3; x < 3; x += 0.17) {
      EXPECT_EQ(VolumePointLit(light, {x, 0, 5 + slope * x}), 1) << slope << ", " << x;
    }
  }
}

TEST_P(VolumeShadows, ItIsDarkOutsideTheBuffer) {
  for (const bool isInverse : {true, false}) {
    light.flags = isInverse * kLightInverseVolumeShadows;
    EXPECT_EQ(Lit({{20, 0, 1}, {20, 5, 8}}), 0);
    EXPECT_EQ(VolumePointLit(light, {20, 0, 8}), 0);
  }
  EXPECT_EQ(Lit({{1, 0, 8}, {30, 0, 8}}), 1);  // of what the buffer covers
}

TEST_P(VolumeShadows, OnlyMarchesWhereTexelsDecide) {
  const auto draws = [&](const VolumeSegment& segment) {
    RandomSteps random{tables.EngineRandomState};
    Lit(segment);
    if (random.state == tables.EngineRandomState) return 0;
    random.Step();
    return random.Step() == tables.EngineRandomState ? 2 : -1;
  };
  EXPECT_EQ(draws({{-2, 1, 8}, {6, 1, 8}}), 2);
  EXPECT_EQ(draws({{-2, 1, 4}, {3, 1, 4}}), 0);

  shadow.Look([](double x, double) { return x < 0 ? 5 : 6; });
  shadow.settings.farthest = GetParam() ? -1 / 6.0f : 6;
  EXPECT_EQ(draws({{-2, 1, 8}, {6, 1, 8}}), 0);
  EXPECT_EQ(Lit({{-2, 1, 8}, {6, 1, 8}}), 0);
}

// Without contrast the noise is the same everywhere.
TEST_P(VolumeShadows, CloudsDimWhatIsLit) {
  InitLatticeNoise(std::malloc, nullptr);
  volume.noise.threshold = 1;
  volume.noise.smoothOctaves = 1;
  FixNoiseTexture(volume.noise);
  EXPECT_NEAR(VolumeSegmentLitNoise(light, volume, {{-2, 1, 8}, {6, 1, 8}}), 0.375, 0.005);
  EXPECT_FLOAT_EQ(VolumeSegmentLitNoise(light, volume, {{-2, 1, 4}, {3, 1, 4}}), 0.5f);
  FreeLatticeNoise(std::free);
}

INSTANTIATE_TEST_SUITE_P(Views, VolumeShadows, testing::Bool(),
                         [](const auto& info) { return info.param ? "Perspective" : "Parallel"; });

// In perspective the light looks out from between all that is beside and behind it.
TEST(VolumeShadowsInPerspective, NothingBehindTheLightIsLit) {
  ResidentShadow shadow(100, 50, true);
  shadow.Look([](double, double) { return 0; });
  LightRec light;
  light.shadow = &shadow.settings;
  LightVolumeRec volume;
  volume.shadowSteps = 4;
  EXPECT_EQ(VolumeSegmentLit(light, volume, {{0, 0, -5}, {1, 0, -1}}), 0);
  EXPECT_EQ(VolumeSegmentLit(light, volume, {{0, 0, -5}, {0, 0, 5}}), 1);
  EXPECT_EQ(VolumePointLit(light, {0, 0, -5}), 0);
}

}  // namespace
}  // namespace engine
