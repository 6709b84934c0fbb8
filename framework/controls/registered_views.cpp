#include "framework/controls/registered_views.h"

#include "framework/application/views/view_factory.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/push_button.h"
#include "framework/controls/static_text.h"
#include "framework/controls/user_message.h"

// In one place, so that no linker leaves one out.
template <class Control>
using Registered = SubClassFactory<FWView, Control>;
static Registered<EditText> editText(EditText::kClassName);
static Registered<PictureBox> pictureBox(PictureBox::kClassName);
static Registered<PushButton> pushButton(PushButton::kClassName);
static Registered<OKButton> okButton(OKButton::kClassName);
static Registered<CancelButton> cancelButton(CancelButton::kClassName);
static Registered<StaticText> staticText(StaticText::kClassName);

static FWQuestion::Answer AskWithDialog(const FWQuestion& question) {
  if (!GetWin32AppState().HasFrame()) return FWAskWithAlert(question);
  FWUserMsg message("%s", question.text.c_str());
  message.SetIcon(question.icon);
  message.SetTitles(question.first, question.second, question.third);
  message.SetAlert(question.isAlert);
  message.DoModal();
  Dependable::SendMessage(&message, Dependable::IsBeingDeleted);
  return message.GetHitButton();
}

void FWInstallControls() { fwAskQuestion = AskWithDialog; }
