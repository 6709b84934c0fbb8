#include "examples/plugin_host/plugin_host.h"

#include <cmath>
#include <stdexcept>

#include "examples/plugin_host/curvane_parameters.h"
#include "tests/plugins/curvane/modeller.h"

// What Curvane makes of the example's formulas, with the example's expression server.
namespace {

class ExampleHost : public testing::Test {
 protected:
  // The corner at A1 = 2 of a line from 0 to 2.
  static scene_writer::Vector Build(const std::string& x, const std::string& y, const std::string& z) {
    const plugin_host::Formula formula{
        "Test", {{"p", 3}}, {"own = 10 * A1", "X = " + x, "Y = " + y, "Z = " + z}};
    return plugin_host::Build(PROGRAM_FOLDER "/Zq Sockets/Curvane.plm",
                              plugin_host::CurvaneParameters(formula),
                              {{"Longtitude(A1)/From", 0},
                               {"Longtitude(A1)/To", 2},
                               {"Longtitude(A1)/Steps", 1},
                               {"Lattitude(A2)/Steps", 0},
                               {"Test/p", 5}})
        .vertices.at(1);
  }
  static std::string Complaint(const std::string& x) {
    try {
      Build(x, "0", "0");
      return "";
    } catch (const std::runtime_error& error) {
      return error.what();
    }
  }

  const test_support::StandInHost home{plugins::PluginServeCall};  // where the plug-in finds its texts
};

}  // namespace

TEST_F(ExampleHost, CalculatesAsPeopleWriteIt) {
  const auto [a, b, c] = Build("own + P * 2", "2 + 3 * 4 ^ 2 / -(1 - 3)", "-2 ^ 2 - 3 - 1");
  EXPECT_EQ(a, 30);
  EXPECT_EQ(b, 26);
  EXPECT_EQ(c, -8);
  const auto [d, e, f] =
      Build("2 ^ 3 ^ 2", "12 / 2 / 3 * 2 ^ -1", "sin(pi / 2) + sqrt(abs(-.25e2)) + 1 / (1 / 0)");
  EXPECT_EQ(d, 512);
  EXPECT_EQ(e, 1);
  EXPECT_EQ(f, 6);
}

TEST_F(ExampleHost, SaysWhatIsWrongWithAFormula) {
  EXPECT_EQ(Complaint("1"), "");
  for (const std::string text : {"(1", "1 +", "2 x", "sin(", ""}) {
    EXPECT_EQ(Complaint(text), "The expression server does not understand an expression. X = " + text);
  }
  EXPECT_EQ(Complaint("unknown"), "An expression can't be calculated. X = unknown");
  EXPECT_EQ(Complaint("1 / 0"), "A result is no number, or too large. Z = 0");
}
