#include "plugins/curvane/dialogs/settings_dialog.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "plugins/curvane/dialogs/expression_dialog.h"
#include "plugins/curvane/dialogs/formula_dialog.h"
#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/dialogs/timer.h"
#include "plugins/sdk/host.h"
#include "plugins/sdk/texts.h"

namespace plugins {

constexpr int32_t kLayout = 21000, kMostRows = 10, kMostFormulas = 10;
constexpr int32_t kLabelWidth = 82;  // what the layout has at the left of a value
enum Item : int32_t {
  kApply = 3,
  kScale = 4,
  kFlip = 5,
  kTriangles = 6,
  kA1From = 7,
  kA1To = 8,
  kA1Steps = 9,
  kA2From = 10,
  kA2To = 11,
  kA2Steps = 12,
  kCurrentFormula = 13,
  kChoose = 14,
  kRemove = 15,
  kIsActive = 16,
  kFormulaName = 17,
  kWeightRow = 18,
  kFirstRow = 22,
};

CCurvaneDialog::CCurvaneDialog(CurvaneInstance& instance)
    : CZqU_Window(kLayout, "Curvane 1.0b3"), instance(instance.weak_from_this()), edited(instance) {
  edited.server = {};  // the object's alone, to be closed with it
  edited.currentFormula = std::clamp(edited.currentFormula, 0, kMostFormulas);
  PluginSetControlEnableIfChanged(Find(kApply), !edited.isFirstUse);
  Refresh();
}

// The host may have declared the channels anew, or found another server, while the dialog was open.
bool CCurvaneDialog::Apply() {
  const std::shared_ptr<CurvaneInstance> object = instance.lock();
  if (!object) return false;
  CurvaneInstance applied = edited;
  applied.server = object->server;
  applied.hasChannels = false;
  if (!hasOtherFormulas) CurvaneTakeChannels(applied, *object);
  *object = std::move(applied);
  hasOtherFormulas = false;
  CurvaneCommit(*object);
  return true;
}

// The host doesn't tell when a field is left.
bool CCurvaneDialog::Run() {
  constexpr int32_t kMilliseconds = 100;
  const PluginTimer timer(kMilliseconds, [this] { FollowTyping(); });
  return CZqU_Window::Run() && Apply();
}

// ---- Which control shows what ----

CCurvaneDialog::Row CCurvaneDialog::RowOfItem(int32_t itemId) {
  if (itemId < kWeightRow || itemId >= kFirstRow + kMostRows * kColumns) return {};
  CFormula* const formula = Formula();
  Row row{.column = (itemId - kWeightRow) % kColumns, .index = (itemId - kWeightRow) / kColumns - 1};
  row.firstItem = itemId - row.column;
  if (formula && row.index < 0) row.parameter = &formula->weight;
  if (formula && row.index >= 0 && size_t(row.index) < formula->parameters.size()) {
    row.parameter = &formula->parameters[row.index];
  }
  return row;
}

RangeValue CCurvaneDialog::GetItemRange(int32_t itemId) {
  const Row row = RowOfItem(itemId);
  if (row.parameter && row.column == kValue) return RangeValue(row.parameter->value);
  CFormulaRange &a1 = edited.formulas.a1, &a2 = edited.formulas.a2;
  switch (itemId) {
    case kScale:
      return RangeValue(edited.scale);
    case kFlip:
      return RangeValue(edited.flip);
    case kTriangles:
      return RangeValue(edited.triangles);
    case kA1From:
      return RangeValue(a1.from);
    case kA1To:
      return RangeValue(a1.to);
    case kA1Steps:
      return RangeValue(a1.steps);
    case kA2From:
      return RangeValue(a2.from);
    case kA2To:
      return RangeValue(a2.to);
    case kA2Steps:
      return RangeValue(a2.steps);
    case kCurrentFormula:
      return RangeValue(edited.currentFormula);
    case kIsActive:
      if (CFormula* const formula = Formula())
        return RangeValue::Flag(formula->flags, -int32_t(CFormula::kInactive));
      return {};
    default:
      return {};
  }
}

// Those of a row have room for three decimals.
void CCurvaneDialog::WriteItem(int32_t itemId) {
  const Row row = RowOfItem(itemId);
  if (row.column != kValue) return CZqU_Window::WriteItem(itemId);
  if (row.parameter) ShowText(itemId, PStrFromDouble(row.parameter->value, 3));
}

// ---- What happens ----

// The rows belong to the formula that was chosen before, so its number is read last.
void CCurvaneDialog::ReadAll() {
  for (int32_t item = kScale; item < kFirstRow + kMostRows * kColumns; ++item) {
    if (item != kCurrentFormula) ReadItem(item);
  }
  ReadItem(kCurrentFormula);
}

void CCurvaneDialog::ItemHit(int32_t itemId) {
  const Row row = RowOfItem(itemId);
  if (row.column >= 0 && !row.parameter) return;
  if (row.column == kValue) return KeyTyped(itemId);
  if (row.column == kSlider) return SliderToValue(row);
  ReadAll();  // before any control changes what the others stand for
  if (row.column == kButton) return EditExpression(row);
  switch (itemId) {
    case kApply:
      if (Apply()) PluginResetHost();
      break;
    case kCurrentFormula:
      Refresh();
      break;
    case kChoose:
      SelectSurface();
      break;
    case kRemove:
      RemoveFormula();
      break;
    case kIsActive:
      EnableRows();
      break;
    default:
      CZqU_Window::ItemHit(itemId);
  }
}

int32_t CCurvaneDialog::KeyFilter(int32_t character, int32_t) {
  if (character != ' ') return 0;
  if (Zq_GetControlEnable(Find(kApply))) ItemHit(kApply);
  return 1;
}

void CCurvaneDialog::SelectSurface() {
  if (catalog.entries.empty() && !catalog.Scan()) return;
  CFormDialog chooser(catalog);
  if (!chooser.Run()) return;
  const int32_t entry = chooser.SelectedFormula();
  CFormula formula = MakeFormulaForText();
  if (entry < 0 || !catalog.LoadFormula(entry, formula)) return;
  formula.ApplyPreset(chooser.SelectedPreset());

  CFormulaSet& set = edited.formulas;
  if (!Formula()) {
    set.formulas.emplace_back();
    edited.currentFormula = set.Count();
  }
  *Formula() = std::move(formula);
  set.MergeRanges();
  Refresh();
  hasOtherFormulas = true;
}

void CCurvaneDialog::RemoveFormula() {
  CFormulaSet& set = edited.formulas;
  const int32_t index = edited.currentFormula - 1;
  if (index <= 0 || index >= set.Count()) return;
  set.formulas.erase(set.formulas.begin() + index);
  edited.currentFormula = std::min(index, set.Count() - 1) + 1;
  Refresh();
  hasOtherFormulas = true;
}

void CCurvaneDialog::EditExpression(const Row& row) {
  CFormula& formula = *Formula();
  const char* const text = formula.ExpressionOf(*row.parameter);
  CExprDialog editor(text ? text : "", edited.editorWidth);
  const bool isConfirmed = editor.Run();
  edited.editorWidth = editor.Width();
  if (isConfirmed) row.parameter->expression = formula.parameterPool.Add(editor.Text());
  SetUpRow(row);
  EnableRows();
}

// ---- Sliders ----

bool CCurvaneDialog::HasSlider(const CFormulaParam& parameter) {
  constexpr uint32_t kBounds = CFormulaParam::kMinimum | CFormulaParam::kMaximum;
  return (parameter.flags & (kBounds | CFormulaParam::kNoSlider)) == kBounds;
}

// A value beyond the bounds moves them.
void CCurvaneDialog::ValueToSlider(const Row& row) {
  CFormulaParam& parameter = *row.parameter;
  parameter.minimum = std::min(parameter.minimum, parameter.value);
  parameter.maximum = std::max(parameter.maximum, parameter.value);
  const double range = parameter.maximum - parameter.minimum;
  const double share = (parameter.value - parameter.minimum) / range;
  ZqControl* const slider = Find(row.firstItem + kSlider);
  PluginSetControlValue(slider, std::isfinite(share) ? int32_t(share * Zq_GetControlMax(slider)) : 0);
}

// Half a number moves nothing: the slider follows when the keyboard has gone elsewhere.
void CCurvaneDialog::KeyTyped(int32_t itemId) {
  if (itemId != typedItem) FollowTyping();
  typedItem = itemId;
}

void CCurvaneDialog::FollowTyping() {
  if (typedItem == 0 || Zq_GetKeyControl(dialog) == Find(typedItem)) return;
  const Row row = RowOfItem(std::exchange(typedItem, 0));
  ReadItem(row.firstItem);
  if (row.parameter && HasSlider(*row.parameter)) ValueToSlider(row);
}

void CCurvaneDialog::SliderToValue(const Row& row) {
  if (typedItem == row.firstItem) typedItem = 0;
  CFormulaParam& parameter = *row.parameter;
  ZqControl* const slider = Find(row.firstItem + kSlider);
  const int32_t most = Zq_GetControlMax(slider);
  const double share = most > 0 ? double(PluginGetControlValue(slider)) / most : 0;
  parameter.value = parameter.minimum + (parameter.maximum - parameter.minimum) * share;
  WriteItem(row.firstItem);
}

// ---- How the controls look ----

void CCurvaneDialog::Refresh() {
  WriteAll();
  ShowFormula();
  EnableRows();
  EnableSlotButtons();
}

void CCurvaneDialog::ShowFormula() {
  const CFormula* const formula = Formula();
  const char* const name = formula ? formula->Name() : nullptr;
  PluginSetFittingText(Find(kFormulaName), name ? name : "<unnamed>");
  for (int32_t item = kFirstRow; item < kFirstRow + kMostRows * kColumns; item += kColumns) {
    const Row row = RowOfItem(item);
    if (row.parameter) {
      SetUpRow(row);
    } else {
      for (int32_t column = 0; column < kColumns; ++column) Zq_SetControlVisible(Find(item + column), 0);
    }
  }
  SetUpRow(RowOfItem(kWeightRow));
}

// The weight counts only beside that of another formula.
bool CCurvaneDialog::IsActive(const Row& row) {
  const CFormula* const formula = Formula();
  const bool isActive = formula && !(formula->flags & CFormula::kInactive);
  return isActive && (row.index >= 0 || edited.formulas.CountActive() > 1);
}

void CCurvaneDialog::SetUpRow(const Row& row) {
  CFormula* const formula = Formula();
  if (!formula || !row.parameter) return;
  const CFormulaParam& parameter = *row.parameter;
  const char* const expression = formula->ExpressionOf(parameter);
  const auto item = [&](Column column) { return Find(row.firstItem + column); };

  WriteItem(row.firstItem);
  if (row.index >= 0) {
    const char* const label = formula->ParamLabel(row.index);
    PluginSetControlTitleIfChanged(item(kValue),
                                   PluginShorten(item(kValue), label ? label : "", kLabelWidth) + ":");
  }
  Zq_SetControlVisible(item(kValue), 1);
  Zq_SetControlVisible(item(kButton), 1);
  PlaceExpression(row, expression);
  if (expression) PluginSetFittingText(item(kExpression), expression);
  if (HasSlider(parameter)) ValueToSlider(row);
  Zq_SetControlVisible(item(kSlider), HasSlider(parameter) && !expression);
  Zq_SetControlVisible(item(kExpression), expression != nullptr);
}

// Whichever of slider and expression shows stands on the left.
void CCurvaneDialog::PlaceExpression(const Row& row, bool hasExpression) {
  ZqControl* const slider = Find(row.firstItem + kSlider);
  ZqControl* const text = Find(row.firstItem + kExpression);
  ZqRect sliderPlace = {}, textPlace = {};
  Zq_GetControlBounds(slider, &sliderPlace);
  Zq_GetControlBounds(text, &textPlace);
  const bool isSwapped =
      hasExpression ? textPlace.left > sliderPlace.left : textPlace.left < sliderPlace.left;
  if (!isSwapped) return;
  Zq_SetControlBounds(slider, &textPlace);
  Zq_SetControlBounds(text, &sliderPlace);
}

void CCurvaneDialog::EnableRows() {
  for (int32_t item = kWeightRow; item < kFirstRow + kMostRows * kColumns; item += kColumns) {
    const Row row = RowOfItem(item);
    const bool isActive = IsActive(row);
    const bool hasExpression = row.parameter && Formula()->ExpressionOf(*row.parameter);
    PluginSetControlEnableIfChanged(Find(item + kValue), isActive && !hasExpression);
    PluginSetControlEnableIfChanged(Find(item + kSlider), isActive);
    PluginSetControlEnableIfChanged(Find(item + kButton), isActive);
  }
}

void CCurvaneDialog::EnableSlotButtons() {
  PluginSetControlEnableIfChanged(Find(kRemove), Formula() && edited.currentFormula != 1);
  PluginSetControlEnableIfChanged(Find(kIsActive), Formula());
}

}  // namespace plugins
