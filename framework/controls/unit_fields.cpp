#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/foundation/units/units.h"

namespace {

template <class Unit>
class UnitFilter : public EditTextFilter {
  bool Accept(const FWDynamicString& text) override { return Unit::MayBecomeValid(text); }
};

template <class Unit>
void ShowMeasure(EditText* field, double value, const Unit* unit) {
  if (!field) return;
  if (!unit) unit = &Unit::GetDefault();
  FWDynamicString text;
  unit->Format(unit->FromReference(value), text);
  field->SetPattern(nullptr);
  field->SetFilter(std::make_unique<UnitFilter<Unit>>());
  field->SetText(text);
  FWRedraw(*field);
}

template <class Unit>
bool ReadMeasure(const EditText* field, double* value, Unit** unit) {
  FWDynamicString text;
  if (field) field->GetText(&text);
  return field && Unit::Parse(text, value, unit);
}

}  // namespace

void FWLengthUnit::SetLength(FWWindow* window, int32_t id, double value, const FWLengthUnit* unit) {
  ShowMeasure(FWFindControl<EditText>(window, id, "SetLength"), value, unit);
}
bool FWLengthUnit::GetLength(FWWindow* window, int32_t id, double* value, FWLengthUnit** unit) {
  return ReadMeasure(FWFindControl<EditText>(window, id, "GetLength"), value, unit);
}

void FWAngleUnit::SetAngle(FWWindow* window, int32_t id, double value, const FWAngleUnit* unit) {
  ShowMeasure(FWFindControl<EditText>(window, id, "SetAngle"), value, unit);
}
bool FWAngleUnit::GetAngle(FWWindow* window, int32_t id, double* value, FWAngleUnit** unit) {
  return ReadMeasure(FWFindControl<EditText>(window, id, "GetAngle"), value, unit);
}
