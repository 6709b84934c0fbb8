#include "engine/runtime/shared_tables.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cmath>
#include <vector>

#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"

namespace engine {
namespace {

TEST(SharedTables, DitherMatrixSpreadsItsThresholds) {
  PlixBuildDitherMatrix();
  const std::vector<uint32_t> firstRow = {1, 129, 33, 161, 9,  137, 41, 169,
                                          3, 131, 35, 163, 11, 139, 43, 171};
  EXPECT_EQ(std::vector(tables.DitherMatrix[0], tables.DitherMatrix[1]), firstRow);
  EXPECT_EQ(tables.DitherMatrix[1][0], 193u);
  int count[256] = {};
  for (const auto& row : tables.DitherMatrix) {
    for (const uint32_t threshold : row) ++count[threshold];
  }
  for (int i = 1; i < 255; ++i) EXPECT_EQ(count[i], 1) << i;
  EXPECT_EQ(count[255], 2);
}

TEST(SharedTables, ByteFractionsEndAtOne) {
  BuildByteFractionTable();
  EXPECT_EQ(tables.ByteFractionTable[0], 0.0f);
  EXPECT_EQ(tables.ByteFractionTable[1], 0.003921568859368563f);
  EXPECT_EQ(tables.ByteFractionTable[255], 1.0f);
}

// The C library's smallest generator is the same one without the highest bit.
TEST(SharedTables, RandomNumbersAreThoseOfTheCLibrary) {
  char buffer[8];
  char* previous = initstate(1, buffer, sizeof buffer);
  RandomSteps steps{1};
  InitHeaps(1 << 20);
  ASSERT_TRUE(InitLatticeNoise(CacheAlloc, nullptr));
  for (int i = 0; i < kLatticeNoiseSize; ++i) {
    const auto expected = uint32_t(random());
    ASSERT_EQ(steps.Step() & 0x7FFFFFFF, expected);
    ASSERT_NEAR(std::remainder(tables.latticeNoise[i] - expected * 0x1p-32, 0.5), 0, 1e-7);
  }
  setstate(previous);
  FreeLatticeNoise(CacheFree);
  EXPECT_EQ(HeapGetStats().blockCount, 0u);
}

TEST(SharedTables, EveryRunDrawsFromTheSameState) {
  InitHeaps(1 << 20);
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(PlixBuildRandomTables());
    EXPECT_EQ(tables.EngineRandomState, 0x42EFDB26u);
    FreeLatticeNoise(CacheFree);
  }
  InitHeaps(1000);
  EXPECT_FALSE(PlixBuildRandomTables());
}

}  // namespace
}  // namespace engine
