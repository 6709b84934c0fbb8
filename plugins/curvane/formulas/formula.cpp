#include "plugins/curvane/formulas/formula.h"

#include <algorithm>

#include "plugins/curvane/formulas/formula_parser.h"
#include "plugins/curvane/formulas/stored_formula.h"
#include "plugins/sdk/texts.h"

namespace plugins {

CFormula MakeFormulaForText() {
  CFormula formula;
  formula.a2 = {.steps = 100, .from = -90, .to = 90};
  return formula;
}

bool CFormula::Parse(std::string_view text) { return ParseFormula(text, *this); }
bool CFormula::Read(CStream& stream) { return ReadFormula(stream, *this); }
void CFormula::Write(CStream& stream) const { WriteFormula(stream, *this); }

const char* CFormula::ParamLabel(int32_t index) const {
  if (index < 0 || size_t(index) >= parameters.size()) return nullptr;
  const char* const title = parameterPool.Get(parameters[index].title);
  return title ? title : parameterPool.Get(parameters[index].name);
}

CFormulaParam* CFormula::FindParameter(std::string_view wanted) {
  const auto found = std::ranges::find_if(parameters, [&](const CFormulaParam& parameter) {
    return EqualsIgnoringCase(NameOf(parameter), wanted);
  });
  return found == parameters.end() || wanted.empty() ? nullptr : &*found;
}

static void Override(CFormulaRange& range, const CFormulaRange& preset) {
  if (preset.flags & CFormulaRange::kFrom) range.from = preset.from;
  if (preset.flags & CFormulaRange::kTo) range.to = preset.to;
  if (preset.flags & CFormulaRange::kSteps) range.steps = preset.steps;
}

void CFormula::ApplyPreset(int32_t index) {
  if (index < 0 || size_t(index) >= presets.size()) return;
  const CFormulaPreset& preset = presets[index];
  for (const CFormulaPreset::Value& value : preset.values) {
    CFormulaParam* const parameter = FindParameter(parameterPool.View(value.parameter));
    if (parameter) parameter->value = value.value;
  }
  Override(a1, preset.a1);
  Override(a2, preset.a2);
}

}  // namespace plugins
