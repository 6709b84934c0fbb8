#include "framework/controls/text_dialog.h"

#include <algorithm>

#include "framework/controls/dialog_text.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/push_button.h"
#include "framework/controls/static_text.h"
#include "framework/foundation/text/text.h"

void FWGetTextDlog::PrepareModal() {
  const FWDialogText dialogText;
  FWRect promptRect(12, 10, 310, 10);
  if (prompt) {
    const int32_t needed = FWDialogText::kStyle.MeasureHeight(prompt, promptRect.Width(), true);
    promptRect.bottom += int16_t(std::max(dialogText.lineHeight, needed + dialogText.metrics.descent));
  }
  FWRect position;
  const int32_t content = promptRect.bottom + dialogText.fieldHeight + 38;
  GetAlertPosition(&position, 320, content + GetFrameOffsetV() + GetFrameOffsetH());
  CreateInRect(nullptr, position);

  FWView& root = *ViewMngr().GetViewTree();
  if (prompt) {
    auto* const label = new StaticText;
    label->Init(this, promptRect, prompt, StaticText::kBoldBlock);
    label->SetBreaksWords(true);
    root.AddLastChild(label);
  }

  edit = new EditText;
  edit->Init(this, FWRect(10, promptRect.bottom, 310, promptRect.bottom + 17));
  edit->SetText(*text);
  edit->SetInternational(FWGetInternationalText() != 0);
  edit->SelectAll();
  root.AddLastChild(edit);

  const FWRect& above = edit->GetBounds();
  FWRect rect(above.right - 3 - 65, above.bottom + 10, above.right - 3, above.bottom + 30);
  rect.Expand(3);
  auto* const ok = new OKButton;
  ok->Init(this, rect);
  ok->SetDefaultButton();
  root.AddLastChild(ok);

  rect = ok->GetBounds();
  rect.Offset(-rect.Width() - 10, 0);
  rect.Expand(-3);
  auto* const cancel = new CancelButton;
  cancel->Init(this, rect);
  cancel->SetCancelButton();
  root.AddLastChild(cancel);
}

void FWGetTextDlog::Show() {
  const bool wasShown = IsVisible();
  FWModalDialog::Show();
  if (edit && !wasShown) ViewMngr().SetKeyView(edit);
}

bool FWGetTextDlog::ValidateOK(FWView* /*button*/) {
  if (!edit) return true;
  FWDynamicString entered;
  edit->GetText(&entered);
  if (validator && !validator->Validate(entered)) {
    edit->SelectAll();
    return false;
  }
  *text = entered;
  return true;
}

bool FWGetText(const char* prompt, FWString* text, FWGetTextDlog::Validator* validator) {
  FWGetTextDlog dialog(prompt, text, validator);
  const bool answer = dialog.DoModal();
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
  return answer;
}
