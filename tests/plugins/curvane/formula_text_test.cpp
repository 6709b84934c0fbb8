#include <gtest/gtest.h>

#include <random>

#include "plugins/curvane/formulas/formula.h"
#include "plugins/curvane/formulas/statements.h"
#include "plugins/sdk/calls.h"
#include "plugins/sdk/resource_file.h"
#include "tests/plugins/stand_in_host.h"

using plugins::CFormula;
using test_support::StandInHost;

namespace {

class CurvaneFormulaText : public testing::Test {
 protected:
  const StandInHost host{plugins::PluginServeCall};
  const plugins::PluginOpenedResources resources;
};

// The statements of a text with their first and last lines.
std::string Cut(std::string_view text) {
  std::string cut;
  for (const plugins::Statement& statement : plugins::SplitIntoStatements(text)) {
    cut += std::to_string(statement.firstLine) + '-' + std::to_string(statement.lastLine) + ' ' +
           statement.text + '|';
  }
  return cut;
}

constexpr std::string_view kPoint = "[formula] X = 1; Y = 1; Z = 1;";

}  // namespace

TEST_F(CurvaneFormulaText, IsCutIntoStatements) {
  struct Case {
    std::string_view text, statements;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"", ""},
           {" // nothing\n/* at\nall */ ;; \t", ""},
           {"name = Sphere;", "1-1 name = Sphere|"},
           {"name = Sphere\n", "1-1 name = Sphere|"},
           {"name = Sphere", "1-1 name = Sphere|"},
           {"a = 1\nb = 2", "1-2 a = 1 b = 2|"},
           {"a = 1;\nb = 2", "1-1 a = 1|2-2 b = 2|"},
           {"a = 1;\rb = 2;\r\nc = 3;\n\nd = 4;", "1-1 a = 1|2-2 b = 2|3-3 c = 3|5-5 d = 4|"},
           {"X = p // one\n  * q;", "1-2 X = p * q|"},
           {"X = p / /* two */ q;", "1-1 X = p / q|"},
           {"X = p\n/ q;", "1-2 X = p / q|"},
           {"X = /*/ /* three\r\n */ 1;", "1-2 X = 1|"},
           {"open\n[param] name = p", "1-1 open|2-2 [param]|2-2 name = p|"},
           {"[ param ]a[1] = 2;]", "1-1 [ param ]|1-1 a[1] = 2|"},
           {"[open\nhere]", "1-2 [open here]|"},
       }) {
    EXPECT_EQ(Cut(c.text), c.statements) << c.text;
  }
}

