#include "engine/runtime/long_sorting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <random>
#include <vector>

namespace engine {

// A host that ends the run at its third turn, if it is told to.
TEST(LongSorting, EndsWithTheRun) {
  constexpr int kStop = 3;
  static int turns;
  static InterfaceRec record;
  record.progressCallback = [] { record.abort = ++turns == kStop; };
  SetHost(&record);
  std::vector<int> numbers(1 << 17);
  std::iota(numbers.begin(), numbers.end(), 0);
  std::ranges::shuffle(numbers, std::mt19937(1));
  const auto sort = [&] {
    return SortWithTurns(int64_t(numbers.size()), std::less<>(),
                         [&](auto isBefore) { std::ranges::sort(numbers, isBefore); });
  };

  turns = 0;
  EXPECT_FALSE(sort());
  EXPECT_EQ(turns, kStop);
  ResetErrorState();
  EXPECT_TRUE(sort());
  EXPECT_GT(turns, 1000);
  EXPECT_TRUE(std::ranges::is_sorted(numbers));
  SetHost(nullptr);
}

}  // namespace engine
