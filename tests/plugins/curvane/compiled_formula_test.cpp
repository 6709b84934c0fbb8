#include <algorithm>

#include "tests/plugins/curvane/modeller.h"

using test_support::RecordingServer;
using Calls = std::vector<std::string>;

namespace {

class CurvaneCompiledFormula : public testing::Test {
 protected:
  CurvaneCompiledFormula() {
    plugin_protocol::FindServicesRecord record;
    record.areComplete = 1;
    record.services = &recorder.record;
    server.Connect(record);
  }
  ~CurvaneCompiledFormula() override {
    formula.ReleaseCompiled(server);
    EXPECT_TRUE(recorder.handles.empty());
    server.Close();
    EXPECT_EQ(recorder.connections, 0);
  }

  void SetExpression(plugins::CFormulaParam& parameter, const char* text) {
    parameter.expression = formula.parameterPool.Add(text);
  }
  Calls TakeCalls() { return std::exchange(recorder.calls, {}); }

  RecordingServer recorder;
  plugins::ExprServerClient server;
  plugins::CFormulaSet set{.formulas = std::vector<plugins::CFormula>(1), .a1 = {}, .a2 = {}};
  plugins::CFormula& formula = set.formulas[0];
};

}  // namespace

TEST_F(CurvaneCompiledFormula, AsksTheServerInOneOrder) {
  ASSERT_TRUE(formula.Parse(R"([param] name = p; default = 2; [param] name = q; default = 1;
                               [formula] r = p; X = r * q; Y = V; Z = UU1A1; UU1A1 = 5;)"));
  SetExpression(formula.parameters[0], "3 * 4");
  SetExpression(formula.parameters[1], "A1 + 1");
  SetExpression(formula.weight, "A2 / 4");
  TakeCalls();
  ASSERT_EQ(formula.Compile(server, true), 0);
  EXPECT_EQ(formula.parameters[0].value, 12);
  const Calls compiling{
      "create context",    "declare X = 0", "declare Y = 0",      "declare Z = 0",      "declare A1 = 0",
      "declare A2 = 0",    "declare U = 0", "declare V = 0",      "declare W = 1",      "declare r = 0",
      "declare UU1A1 = 0", "declare p = 2", "declare q = 1",      "compile p = 3 * 4",  "run p = 3 * 4",
      "release p = 3 * 4", "read p",        "compile q = A1 + 1", "compile W = A2 / 4", "compile r = p",
      "compile X = r * q", "compile Y = V", "compile Z = UU1A1",  "compile UU1A1 = 5",
  };
  EXPECT_EQ(TakeCalls(), compiling);

  ASSERT_EQ(set.EvaluateA1Pass(server, {6, 3, 0.5, 0.25}), 0);
  const Calls firstPass{"release A1", "declare A1 = 6", "run q = A1 + 1", "read q",
                        "read X",     "read Y",         "read Z"};
  EXPECT_EQ(TakeCalls(), firstPass);
  EXPECT_EQ(formula.parameters[1].value, 7);

  ASSERT_EQ(set.EvaluateA2Pass(server, {6, 3, 0.5, 0.25}), 0);
  const Calls secondPass{"release A2",       "declare A2 = 3", "release V",
                         "declare V = 0.25", "run W = A2 / 4", "read W",
                         "read X",           "read Y",         "read Z"};
  EXPECT_EQ(TakeCalls(), secondPass);
  EXPECT_EQ(formula.weight.value, 0.75);

  plugins::Point3 point;
  ASSERT_EQ(formula.EvaluatePoint(server, {}, point), 0);
  EXPECT_EQ(point[0], 12 * 7);
  EXPECT_EQ(point[1], 0.25);
  const Calls evaluating{"run r = p", "read r",        "run X = r * q", "read X",        "run Y = V",
                         "read Y",    "run Z = UU1A1", "read Z",        "run UU1A1 = 5", "read UU1A1",
                         "read X",    "read Y",        "read Z"};
  EXPECT_EQ(TakeCalls(), evaluating);

  EXPECT_EQ(formula.ReleaseCompiled(server), 0);
  const Calls releasing{"release q = A1 + 1", "release r = p",     "release X = r * q",  "release Y = V",
                        "release Z = UU1A1",  "release UU1A1 = 5", "release W = A2 / 4", "release context"};
  EXPECT_EQ(TakeCalls(), releasing);
}

// The server can fail at any call. What was computed before stays.
TEST_F(CurvaneCompiledFormula, SaysAtWhatTheServerFails) {
  ASSERT_TRUE(formula.Parse("[param] name = p; default = 2; [formula] X = p; Y = 1; Z = 1;"));
  SetExpression(formula.parameters[0], "3");
  const auto compileFailingAt = [&](const std::string& call, bool throws) {
    recorder.failingCall = SIZE_MAX;
    recorder.calls.clear();
    formula.Compile(server, false);
    recorder.failingCall = size_t(std::ranges::find(recorder.calls, call) - recorder.calls.begin());
    EXPECT_LT(recorder.failingCall, recorder.calls.size()) << call;
    formula.ReleaseCompiled(server);
    formula.parameters[0].value = 2;
    recorder.calls.clear();
    recorder.throws = throws;
    const int32_t error = formula.Compile(server, false);
    formula.ReleaseCompiled(server);
    EXPECT_TRUE(recorder.handles.empty()) << call;
    return error;
  };
  for (const bool throws : {false, true}) {
    EXPECT_EQ(compileFailingAt("create context", throws), plugins::kNoContext);
    EXPECT_EQ(compileFailingAt("declare p = 2", throws), plugins::kNotDeclared);
    EXPECT_EQ(compileFailingAt("compile p = 3", throws), plugins::kNotCompiled);
    EXPECT_EQ(compileFailingAt("run p = 3", throws), throws ? plugins::kNotCompiled : plugins::kNotRun);
    EXPECT_EQ(formula.parameters[0].value, 2);
    EXPECT_EQ(compileFailingAt("compile Y = 1", throws), plugins::kNotCompiled);
  }
  EXPECT_EQ(compileFailingAt("release p = 3", true), plugins::kConstantFailed);
  EXPECT_EQ(compileFailingAt("read p", true), plugins::kConstantFailed);
}

TEST_F(CurvaneCompiledFormula, CanBeginWithABuiltInOne) {
  ASSERT_TRUE(formula.Parse(R"([param] name = extra; default = 3;
      [param] name = b; default = 1; [param] name = A; default = 1; [param] name = m; default = 4;
      [param] name = n3; default = 1; [param] name = n2; default = 1; [param] name = n1; default = 1;
      [formula] Built_In = superformula; Z = Z * extra + 1;)"))
      << formula.message << formula.detail;
  std::string names;
  for (const plugins::CFormulaParam& parameter : formula.parameters) {
    names.append(formula.NameOf(parameter)).append(" ");
  }
  EXPECT_EQ(names, "n1 n2 n3 m A b extra ");
  ASSERT_EQ(formula.Compile(server, false), 0);
  plugins::Point3 point;
  ASSERT_EQ(formula.EvaluatePoint(server, {45, 0, 0, 0}, point), 0);
  EXPECT_NEAR(point[0], 0.5, 1e-15);  // an octahedron
  EXPECT_NEAR(point[1], 0.5, 1e-15);
  EXPECT_EQ(point[2], 1);
  formula.parameters[3].value = formula.parameters[5].value = 0;  // 0 / 0
  EXPECT_EQ(formula.EvaluatePoint(server, {45, 0, 0, 0}, point), plugins::kNotFinite);
}

// The first formula that gives a bound provides it.
TEST(CurvaneFormulaSet, MergesTheRangesOfItsFormulas) {
  plugins::CFormulaSet set;
  set.formulas.resize(2);
  ASSERT_TRUE(set.formulas[0].Parse("[general] a1_min = -90; [formula] X = 1; Y = 1; Z = 1;"));
  ASSERT_TRUE(set.formulas[1].Parse("[general] a1_min = 0; a1_max = 90; [formula] X = 1; Y = 1; Z = 1;"));
  set.a1.steps = 7;
  set.MergeRanges();
  EXPECT_EQ(set.a1.from, -90);
  EXPECT_EQ(set.a1.to, 90);
  EXPECT_EQ(set.a1.steps, 7);
  EXPECT_EQ(set.a1.flags, 3u);
  EXPECT_EQ(set.a2.flags, 0u);
}
