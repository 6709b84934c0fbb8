#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/display.h"

// What programs see that have nothing of the tree.
TEST(TessmoInAnotherHost, CutsASquare) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "Python would have to bring the sanitizer along";
#endif
  if (test_support::Output("python3 --version").empty()) GTEST_SKIP() << "there is no Python";
  const std::string script = std::filesystem::path(__FILE__).replace_filename("modeller.py");
  EXPECT_EQ(test_support::Output("python3 " + script + " '" PROGRAM_FOLDER "/Zq Sockets/Tessmo.plm' 2>&1"),
            "25 vertices, 16 facets of [6.25]\n");
}
