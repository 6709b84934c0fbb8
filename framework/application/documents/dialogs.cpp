#include "framework/application/documents/dialogs.h"

#include "framework/application/events/deferred_deletion.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/app_state.h"
#include "framework/application/windows/info_popup.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"

// ---- Which modal dialogs are shown ----

namespace {

struct ModalStack {
  int32_t count = 0;
  FWModalDialog* front = nullptr;  // shown last
};
ModalStack modal;

}  // namespace

int32_t GetModalCount() { return modal.count; }
FWModalDialog* GetFrontModalDialog() { return modal.front; }

static void Check(bool holds, int line) {
  if (!holds) FWReportAssertion("", "FWDialog", line);
}

void FWModalDialog::Show() {
  if (!IsVisible()) {
    Check(modal.count >= 0, 82);
    ++modal.count;
    nextModal = modal.front;
    modal.front = this;
  }
  FWWindow::Show();
}

void FWModalDialog::Hide() {
  if (IsVisible()) {
    Check(modal.front == this, 95);
    LeaveStack();
  }
  FWWindow::Hide();
}

FWModalDialog::~FWModalDialog() {
  if (IsVisible()) LeaveStack();
}

// One that is not in front leaves the others in order.
void FWModalDialog::LeaveStack() {
  --modal.count;
  FWModalDialog** place = &modal.front;
  while (*place && *place != this) place = &(*place)->nextModal;
  if (*place) *place = nextModal;
  nextModal = nullptr;
}

// ---- The loop of a modal dialog ----

namespace {

// Gives the events to a dialog, and afterwards to whom they went before.
class ModalRun {
 public:
  explicit ModalRun(FWModalDialog& dialog)
      : dialog(dialog),
        targetBefore(dispatcher.SetModalTarget(&dialog)),
        focusBefore(dispatcher.SetFocusWindow(&dialog)) {}
  ~ModalRun() {
    FWHideInfoPopup();  // it has put itself before the dialog
    dispatcher.SetFocusWindow(FWWindow::IsLiveWindow(focusBefore) ? focusBefore : nullptr);
    dispatcher.RestoreModalTarget(targetBefore);
    dialog.Hide();
  }
  ModalRun(const ModalRun&) = delete;

 private:
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  FWModalDialog& dialog;
  FWEventHandler* const targetBefore;
  FWWindow* const focusBefore;
};

}  // namespace

static void TypeIntoFirstView(FWViewMngr& views) {
  PreorderTraversal<FWView> traversal(views.GetViewTree(), false);
  FWView* view = traversal.First();
  while (view && !view->IsInTabList()) view = traversal.Next();
  if (view) views.SetKeyView(view);
}

bool FWModalDialog::DoModal() {
  desktop::NativeSide& native = *desktop::Get().native;
  isDone = false;
  FWHideInfoPopup();
  PrepareModal();
  if (!native.HasPerson()) return ValidateOK(ViewMngr().GetDefaultButton());
  if (GetWin32AppState().HasFrame() && !native.IsFrameShown()) native.ShowFrame(false);

  Show();
  Select();
  TypeIntoFirstView(ViewMngr());
  {
    const ModalRun run(*this);
    while (!isDone) {
      FWEvent event;
      Win32WaitEvent(event);
      if (event.window == this || event.type == FWEvent::kUpdate) {
        FWEventDispatcher::Instance().Dispatch(event);
      } else if (event.type == FWEvent::kMouseDown || event.type == FWEvent::kWindowPart) {
        FWBeep();
      }
    }
  }
  const bool answer = result;
  isDone = result = false;
  return answer;
}

void FWModalDialog::GetAlertPosition(FWRect* out, int32_t width, int32_t height) {
  const FWRect screen = FWGetMainScreenBounds();
  out->Set(0, 0, width, height);
  out->CenterIn(screen);
  const int32_t rise = screen.Height() / 6;
  if (out->top - screen.top > rise) out->Offset(0, -rise);
}

// ---- Buttons and keys ----

static bool IsCancelKey(const FWEvent& event) {
  return event.GetCharacter() == key_characters::kEscape ||
         (event.GetCharacter() == '.' && event.IsCommand());
}

bool FWModalDialog::ControlHit(FWView* view) {
  const auto* const button = dynamic_cast<FWDialogButton*>(view);
  if (!button || !view->IsUsable()) return false;
  if (button->Accepts()) {
    isDone = result = ValidateOK(view);
  } else {
    isDone = true;
  }
  return true;
}

bool FWModalDialog::DoKeyDown(FWEvent& event) {
  if (event.GetCharacter() == key_characters::kReturn) {
    FWView* const button = ViewMngr().GetDefaultButton();
    if (!button || !button->IsUsable()) return false;
    isDone = result = ValidateOK(button);
    button->Flash();
    return true;
  }
  if (!IsCancelKey(event)) return false;
  FWView* const button = ViewMngr().GetCancelButton();
  if (button && button->IsUsable()) {
    isDone = true;
    button->Flash();
  }
  return true;
}

bool FWModelessDialog::DoKeyDown(FWEvent& event) {
  const bool accepts = event.GetCharacter() == key_characters::kReturn;
  if (!accepts && !IsCancelKey(event)) return false;
  FWView* const button = accepts ? ViewMngr().GetDefaultButton() : ViewMngr().GetCancelButton();
  if (!button) return !accepts;
  button->Flash();
  if (accepts && !dynamic_cast<FWDialogButton*>(button)) DoOK(button);  // else ControlHit() does
  button->NotifyControlHit(button);
  return true;
}

bool FWModelessDialog::ControlHit(FWView* view) {
  const auto* const button = dynamic_cast<FWDialogButton*>(view);
  if (!button) return false;
  if (isClosing) return true;  // it is still there until the next idle pass
  isClosing = true;
  if (button->Accepts()) DoOK(view);
  SendMessage(this, IsBeingDeleted);
  DeleteLater(this);
  return true;
}
