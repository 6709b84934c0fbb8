#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/display.h"

// What programs see that have nothing of the tree.
TEST(CurvaneInAnotherHost, BuildsASphere) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "Python would have to bring the sanitizer along";
#endif
  if (test_support::Output("python3 --version").empty()) GTEST_SKIP() << "there is no Python";
  const std::string script = std::filesystem::path(__FILE__).replace_filename("modeller.py");
  EXPECT_EQ(test_support::Output("python3 " + script + " '" PROGRAM_FOLDER "/Zq Sockets/Curvane.plm' 2>&1"),
            "703 vertices, 648 facets, area 12.4868, volume 4.1359\n");
}
