#pragma once

#include <string>
#include <vector>

#include "engine/plugins/protocol/plugin_codes.h"
#include "plugins/curvane/formulas/compiled_formula.h"
#include "plugins/curvane/formulas/string_pool.h"
#include "plugins/sdk/streams.h"

// A formula: what its text says, what the person has set, and while a surface is made its compiled
// statements.
namespace plugins {

// Over which an angle goes, in degrees.
struct CFormulaRange {
  enum Flags : uint32_t { kFrom = 1, kTo = 2, kSteps = 4 };  // which of them are given

  uint32_t flags = 0;
  int32_t steps = 200;
  double from = -180, to = 180;
  uint32_t fromChannel = 0, toChannel = 0, stepsChannel = 0;
};

struct CFormulaParam {
  enum Flags : uint32_t { kChannel = 1, kNoSlider = 2, kMinimum = 4, kMaximum = 8 };

  uint32_t flags = kChannel;
  uint32_t type = plugin_protocol::Code("REAL");  // for the expression server
  int32_t name = kNoText, title = kNoText;        // in the pool of the formula's parameters,
  int32_t expression = kNoText;                   // and so is the text that computes it
  double value = 1, usual = 1;
  double minimum = -1e10, maximum = 1e10;
  uint32_t channel = 0;
};

struct CFormulaPreset {
  struct Value {
    int32_t parameter = kNoText;  // its name, in the pool of the parameters
    double value = 0;
  };

  int32_t name = kNoText, comments = kNoText;
  std::vector<Value> values;
  CStringPool pool;
  CFormulaRange a1, a2;  // which take the place of the formula's as far as they are given
  int32_t picture = 0;   // 0: none
};

class CFormula {
 public:
  enum Flags : uint32_t { kInactive = 1, kBuiltIn = 2 };

  bool Parse(std::string_view text);  // into a new formula; else message and detail tell why not
  bool Read(CStream& stream);         // false for what is damaged
  void Write(CStream& stream) const;

  bool IsActive() const { return !(flags & kInactive) && statements.Count() > 0; }
  const char* Name() const { return variables.pool.Get(name); }
  const char* Comments() const { return variables.pool.Get(comments); }
  std::string_view NameOf(const CFormulaParam& parameter) const { return parameterPool.View(parameter.name); }
  const char* ExpressionOf(const CFormulaParam& parameter) const {
    return parameterPool.Get(parameter.expression);
  }
  const char* ParamLabel(int32_t index) const;          // its title, else its name; null for neither
  CFormulaParam* FindParameter(std::string_view name);  // in capitals or not
  void ApplyPreset(int32_t index);

  // Between the first and the last of these a surface is made. See compiled_formula.h.
  int32_t Compile(const ExprServerClient& server, bool withWeight) {
    return compiled.Compile(*this, server, withWeight);
  }
  int32_t EvaluatePoint(const ExprServerClient& server, const Sample& sample, Point3& point) {
    return compiled.Evaluate(*this, server, compiled.formulaStatements, sample, point);
  }
  bool DependsOn(uint32_t usedVariables) const { return compiled.DependsOn(usedVariables); }
  int32_t ReleaseCompiled(const ExprServerClient& server) {
    return IsActive() ? compiled.Release(server) : 0;
  }

  uint32_t flags = 0;
  int32_t name = kNoText, comments = kNoText;  // in the pool of the variables
  CompiledFormula compiled;
  CFormulaRange a1, a2;
  CFormulaParam weight{.flags = CFormulaParam::kChannel | CFormulaParam::kMinimum | CFormulaParam::kMaximum,
                       .minimum = 0,
                       .maximum = 1};  // among several formulas
  std::vector<CFormulaParam> parameters;
  CStringPool parameterPool;
  std::vector<CFormulaPreset> presets;
  CStringPool presetPool;
  CNameList statements;
  CNameList variables;      // those of all formulas
  CNameList assignedNames;  // and the formula's own ones
  std::string message, detail;
};

// As a text of a file or the plug-in's own resources is read.
CFormula MakeFormulaForText();

// The variables of all formulas, in their order.
enum FormulaVariable { kX, kY, kZ, kA1, kA2, kU, kV, kW, kFormulaVariables };
constexpr const char* kVariableNames[kFormulaVariables] = {"X", "Y", "Z", "A1", "A2", "U", "V", "W"};

}  // namespace plugins