TEST_F(CurvaneFormulaText, IsReadIntoAFormula) {
  CFormula formula = plugins::MakeFormulaForText();
  ASSERT_TRUE(formula.Parse(R"([General] NAME = 100% = all; a1_min = -.5; a1_steps = +5; a2_max = 5000000000;
    [param] name = p; title = Size:; default = -; min = 1; max = 2; slider = 1; channel = 0;
    [param] name = n; default = 2.25; slider = 0; title = ;
    [preset] name = Big; P = 7; n = 1; p = 8; pictID = 99999999999; a2_steps = 3; a2_min = 1;
    [formula] q = p; q = q * n; Y = 2; X = q; Z = 3; U = 5;)"))
      << formula.message << formula.detail;
  EXPECT_STREQ(formula.Name(), "100% = all");
  EXPECT_EQ(formula.Comments(), nullptr);
  EXPECT_EQ(formula.a1.flags, 5u);
  EXPECT_EQ(formula.a1.from, -0.5);
  EXPECT_EQ(formula.a1.steps, 5);
  EXPECT_EQ(formula.a2.to, 5e9);
  ASSERT_EQ(formula.parameters.size(), 2);
  EXPECT_EQ(formula.parameters[0].flags, 12u);
  EXPECT_EQ(formula.parameters[0].value, 0);
  EXPECT_EQ(formula.parameters[1].flags, 3u);
  EXPECT_EQ(formula.parameters[1].value, 2.25);
  EXPECT_STREQ(formula.ParamLabel(0), "Size:");
  EXPECT_STREQ(formula.ParamLabel(1), "n");
  EXPECT_EQ(formula.ParamLabel(2), nullptr);
  ASSERT_EQ(formula.assignedNames.Count(), 1);
  EXPECT_STREQ(formula.assignedNames.Get(0), "q");
  EXPECT_EQ(formula.statements.Count(), 6);
  EXPECT_STREQ(formula.statements.Get(1), "q = q * n");

  ASSERT_EQ(formula.presets.size(), 1);
  EXPECT_EQ(formula.presets[0].picture, INT32_MAX);
  formula.ApplyPreset(0);
  EXPECT_EQ(formula.parameters[0].value, 8);  // the last one counts
  EXPECT_EQ(formula.parameters[1].value, 1);
  EXPECT_EQ(formula.a2.from, 1);
  EXPECT_EQ(formula.a2.to, 5e9);
  EXPECT_EQ(formula.a2.steps, 3);
}

TEST_F(CurvaneFormulaText, SaysWhereItIsWrong) {
  struct Case {
    std::string text;
    std::string_view message, detail;
  };
  const std::string p = "[param] name = p; default = 1;\n";
  for (const Case& c : std::initializer_list<Case>{
           {"\nname = 1;", "Line 2: : There is text before the first section.", "name = 1"},
           {"[x", "Line 1: : There is text before the first section.", "[x"},
           {"[]", "Line 1: : There is text before the first section.", "[]"},
           {"[ Sphere ]", "Line 1: : There is no such kind of section.", "Sphere"},
           {"[general]\n[General]", "Line 2:  (section General): There can be only one general section.",
            "General"},
           {"[param] name", "Line 1:  (section param): This is no statement: name = value;", "name"},
           {"[param] = 5", "Line 1:  (section param): This is no statement: name = value;", "5"},
           {"[general] name = a; Name = b;", "Line 1:  (section general): This is given twice.", "Name"},
           {"[general] min = 1;", "Line 1:  (section general): There is no such setting here.", "min"},
           {"[param] slider = 2;", "Line 1:  (section param): This must be 0 or 1.", "2"},
           {"[param]\rdefault = 1e3;", "Line 2:  (section param): This must be a number like -2.5.", "1e3"},
           {"[general] a1_min = 1\na1_max = 2",
            "Line 1:  (section general): This must be a number like -2.5.", "1 a1_max = 2"},
           {"[general] a1_min = ;", "Line 1:  (section general): This must be a number like -2.5.", ""},
           {"[general] a1_steps = -5;",
            "Line 1:  (section general): This must be a whole number, and not negative.", "-5"},
           {"[preset] pictID = 1.5;",
            "Line 1:  (section preset): This must be a whole number, and not negative.", "1.5"},
           {"[param] default = 1;", " (section param): The parameter needs a name.", ""},
           {"[param] name = p;", " (section param): The parameter needs a default value.", ""},
           {"[param] name = 2p;",
            "Line 1:  (section param): A parameter's name has letters, digits and _, and does not begin with "
            "a "
            "digit.",
            "2p"},
           {"[param] name = ;",
            "Line 1:  (section param): A parameter's name has letters, digits and _, and does not begin with "
            "a "
            "digit.",
            ""},
           {"[param] name = x;", "Line 1:  (section param): A parameter can't have the name of a variable.",
            "x"},
           {p + "[param] name = P;", "Line 2:  (section param): There is another parameter with this name.",
            "P"},
           {"[formula] q = 1;\n[param] name = Q;",
            "Line 2:  (section param): This name stands for a parameter and for a result.", "Q"},
           {p + "[formula] P = 1;",
            "Line 2:  (section formula): This name stands for a parameter and for a result.", "P"},
           {"[formula] a b = 1;",
            "Line 1:  (section formula): A name has letters, digits and _, and does not begin with a digit.",
            "a b"},
           {"[preset] p = 1; " + p,
            "Line 1:  (section preset): This is neither a setting of presets nor a parameter.", "p"},
           {"", "The formula does not compute this variable.", "X"},
           {"[formula] X = 1; y = 2; Z = 3;", "The formula does not compute this variable.", "Y"},
           {"[param] max = 1;", " (section param): A parameter with a highest value needs a lowest one, too.",
            ""},
           {"[param] slider = 1; min = 1;", " (section param): A slider needs a lowest and a highest value.",
            ""},
           {"[formula] built_in = Sphere;", "Line 1:  (section formula): This formula can't be built in.",
            "This formula (Sphere) is not built-in"},
           {p + "[formula] built_in = superformula;",
            "Line 2:  (section formula): This formula can't be built in.", "Missed parameter (n1)"},
           {"[general] " + std::string(300, 'n') + " = 1;",
            "Line 1:  (section general): There is no such setting here.", std::string_view()},
       }) {
    CFormula formula;
    EXPECT_FALSE(formula.Parse(c.text)) << c.text;
    EXPECT_EQ(formula.message, c.message) << c.text;
    if (c.detail.data()) {
      EXPECT_EQ(formula.detail, c.detail) << c.text;
    } else {
      EXPECT_EQ(formula.detail, std::string(253, 'n'));
    }
  }
}

// Whatever becomes of a text: it is a formula that can be stored and read again, or an error with words.
TEST_F(CurvaneFormulaText, MayBeDamaged) {
  std::mt19937 random(40);
  const auto below = [&](size_t count) { return random() % count; };
  int whole = 0;
  for (int i = 0; i < 6000; ++i) {
    const auto resource = plugins::PluginGetResource(plugin_protocol::Code("PRST"), 128 + i % 3);
    ASSERT_FALSE(resource.empty());
    std::string text(resource.begin(), resource.end());
    for (size_t damage = below(4) + 1; damage > 0; --damage) {
      constexpr std::string_view kSigns = "[]=;/*-.\n\r 0%";
      const size_t at = below(text.size()), length = std::min(below(40), text.size() - at);
      if (below(3) == 0)
        text.erase(at, length);
      else if (below(2) == 0)
        text.insert(below(text.size()), text.substr(at, length));
      else
        text[at] = below(2) == 0 ? kSigns[below(kSigns.size())] : char(below(256));
    }
    CFormula formula = plugins::MakeFormulaForText();
    if (!formula.Parse(text)) {
      EXPECT_FALSE(formula.message.empty());
      continue;
    }
    ++whole;
    std::string bytes(100000, '\0');
    const std::span memory(reinterpret_cast<uint8_t*>(bytes.data()), bytes.size());
    plugins::CMemStream written(memory), read(memory);
    formula.Write(written);
    EXPECT_TRUE(CFormula().Read(read)) << text;
    EXPECT_EQ(read.count, written.count);
  }
  EXPECT_GT(whole, 100);
}
