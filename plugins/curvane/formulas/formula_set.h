#pragma once

#include <vector>

#include "plugins/curvane/formulas/expression_server.h"
#include "plugins/curvane/formulas/formula.h"

namespace plugins {

// The formulas that make a surface together, and the angles over which it goes.
class CFormulaSet {
 public:
  CFormula* Get(int32_t index);  // null for none
  int32_t Count() const { return int32_t(formulas.size()); }
  int32_t CountActive() const;

  // The first formula that gives a bound of an angle provides it.
  void MergeRanges();

  bool Read(CStream& stream);  // without the angles
  void Write(CStream& stream) const;

  // For each row of samples, and then for each sample: tell the formulas where it is, and compute the
  // parameters and weights that depend on it. They answer 0 or a FormulaError.
  int32_t EvaluateA1Pass(const ExprServerClient& server, const Sample& sample);
  int32_t EvaluateA2Pass(const ExprServerClient& server, const Sample& sample);

  std::vector<CFormula> formulas;
  CFormulaRange a1, a2;
};

// With the plug-in's first own formula. In the renderer a set begins without any.
CFormulaSet MakeFormulaSet();

}  // namespace plugins
