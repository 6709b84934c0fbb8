#include "framework/application/events/edit_commands.h"

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/menus/commands.h"
#include "framework/application/windows/window.h"

static int EnableIf(FWUserOp* item, bool (FWWindow::*query)()) {
  FWWindow* const window = FWEventDispatcher::Instance().GetFocusWindow();
  item->SetFlags(FWUserOp::kDisabled, !window || !(window->*query)());
  return 0;
}

int CanCutCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanCut); }
int CanCopyCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanCopy); }
int CanPasteCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanPaste); }
int CanClearCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanClear); }
int CanSelectAllCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanSelectAll); }
int CanSelectNoneCommand(FWUserOp* item) { return EnableIf(item, &FWWindow::CanSelectNone); }

static int DispatchEdit(int32_t type) {
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  FWEvent event(type, dispatcher.GetFocusWindow(), 0);
  dispatcher.Dispatch(event);
  return 0;
}

int DoCutCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kCut); }
int DoCopyCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kCopy); }
int DoPasteCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kPaste); }
int DoClearCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kClear); }
int DoSelectAllCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kSelectAll); }
int DoSelectNoneCommand(FWUserOp* /*item*/) { return DispatchEdit(FWEvent::kSelectNone); }

int DisableMenuItem(FWUserOp* item) {
  item->SetFlags(FWUserOp::kDisabled, true);
  return 0;
}
