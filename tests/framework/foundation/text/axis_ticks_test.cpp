#include "framework/foundation/text/axis_ticks.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(AxisTicks, NumbersAreNice) {
  const struct {
    double value;
    bool round;
    double expected;
  } cases[] = {{0.0062, true, 0.005}, {0.0072, true, 0.01}, {13, false, 20},   {1.4, true, 1}, {2.9, true, 2},
               {1000, false, 1000},   {5.1, false, 10},     {0.3, false, 0.5}, {0, false, 0}};
  for (const auto& [value, round, expected] : cases) {
    EXPECT_DOUBLE_EQ(FWNiceNumber(value, round), expected) << value;
  }
}

TEST(AxisTicks, CoverTheRange) {
  double axisMin, axisMax, step;
  int32_t decimals;
  FWAxisTicks(0.13, 0.97, 5, &axisMin, &axisMax, &step, &decimals);
  EXPECT_DOUBLE_EQ(axisMin, 0);
  EXPECT_DOUBLE_EQ(step, 0.2);
  EXPECT_DOUBLE_EQ(axisMax, 1.1);
  EXPECT_EQ(decimals, 1);
  FWAxisTicks(-130, 970, 5, &axisMin, nullptr, nullptr, &decimals);
  EXPECT_DOUBLE_EQ(axisMin, -500);
  EXPECT_EQ(decimals, 0);

  // A single value, and a single tick.
  FWAxisTicks(7, 7, 5, &axisMin, &axisMax, &step, &decimals);
  EXPECT_TRUE(step > 0 && axisMin <= 7 && axisMax > 7 && axisMax < 10);
  FWAxisTicks(0, 10, 1, nullptr, &axisMax, &step, nullptr);
  EXPECT_TRUE(std::isfinite(axisMax) && step == 10);
}

}  // namespace
