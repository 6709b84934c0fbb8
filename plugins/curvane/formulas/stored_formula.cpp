#include "plugins/curvane/formulas/stored_formula.h"

#include <algorithm>

namespace plugins {

namespace {

// Lists and pools begin with their size.
struct StoredWriter : WriteFields {
  template <class List, class PassItem>
  void PassList(const List& list, size_t, const PassItem& passItem) const {
    (*this)(int32_t(list.size()));
    for (const auto& item : list) passItem(item);
  }
  void PassPool(const CStringPool& pool) const {
    (*this)(int32_t(pool.bytes.size()));
    stream.WriteRaw(pool.bytes.data(), pool.bytes.size());
  }
};

struct StoredReader : ReadFields {
  template <class List, class PassItem>
  void PassList(List& list, size_t leastItemSize, const PassItem& passItem) const {
    list.resize(ReadCount(leastItemSize));
    for (auto& item : list) passItem(item);
  }
  void PassPool(CStringPool& pool) const {
    pool.bytes.resize(ReadCount(1));
    stream.ReadRaw(pool.bytes.data(), pool.bytes.size());
    if (!pool.bytes.empty() && pool.bytes.back() != 0) Refuse();
  }
  size_t ReadCount(size_t leastItemSize) const {
    int32_t count = 0;
    (*this)(count);
    if (count < 0 || size_t(count) > stream.BytesLeft() / leastItemSize) Refuse();
    return stream.error ? 0 : size_t(count);
  }
  void Refuse() const {
    if (!stream.error) stream.error = CStream::kBadValue;
  }
};

// The fields in their order, on their way in or out.
template <class Pass, class Formula>
void PassFormula(const Pass& pass, Formula& formula) {
  const auto passRange = [&](auto& range) { pass(range.from, range.to, range.steps); };
  const auto passParameter = [&](auto& parameter) {
    pass(parameter.flags, parameter.name, parameter.title, parameter.expression, parameter.type,
         parameter.value, parameter.usual, parameter.minimum, parameter.maximum);
  };
  const auto passPreset = [&](auto& preset) {
    pass(preset.picture);
    pass.PassList(preset.values, 12, [&](auto& value) { pass(value.parameter, value.value); });
    pass.PassPool(preset.pool);
    pass(preset.name, preset.comments);
    passRange(preset.a1);
    passRange(preset.a2);
  };
  const auto passNames = [&](auto& names) {
    pass.PassList(names.offsets, 4, [&](auto& offset) { pass(offset); });
    pass.PassPool(names.pool);
  };

  pass(formula.flags, formula.name, formula.comments);
  passRange(formula.a1);
  passRange(formula.a2);
  passParameter(formula.weight);
  pass.PassList(formula.parameters, 52, passParameter);
  pass.PassPool(formula.parameterPool);
  pass.PassList(formula.presets, 60, passPreset);
  pass.PassPool(formula.presetPool);
  passNames(formula.statements);
  passNames(formula.variables);
  passNames(formula.assignedNames);
}

bool IsPlaceIn(const CStringPool& pool, std::initializer_list<int32_t> offsets) {
  return std::ranges::all_of(offsets, [&](int32_t offset) { return offset < 0 || pool.Has(offset); });
}

bool HasTexts(const CNameList& names) {
  return std::ranges::all_of(names.offsets, [&](int32_t offset) { return IsPlaceIn(names.pool, {offset}); });
}

// All formulas have the same ones. Only one without statements may have none.
bool HasTheVariables(const CFormula& formula) {
  const CNameList& variables = formula.variables;
  if (variables.Count() == 0) return formula.statements.Count() == 0;
  return std::ranges::equal(variables.offsets, kVariableNames, [&](int32_t offset, std::string_view name) {
    return variables.pool.View(offset) == name;
  });
}

bool HasValidTexts(const CFormula& formula) {
  const CStringPool& pool = formula.parameterPool;
  const auto isValidParameter = [&](const CFormulaParam& parameter) {
    return IsPlaceIn(pool, {parameter.name, parameter.title, parameter.expression});
  };
  const auto isValidPreset = [&](const CFormulaPreset& preset) {
    return IsPlaceIn(formula.presetPool, {preset.name, preset.comments}) &&
           std::ranges::all_of(preset.values,
                               [&](const auto& value) { return IsPlaceIn(pool, {value.parameter}); });
  };
  return IsPlaceIn(formula.variables.pool, {formula.name, formula.comments}) &&
         isValidParameter(formula.weight) && std::ranges::all_of(formula.parameters, isValidParameter) &&
         std::ranges::all_of(formula.presets, isValidPreset) && HasTexts(formula.statements) &&
         HasTheVariables(formula) && HasTexts(formula.assignedNames);
}

}  // namespace

bool ReadFormula(CStream& stream, CFormula& formula) {
  PassFormula(StoredReader{stream}, formula);
  return !stream.error && HasValidTexts(formula);
}

void WriteFormula(CStream& stream, const CFormula& formula) { PassFormula(StoredWriter{stream}, formula); }

}  // namespace plugins
