#include "engine/maps/texels/clip_coverage.h"

#include <gtest/gtest.h>

#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/random_numbers.h"
#include "tests/engine/maps/texels/reference_map.h"

namespace engine {
namespace {

enum class Clip { alpha, luminance };

class ClipCoverage : public testing::Test {
 protected:
  ClipCoverage() {
    std::mt19937 random(5);
    for (float& value : tables.RandomFloatTable) value = float(random() % 256) / 256;
  }
  ~ClipCoverage() override { tables = SharedTables(); }

  static std::optional<double> ValueAt(ReferenceMap& map, Clip clip, int64_t x, int64_t y) {
    const auto texel = map.At(x, y);
    if (!texel) return {};
    if (clip == Clip::alpha) return (*texel)[0];
    return 0.299 * (*texel)[1] + 0.587 * (*texel)[2] + 0.114 * (*texel)[3];
  }

  // Of the four texels around a point.
  static std::optional<double> SmoothValue(ReferenceMap& map, Clip clip, double x, double y, double outside) {
    const double left = std::floor(x), bottom = std::floor(y);
    double sum = 0;
    bool isOnMap = false;
    for (int i = 0; i < 4; ++i) {
      const double weight = (i % 2 ? x - left : left + 1 - x) * (i / 2 ? y - bottom : bottom + 1 - y);
      const auto value = ValueAt(map, clip, int64_t(left) + i % 2, int64_t(bottom) + i / 2);
      isOnMap |= value.has_value();
      sum += weight * value.value_or(clip == Clip::alpha ? 0 : outside);
    }
    return isOnMap ? std::optional(sum) : std::nullopt;
  }

  static double Expected(ReferenceMap& map, Clip clip, const MapFootprint& footprint, double threshold,
                         double outside) {
    const bool isSmooth = map.image.smoothClip && (footprint.width < 2 || footprint.height < 2);
    uint32_t places[2] = {};
    for (uint32_t& place : places) {
      if (!isSmooth) place = RandomNumbers().Draw(8);
    }
    const int n = int(map.image.sampleCount);
    const float width = footprint.width * map.image.cellFraction;
    const float height = footprint.height * map.image.cellFraction;
    double sum = 0;
    int onMap = 0;
    for (int i = 0; i < n * n; ++i) {
      float x = footprint.x - footprint.width / 2 + float(i % n) * width;
      float y = footprint.y - footprint.height / 2 + float(i / n) * height;
      std::optional<double> value;
      if (isSmooth) {
        value = SmoothValue(map, clip, x, y, outside);
      } else {
        x += tables.RandomFloatTable[places[0]++ % 256] * width;
        y += tables.RandomFloatTable[places[1]++ % 256] * height;
        value = ValueAt(map, clip, std::lround(x), std::lround(y));
      }
      onMap += value.has_value();
      sum += !value ? outside : *value >= threshold ? 1 : 0;
    }
    return onMap ? sum / (n * n) : outside;
  }
};

TEST_F(ClipCoverage, CountsThePointsThatReachTheThreshold) {
  std::mt19937 random(1);
  const auto draw = [&](float low, float high) { return low + (high - low) * float(random() % 4096) / 4096; };
  for (const uint32_t depth : kDepthCodes) {
    ReferenceMap map(depth, 40, 30);
    for (int i = 0; i < 2000; ++i) {
      SetFilterSamples(map.image, random() % 8);
      map.image.wrapX = kWraps[random() % 4];
      map.image.wrapY = kWraps[random() % 4];
      map.image.smoothClip = random() % 2;
      map.image.invertAny = map.image.invertAlpha = map.image.invertColor = random() % 4 == 0;
      const float size = random() % 2 ? 3 : 30;
      const MapFootprint footprint = {draw(-10, 50), draw(-10, 40), draw(0, size), draw(0, size)};
      const float threshold = draw(0.01f, 0.99f), outside = draw(0, 1);
      const Clip clip = random() % 2 ? Clip::alpha : Clip::luminance;
      const uint32_t seed = tables.EngineRandomState;
      const double expected = Expected(map, clip, footprint, threshold, outside);
      const uint32_t nextSeed = std::exchange(tables.EngineRandomState, seed);
      float value = outside;
      (clip == Clip::alpha ? MapAlphaClipCoverage : MapLumaClipCoverage)(map.image, footprint, threshold,
                                                                         value);
      ASSERT_NEAR(value, expected, 1e-5)
          << "depth " << depth << ", " << footprint.width << " x " << footprint.height << " at "
          << footprint.x << ' ' << footprint.y << ", smooth " << map.image.smoothClip << ", case " << i;
      ASSERT_EQ(tables.EngineRandomState, nextSeed);
    }
  }
}

}  // namespace
}  // namespace engine
