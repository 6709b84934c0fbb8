#include <algorithm>
#include <memory>

#include "framework/controls/edit_text.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/texts_out.h"

void Zq_SetEditTextString(ZqControl* field, const char* text) {
  if (!text) return;
  WithControl<EditText>(field, [text](EditText& editText) {
    editText.SetText(text);
    RedrawControl(editText);
  });
}

static FWDynamicString TextOf(const EditText& editText) {
  FWDynamicString text;
  editText.GetText(&text);
  return text;
}

int32_t Zq_GetEditTextStringSize(ZqControl* field) {
  return WithControl<EditText>(field, 0, [](const EditText& text) { return StringOutSize(TextOf(text)); });
}

void Zq_GetEditTextString(ZqControl* field, char* buffer, int32_t* size) {
  WithControl<EditText>(field, [=](const EditText& text) { CopyStringOut(TextOf(text), buffer, size); });
}

void Zq_SetEditTextSelection(ZqControl* field, int32_t start, int32_t end) {
  WithControl<EditText>(field, [=](EditText& editText) {
    const int32_t length = editText.GetTextLength(), first = std::clamp(start, 0, length);
    editText.SetSelection(first, std::clamp(end, first, length));
  });
}

void Zq_GetEditTextSelection(ZqControl* field, int32_t* start, int32_t* end) {
  WithControl<EditText>(field, [=](const EditText& editText) {
    int32_t first = 0, last = 0;
    editText.GetSelection(&first, &last);
    SetOut(start, first);
    SetOut(end, last);
  });
}

void Zq_SetEditTextInternational(ZqControl* field, int32_t flag) {
  WithControl<EditText>(field, [flag](EditText& editText) { editText.SetInternational(flag != 0); });
}

// ---- Filters ----

namespace {

// Asks a function of the plug-in.
class CustomFilter : public EditTextFilter {
 public:
  CustomFilter(EditText& field, ZqEditTextFilterFunction function) : field(field), function(function) {}

  bool Accept(const FWDynamicString& text) override {
    const Zq_ModalDialog::Use use(Zq_ModalDialog::Of(field));
    return function(HandleOf<ZqControl>(&field), text.GetText()) != 0;  // which may replace this filter
  }

 private:
  EditText& field;
  const ZqEditTextFilterFunction function;
};

}  // namespace

void Zq_SetEditTextFilter(ZqControl* field, int32_t kind, ZqEditTextFilterFunction function) {
  if (kind < kZqAnyText || kind > kZqOwnFilter) return;
  WithControl<EditText>(field, [=](EditText& editText) {
    const bool hasPattern = kind != kZqAnyText && kind != kZqOwnFilter;
    const bool isOwn = kind == kZqOwnFilter && function;
    editText.SetFilter(isOwn ? std::make_unique<CustomFilter>(editText, function) : nullptr);
    editText.SetPatternFilter(hasPattern, hasPattern ? kind - kZqUnsignedInteger : 0, false);
  });
}
