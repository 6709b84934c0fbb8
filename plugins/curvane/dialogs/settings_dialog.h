#pragma once

#include "plugins/curvane/formulas/formula_catalog.h"
#include "plugins/curvane/instance.h"
#include "plugins/sdk/dialogs/window.h"

namespace plugins {

// Edits a copy of the object's settings, one formula at a time. OK and Apply put it into their place.
class CCurvaneDialog : public CZqU_Window {
 public:
  explicit CCurvaneDialog(CurvaneInstance& instance);
  bool Run() override;
  RangeValue GetItemRange(int32_t itemId) override;
  void ItemHit(int32_t itemId) override;
  int32_t KeyFilter(int32_t character, int32_t modifiers) override;
  void WriteItem(int32_t itemId) override;
  void ReadAll() override;

 private:
  // A parameter of the formula, or its weight, has four controls with numbers in a row.
  enum Column : int32_t { kValue, kSlider, kButton, kExpression, kColumns };
  struct Row {
    CFormulaParam* parameter = nullptr;  // null where the formula has no more of them
    int32_t firstItem = 0;
    int32_t column = -1;  // of the item that was asked for; -1 for items outside of all rows
    int32_t index = -1;   // of the parameter; -1 for the weight
  };

  CFormula* Formula() { return edited.formulas.Get(edited.currentFormula - 1); }
  Row RowOfItem(int32_t itemId);
  bool IsActive(const Row& row);
  static bool HasSlider(const CFormulaParam& parameter);

  bool Apply();  // false when the host has finished the object meanwhile
  void SelectSurface();
  void RemoveFormula();
  void EditExpression(const Row& row);
  void SliderToValue(const Row& row);
  void ValueToSlider(const Row& row);
  void KeyTyped(int32_t itemId);
  void FollowTyping();

  void Refresh();
  void ShowFormula();
  void SetUpRow(const Row& row);
  void PlaceExpression(const Row& row, bool hasExpression);
  void EnableRows();
  void EnableSlotButtons();

  const std::weak_ptr<CurvaneInstance> instance;
  CurvaneInstance edited;
  bool hasOtherFormulas = false;  // than the instance, whose channels don't fit them then
  CFormulaCatalog catalog;        // empty until it is needed
  int32_t typedItem = 0;          // a value that its slider doesn't show yet
};

}  // namespace plugins
