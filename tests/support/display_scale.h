#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "framework/foundation/pictures/screens.h"

namespace test_support {

// A display scale stays until the program ends, so what is checked with one runs in a process of its own.
template <class Check>
void AtDisplayScale(float scale, Check check) {
  const auto run = [&] {
    FWSetDisplayScale(scale);
    check();
    std::exit(testing::Test::HasFailure() ? 1 : 0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "") << "at display scale " << scale;
}

}  // namespace test_support
