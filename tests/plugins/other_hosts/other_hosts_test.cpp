#include <gtest/gtest.h>

#include <array>
#include <filesystem>

#include "tests/support/display.h"

// What programs see that have nothing of the tree.
TEST(OtherHosts, GetWhatThePluginsMake) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "Python would have to bring the sanitizer along";
#endif
  if (test_support::Output("python3 --version").empty()) GTEST_SKIP() << "there is no Python";
  const std::string folder = std::filesystem::path(__FILE__).parent_path();
  for (const auto& [script, library, told] :
       {std::array{"tessmo.py", "Tessmo.plm", "25 vertices, 16 facets of [6.25]\n"},
        {"curvane.py", "Curvane.plm", "703 vertices, 648 facets, area 12.4868, volume 4.1359\n"}}) {
    const std::string plugin = std::string(" '" PROGRAM_FOLDER "/Zq Sockets/") + library + "' 2>&1";
    EXPECT_EQ(test_support::Output("python3 -B " + folder + "/" + script + plugin), told);
  }
}
