#include "engine/lighting/energy_regions.h"

#include <gtest/gtest.h>

#include <vector>

using namespace engine;

// Every lit pixel belongs to one region, and each has its part of the light.
TEST(EnergyRegions, ShareTheLightOfAnImage) {
  constexpr int32_t kWidth = 64, kHeight = 40;
  std::vector<float> image(size_t(kWidth * kHeight));
  double all = 0;
  for (int32_t y = 8; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x)
      all += image[size_t(y * kWidth + x)] = float(1 + x % 7 + (x > 50 ? 20 : 0));
  }
  for (const int64_t lights : {1, 2, 7, 100}) {
    InitHeaps(uint64_t{1} << 24);
    GrowArray<SplitRegion> regions;
    ASSERT_TRUE(SplitIntoRegions(image.data(), kWidth, kHeight, lights, regions));
    std::vector<int> owners(image.size());
    int64_t count = 0;
    double energy = 0;
    for (const SplitRegion& region : regions) {
      count += region.lights;
      energy += region.energy;
      EXPECT_NEAR(region.energy / double(region.lights), all / double(lights), 0.6 * all / double(lights));
      for (int32_t y = region.top; y < region.bottom; ++y) {
        for (int32_t x = region.left; x < region.right; ++x) ++owners[size_t(y * kWidth + x)];
      }
    }
    EXPECT_EQ(count, lights);
    EXPECT_NEAR(energy, all, 1e-3 * all);
    for (size_t i = 0; i < image.size(); ++i) EXPECT_EQ(owners[i], image[i] > 0) << i;
    FreeAllHeaps();
  }
}

TEST(EnergyRegions, OfADarkImageIsOne) {
  InitHeaps(uint64_t{1} << 24);
  const float dark[12] = {};
  GrowArray<SplitRegion> regions;
  ASSERT_TRUE(SplitIntoRegions(dark, 4, 3, 10, regions));
  EXPECT_EQ(regions.count, 1);
  FreeAllHeaps();
}
