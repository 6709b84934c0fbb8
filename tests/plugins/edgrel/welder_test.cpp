#include "plugins/sdk/welder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <random>
#include <vector>

using plugins::Vector3;
using plugins::Welder;

class Welding : public testing::Test {
 protected:
  Welding() { plugins::allocatorHooks = {std::malloc, std::free}; }
  Welder welder;
};

// Many points lie in few places, some of them as far apart as just joins.
TEST_F(Welding, JoinsEachPointToTheFirstWithinTheTolerance) {
  struct Kept {
    Vector3 point;
    uint32_t set;
  };
  std::vector<Kept> kept;
  std::minstd_rand random(1);
  const auto coordinate = [&] { return float(random() % 3) * 0.5f - 0.5f + float(random() % 5) * 0.4e-5f; };
  for (int i = 0; i < 5000; ++i) {
    const Vector3 point{coordinate(), coordinate(), coordinate()};
    const uint32_t set = random() % 2;
    const auto isNear = [](float a, float b) { return std::abs(double(a) - b) < Welder::kTolerance; };
    uint32_t expected = 0;
    while (expected < kept.size() &&
           !(kept[expected].set == set && isNear(kept[expected].point.x, point.x) &&
             isNear(kept[expected].point.y, point.y) && isNear(kept[expected].point.z, point.z))) {
      ++expected;
    }
    if (expected == kept.size()) kept.push_back({point, set});
    ASSERT_EQ(welder.Join(point, set), expected) << i;
  }
  EXPECT_EQ(welder.Count(), kept.size());
}

// A comparison of each with all others would take minutes.
TEST_F(Welding, TakesAnyNumberOfPointsThatAreNowhere) {
  for (int i = 0; i < 300'000; ++i) welder.Join({i % 2 ? NAN : INFINITY, -INFINITY, 0});
  EXPECT_EQ(welder.Count(), 300'000u);
  EXPECT_EQ(welder.Join({0, 0, 0}), 300'000u);
}
