#include "framework/application/documents/dialogs.h"

#include <algorithm>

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
  int32_t running = 0;
  FWModalDialog* front = nullptr;  // shown last
};
ModalStack modal;

}  // namespace

int32_t GetModalCount() { return modal.count; }
FWModalDialog* GetFrontModalDialog() { return modal.front; }
bool IsModalDialogRunning() { return modal.running > 0; }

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
  KeepWhole();
}

void FWModalDialog::Hide() {
  if (IsVisible()) {
    Check(modal.front == this || GetKind() != kModal, 95);
    LeaveStack();
  }
  FWWindow::Hide();
}

void FWModalDialog::SetSize(int32_t width, int32_t height) {
  FWWindow::SetSize(width, height);
  if (IsVisible()) KeepWhole();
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
  MakeRoomForAll();
}

void EndModalDialogs() {
  for (FWModalDialog* dialog = modal.front; dialog; dialog = dialog->nextModal) dialog->End(false);
}

// ---- Their place in the frame ----

// With the border, which shows too.
static desktop::Rect OutsideOf(const FWModalDialog& dialog) {
  return desktop::Get().windows.Inside(dialog.GetHWND()).GrownBy(1);
}

void FWModalDialog::MakeRoomForAll() {
  int32_t width = 0, height = 0;
  for (const FWModalDialog* dialog = modal.front; dialog; dialog = dialog->nextModal) {
    width = std::max(width, OutsideOf(*dialog).Width());
    height = std::max(height, OutsideOf(*dialog).Height());
  }
  desktop::Get().native->SetLeastInside(width, height);
}

void FWModalDialog::MoveIntoFrame() {
  const desktop::Rect outside = OutsideOf(*this), frame = desktop::Get().native->FrameInside();
  const auto shift = [](int32_t start, int32_t end, int32_t room) {  // with too little room the start shows
    return std::max(std::min(room - end, 0), -start);
  };
  const desktop::Point way{shift(outside.left, outside.right, frame.Width()),
                           shift(outside.top, outside.bottom, frame.Height())};
  desktop::Get().windows.Place(GetHWND(), outside.GrownBy(-1).MovedBy(way));
}

void FWModalDialog::KeepWhole() {
  MakeRoomForAll();
  MoveIntoFrame();
}

void MoveModalDialogsIntoFrame() {
  for (FWModalDialog* dialog = modal.front; dialog; dialog = dialog->nextModal) dialog->MoveIntoFrame();
}

// ---- The loop of a modal dialog ----

namespace {

// Gives the keyboard and all events to a dialog, and afterwards to whom they went before.
class ModalRun {
 public:
  explicit ModalRun(FWModalDialog& dialog) : dialog(dialog) {
    ++modal.running;
    dialog.Show();
    dialog.Select();
    dispatcher.SetFocusWindow(&dialog);
  }
  ~ModalRun() {
    FWHideInfoPopup();  // it has put itself before the dialog
    const bool canGoBack = FWWindow::IsLiveWindow(focusBefore) && focusBefore->IsVisible();
    if (canGoBack) dispatcher.SetFocusWindow(focusBefore);
    dispatcher.RestoreModalTarget(targetBefore);
    dialog.Hide();  // else the window in front comes next
    --modal.running;
  }
  ModalRun(const ModalRun&) = delete;

 private:
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  FWModalDialog& dialog;
  FWWindow* const focusBefore = dispatcher.GetFocusWindow();
  FWEventHandler* const targetBefore = dispatcher.SetModalTarget(&dialog);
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
  isDone = result = false;
  FWHideInfoPopup();
  PrepareModal();
  if (GetWin32AppState().HasFrame() && !native.IsFrameShown()) native.ShowFrame(false);

  const ModalRun run(*this);
  TypeIntoFirstView(ViewMngr());
  if (!native.HasPerson()) Update();  // it can still be looked at, by what runs meanwhile
  while (!isDone && (native.HasPerson() || MayEndByItself())) {
    FWEvent event;
    Win32WaitMessage(event);
    if (event.window == this || event.type == FWEvent::kUpdate) {
      FWEventDispatcher::Instance().Dispatch(event);
    } else if (event.type == FWEvent::kMouseDown || event.type == FWEvent::kWindowPart) {
      FWBeep();
    }
  }
  return isDone ? result : ValidateOK(ViewMngr().GetDefaultButton());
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
  if (!button->Accepts() || ValidateOK(view)) End(button->Accepts());
  return true;
}

bool FWModalDialog::DoKeyDown(FWEvent& event) {
  if (event.GetCharacter() == key_characters::kReturn) {
    FWView* const button = ViewMngr().GetDefaultButton();
    if (!button || !button->IsUsable()) return false;
    if (ValidateOK(button)) End(true);
    button->Flash();
    return true;
  }
  if (!IsCancelKey(event)) return false;
  FWView* const button = ViewMngr().GetCancelButton();
  if (button && button->IsUsable()) {
    End(false);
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
