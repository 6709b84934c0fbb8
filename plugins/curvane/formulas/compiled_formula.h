#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/plugins/protocol/service_protocol.h"
#include "plugins/curvane/formulas/builtin_formulas.h"

namespace plugins {

class ExprServerClient;

// What goes wrong with formulas, as entries of a list of texts.
enum FormulaError : int32_t {
  kNoServer = -1,
  kNoContext = -2,
  kNotDeclared = -3,
  kNotCompiled = -4,
  kConstantFailed = -5,  // by an exception of the server
  kNotRun = -7,
  kNotReleased = -8,
  kNotFinite = -10,
};

// What the last error is about.
struct FormulaReport {
  const char* FormulaLastName = nullptr;  // the variable or statement that was worked on
  int32_t FormulaLastServerError = 0;
};
inline FormulaReport formulaReport;

// Which of the variables of a sample a text uses.
enum UsedVariables : uint32_t { kUsesA1 = 1, kUsesA2 = 2, kUsesU = 4, kUsesV = 8 };
uint32_t VariablesUsed(std::string_view text);

// The statements of a formula while the expression server has them. Until they are released the formula stays
// where it is, and has the same parameters. Functions answer 0 or a FormulaError.
class CompiledFormula {
 public:
  struct Statement {
    uint32_t usedVariables = 0;
    uint32_t handle = 0;
    const char* text = nullptr;  // or the name of the variable that it computes
    int32_t variable = -1;       // which it assigns
    PointRoutine builtin = nullptr;
  };
  struct Statements {
    void Add(const Statement& statement);
    uint32_t usedVariables = 0;
    std::vector<Statement> entries;
  };

  int32_t Compile(CFormula& formula, const ExprServerClient& server, bool withWeight);
  int32_t Release(const ExprServerClient& server);

  // Runs the statements that use one of the required variables, if there are any, and none of the excluded
  // ones.
  int32_t Evaluate(CFormula& formula, const ExprServerClient& server, const Statements& statements,
                   const Sample& sample, Point3& point, uint32_t required = 0, uint32_t excluded = 0);

  int32_t SetVariable(const ExprServerClient& server, int32_t index, double value);
  bool DependsOn(uint32_t usedVariables) const;

  Statements parameterStatements, formulaStatements, weightStatements;

 private:
  static constexpr int32_t kNone = -1;
  struct Variable {
    uint32_t handle = 0;
    const char* name = nullptr;
    double value = -777;
    CFormulaParam* parameter = nullptr;  // of the formula, which gets the value too
  };

  void Declare(const ExprServerClient& server, const char* name,
               uint32_t type = plugin_protocol::kRealVariable, CFormulaParam* parameter = nullptr);
  void DeclareVariables(CFormula& formula, const ExprServerClient& server, bool withWeight);
  void CompileExpression(const ExprServerClient& server, const char* expression, int32_t variable,
                         Statements& statements);
  void CompileStatement(const ExprServerClient& server, const char* text, PointRoutine builtin);
  int32_t FetchVariable(const ExprServerClient& server, int32_t index);
  int32_t FindVariable(std::string_view name) const;

  uint32_t context = 0;
  uint32_t constant = 0;           // the statement that runs while the formula is compiled
  FormulaError step = kNoContext;  // of compiling: what an exception of the server stands for
  std::vector<Variable> variables;
};

}  // namespace plugins
