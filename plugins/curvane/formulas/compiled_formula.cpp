#include "plugins/curvane/formulas/compiled_formula.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "plugins/curvane/formulas/expression_server.h"
#include "plugins/curvane/formulas/formula.h"
#include "plugins/curvane/formulas/statements.h"
#include "plugins/sdk/texts.h"

namespace plugins {

// ---- What texts use ----

static bool HasWord(std::string_view text, std::string_view word) {
  for (size_t at = text.find(word); at != std::string_view::npos; at = text.find(word, at + 1)) {
    const size_t end = at + word.size();
    if ((at == 0 || !IsNameCharacter(text[at - 1])) && (end == text.size() || !IsNameCharacter(text[end])))
      return true;
  }
  return false;
}

uint32_t VariablesUsed(std::string_view text) {
  uint32_t used = 0;
  for (const auto& [name, bit] : {std::pair{"A1", kUsesA1}, {"A2", kUsesA2}, {"U", kUsesU}, {"V", kUsesV}}) {
    if (HasWord(text, name)) used |= bit;
  }
  return used;
}

void CompiledFormula::Statements::Add(const Statement& statement) {
  usedVariables |= statement.usedVariables;
  entries.push_back(statement);
}

bool CompiledFormula::DependsOn(uint32_t usedVariables) const {
  return std::ranges::any_of(
      std::initializer_list{&parameterStatements, &formulaStatements, &weightStatements},
      [=](const Statements* statements) {
        return (statements->usedVariables & usedVariables) == usedVariables;
      });
}

// ---- Compiling ----

namespace {

struct Failure {
  FormulaError code;
};

// The routine of a statement like "built_in = SuperFormula". It also orders the parameters.
PointRoutine BuiltinOfStatement(CFormula& formula, std::string_view text) {
  constexpr std::string_view kKey = "built_in";
  const Assignment assignment = SplitStatement(text);
  std::string message;
  return EqualsIgnoringCase(assignment.key.substr(0, kKey.size()), kKey)
             ? SetUpBuiltinFormula(assignment.value, formula, message)
             : nullptr;
}

}  // namespace

void CompiledFormula::Declare(const ExprServerClient& server, const char* name, uint32_t type,
                              CFormulaParam* parameter) {
  formulaReport.FormulaLastName = name;
  const double value = parameter ? parameter->value : 0;
  const uint32_t handle = name ? server.DeclareVariable(context, name, type, value) : 0;
  if (handle == 0) throw Failure{kNotDeclared};
  variables.push_back({.handle = handle, .name = name, .parameter = parameter});
}

void CompiledFormula::DeclareVariables(CFormula& formula, const ExprServerClient& server, bool withWeight) {
  for (int32_t i = 0; i < formula.variables.Count(); ++i) {
    const char* const name = formula.variables.Get(i);
    if (i != kW) {
      Declare(server, name);
    } else if (withWeight) {
      Declare(server, name, plugin_protocol::kRealVariable, &formula.weight);
    }
  }
  for (int32_t i = 0; i < formula.assignedNames.Count(); ++i) Declare(server, formula.assignedNames.Get(i));
  for (CFormulaParam& parameter : formula.parameters) {
    Declare(server, formula.parameterPool.Get(parameter.name), parameter.type, &parameter);
  }
}

int32_t CompiledFormula::FindVariable(std::string_view name) const {
  const auto found = std::ranges::find(variables, name, &Variable::name);
  return found == variables.end() || name.empty() ? kNone : int32_t(found - variables.begin());
}

// What does not depend on the sample is run now, once.
void CompiledFormula::CompileExpression(const ExprServerClient& server, const char* expression,
                                        int32_t variable, Statements& statements) {
  if (variable == kNone) throw Failure{kNotRun};
  const char* const name = variables[variable].name;
  const std::string text = std::string(name) + " = " + expression;
  const uint32_t handle = server.CompileExpression(text.c_str());
  if (handle == 0) throw Failure{kNotCompiled};
  if (const uint32_t used = VariablesUsed(expression)) {
    return statements.Add({.usedVariables = used, .handle = handle, .text = name, .variable = variable});
  }
  constant = handle;
  const int32_t error = formulaReport.FormulaLastServerError = server.Execute(context, handle);
  step = kConstantFailed;
  server.ReleaseExpression(std::exchange(constant, 0));
  if (error != 0) throw Failure{kNotRun};
  if (FetchVariable(server, variable) != 0) throw Failure{kNotFinite};
}

void CompiledFormula::CompileStatement(const ExprServerClient& server, const char* text,
                                       PointRoutine builtin) {
  step = kNotCompiled;
  formulaReport.FormulaLastName = text;
  if (!text) throw Failure{kNotCompiled};
  if (builtin) return formulaStatements.Add({.text = text, .builtin = builtin});
  const uint32_t handle = server.CompileExpression(text);
  if (handle == 0) throw Failure{kNotCompiled};
  formulaStatements.Add({.usedVariables = VariablesUsed(text),
                         .handle = handle,
                         .text = text,
                         .variable = FindVariable(SplitStatement(text).key)});
}

int32_t CompiledFormula::Compile(CFormula& formula, const ExprServerClient& server, bool withWeight) {
  *this = {};
  formulaReport = {};
  if (!formula.IsActive()) return 0;
  // First of all, as this puts the parameters into their order.
  std::vector<PointRoutine> builtins;
  for (const int32_t statement : formula.statements.offsets) {
    builtins.push_back(BuiltinOfStatement(formula, formula.statements.pool.View(statement)));
  }

  try {
    context = server.CreateContext();
    if (context == 0) return kNoContext;
    step = kNotDeclared;
    DeclareVariables(formula, server, withWeight);
    step = kNotCompiled;
    for (const CFormulaParam& parameter : formula.parameters) {
      const char* const expression = formula.ExpressionOf(parameter);
      formulaReport.FormulaLastName = formula.parameterPool.Get(parameter.name);
      if (expression)
        CompileExpression(server, expression, FindVariable(formula.NameOf(parameter)), parameterStatements);
    }
    const char* const weight = formula.ExpressionOf(formula.weight);
    if (withWeight && weight) {
      formulaReport.FormulaLastName = weight;
      CompileExpression(server, weight, kW, weightStatements);
    }
    for (int32_t i = 0; i < formula.statements.Count(); ++i) {
      CompileStatement(server, formula.statements.Get(i), builtins[size_t(i)]);
    }
    return 0;
  } catch (const Failure& failure) {
    return failure.code;
  } catch (...) {  // of the server
    return step;
  }
}

int32_t CompiledFormula::Release(const ExprServerClient& server) {
  int32_t result = 0;
  const auto release = [&](uint32_t handle, void (ExprServerClient::*function)(uint32_t) const) {
    try {
      if (handle != 0) (server.*function)(handle);
    } catch (...) {
      result = kNotReleased;
    }
  };
  for (const Statements* statements : {&parameterStatements, &formulaStatements, &weightStatements}) {
    for (const Statement& statement : statements->entries) {
      release(statement.handle, &ExprServerClient::ReleaseExpression);
    }
  }
  release(constant, &ExprServerClient::ReleaseExpression);
  release(context, &ExprServerClient::ReleaseContext);
  *this = {};
  formulaReport = {};
  return result;
}

// ---- Variables ----

int32_t CompiledFormula::SetVariable(const ExprServerClient& server, int32_t index, double value) try {
  Variable& variable = variables[index];
  if (variable.handle != 0) server.ReleaseVariable(variable.handle);
  variable.handle = server.DeclareVariable(context, variable.name, plugin_protocol::kRealVariable, value);
  if (variable.handle == 0) return kNotDeclared;
  variable.value = value;
  if (variable.parameter) variable.parameter->value = value;
  return 0;
} catch (...) {  // of the server
  return kNotDeclared;
}

int32_t CompiledFormula::FetchVariable(const ExprServerClient& server, int32_t index) {
  Variable& variable = variables[index];
  variable.value = server.ReadVariable(variable.handle);
  if (!std::isfinite(variable.value)) return kNotFinite;
  if (variable.parameter) variable.parameter->value = variable.value;
  return 0;
}

// ---- One sample ----

int32_t CompiledFormula::Evaluate(CFormula& formula, const ExprServerClient& server,
                                  const Statements& statements, const Sample& sample, Point3& point,
                                  uint32_t required, uint32_t excluded) try {
  const auto isFinite = [&] {
    return std::isfinite(point[0]) && std::isfinite(point[1]) && std::isfinite(point[2]);
  };
  for (const Statement& statement : statements.entries) {
    if ((required != 0 && !(statement.usedVariables & required)) || statement.usedVariables & excluded)
      continue;
    if (statement.builtin) {
      formulaReport.FormulaLastName = "Built-In Formula";
      statement.builtin(sample, formula.parameters, point);
      if (!isFinite()) return kNotFinite;
      if (&statement == &statements.entries.back()) return 0;
      for (const int32_t axis : {kX, kY, kZ}) {
        if (const int32_t error = SetVariable(server, axis, point[axis])) return error;
      }
    } else {
      formulaReport.FormulaLastName = statement.text;
      formulaReport.FormulaLastServerError = server.Execute(context, statement.handle);
      if (formulaReport.FormulaLastServerError != 0) return kNotRun;
      if (statement.variable != kNone) FetchVariable(server, statement.variable);
    }
  }
  for (const int32_t axis : {kX, kY, kZ}) {
    FetchVariable(server, axis);
    point[axis] = variables[axis].value;
  }
  return isFinite() ? 0 : kNotFinite;
} catch (...) {  // of the server
  return kNotRun;
}

}  // namespace plugins
