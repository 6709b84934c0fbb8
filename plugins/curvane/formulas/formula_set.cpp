#include "plugins/curvane/formulas/formula_set.h"

#include <algorithm>

#include "plugins/curvane/formulas/formula_catalog.h"
#include "plugins/sdk/host.h"

namespace plugins {

CFormulaSet MakeFormulaSet() {
  CFormulaSet set;
  if (IsInRenderer()) return set;
  set.formulas.emplace_back();
  CFormula formula = MakeFormulaForText();
  if (!LoadResourceFormula(kFirstFormula, formula)) return set;
  formula.ApplyPreset(0);
  set.formulas[0] = std::move(formula);
  set.MergeRanges();
  return set;
}

CFormula* CFormulaSet::Get(int32_t index) {
  return index >= 0 && index < Count() ? &formulas[index] : nullptr;
}

int32_t CFormulaSet::CountActive() const {
  return int32_t(std::ranges::count_if(formulas, &CFormula::IsActive));
}

void CFormulaSet::MergeRanges() {
  const auto merge = [&](CFormulaRange& range, CFormulaRange CFormula::*given) {
    range.flags = 0;
    for (const CFormula& formula : formulas) {
      const CFormulaRange& from = formula.*given;
      const uint32_t isNew = from.flags & ~range.flags;
      if (isNew & CFormulaRange::kFrom) range.from = from.from;
      if (isNew & CFormulaRange::kTo) range.to = from.to;
      if (isNew & CFormulaRange::kSteps) range.steps = from.steps;
      range.flags |= isNew;
    }
  };
  merge(a1, &CFormula::a1);
  merge(a2, &CFormula::a2);
}

// ---- Stored in the scene ----

bool CFormulaSet::Read(CStream& stream) {
  constexpr size_t kLeastSize = 144;  // of a formula
  formulas.clear();
  int32_t count = 0;
  ReadFields{stream}(count);
  if (stream.error || count < 0 || size_t(count) > stream.BytesLeft() / kLeastSize) return false;
  for (int32_t i = 0; i < count; ++i) {
    if (formulas.emplace_back().Read(stream)) continue;
    formulas.pop_back();  // half a formula can't be trusted
    return false;
  }
  return true;
}

void CFormulaSet::Write(CStream& stream) const {
  WriteFields{stream}(Count());
  for (const CFormula& formula : formulas) formula.Write(stream);
}

// ---- Passes ----

namespace {

struct Pass {
  FormulaVariable angle, share;
  double angleValue, shareValue;
  uint32_t angleUse, shareUse;
  uint32_t excluded;  // what uses these waits for a later pass
};

}  // namespace

static int32_t RunPass(CFormula& formula, const ExprServerClient& server, const Sample& sample,
                       const Pass& pass) {
  CompiledFormula& compiled = formula.compiled;
  if (compiled.DependsOn(pass.angleUse)) {
    if (const int32_t error = compiled.SetVariable(server, pass.angle, pass.angleValue)) return error;
  }
  if (compiled.DependsOn(pass.shareUse)) {
    if (const int32_t error = compiled.SetVariable(server, pass.share, pass.shareValue)) return error;
  }
  const uint32_t required = pass.angleUse | pass.shareUse;
  for (const auto* statements : {&compiled.parameterStatements, &compiled.weightStatements}) {
    if (!(statements->usedVariables & required)) continue;
    Point3 unused;
    const int32_t error =
        compiled.Evaluate(formula, server, *statements, sample, unused, required, pass.excluded);
    if (error) return error;
  }
  return 0;
}

int32_t CFormulaSet::EvaluateA1Pass(const ExprServerClient& server, const Sample& sample) {
  const Pass pass{kA1, kU, sample.a1, sample.u, kUsesA1, kUsesU, kUsesA2 | kUsesV};
  for (CFormula& formula : formulas) {
    if (const int32_t error = RunPass(formula, server, sample, pass)) return error;
  }
  return 0;
}

int32_t CFormulaSet::EvaluateA2Pass(const ExprServerClient& server, const Sample& sample) {
  const Pass pass{kA2, kV, sample.a2, sample.v, kUsesA2, kUsesV, 0};
  for (CFormula& formula : formulas) {
    if (const int32_t error = RunPass(formula, server, sample, pass)) return error;
  }
  return 0;
}

}  // namespace plugins
