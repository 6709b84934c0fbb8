#include "pellix/file_menu.h"

#include <iterator>

#include "framework/application/documents/dialogs.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/controls/edit_text.h"
#include "pellix/main_window.h"
#include "pellix/preferences.h"
#include "zavuv/startup.h"

// ---- Pause ----

static struct { bool isPaused = false; } choices;

bool IsPaused() { return choices.isPaused; }

static int UpdatePauseItem(FWUserOp* item) {
  item->SetTitle(IsPaused() ? "Resume" : "Pause");
  return 0;
}

static int TogglePause(FWUserOp* /*item*/) {
  choices.isPaused = !choices.isPaused;
  RefreshStatistics();
  return 0;
}

// ---- Window ----

static int UpdateHideItem(FWUserOp* item) {
  item->SetTitle(IsMainWindowVisible() ? "Hide Window" : "Show Window");
  return 0;
}

static int ToggleWindowVisible(FWUserOp* /*item*/) {
  IsMainWindowVisible() ? HideMainWindow() : ShowMainWindow();
  return 0;
}

// ---- Memory ----

static int CanSetMemoryUsage(FWUserOp* item) {
  item->SetFlags(FWUserOp::kDisabled, !Zavuv::Env_MemoryLimitSupported());
  return 0;
}

static int SetMemoryUsageDialog(FWUserOp* /*item*/) {
  constexpr int32_t kLayout = 1000, kField = 5;
  FWModalDialog dialog;
  dialog.Create(nullptr, kLayout);
  if (auto* const field = dynamic_cast<EditText*>(dialog.ViewMngr().FindViewByID(kField))) {
    const FWRect size = dialog.GetClientBounds();
    FWRect place;
    FWModalDialog::GetAlertPosition(&place, size.Width(), size.Height());
    dialog.MoveTo(place.left, place.top);
    dialog.SetTitle("Memory Usage");
    field->SetLong(GetMemoryUsageMB());
    if (dialog.DoModal()) {
      SetMemoryUsageMB(field->GetLong());
      SavePreferences();
    }
  }
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
  return 0;
}

// ---- Quit ----

bool IsQuitRequested() { return FWEventManager::Instance().QuitRequested(); }

static int QuitCommand(FWUserOp* /*item*/) {
  FWEventDispatcher::Instance().Quit();
  return 0;
}

// ---- The menu ----

static constexpr FWMenuDescription kSeparator = {.title = "-----------", .flags = FWUserOp::kSeparator};
static constexpr FWMenuDescription kFileMenu[] = {
    {.title = "Pause", .update = UpdatePauseItem, .execute = TogglePause},
    {.title = "Hide Window", .update = UpdateHideItem, .execute = ToggleWindowVisible},
    kSeparator,
    {.title = "Set Memory Usage...", .update = CanSetMemoryUsage, .execute = SetMemoryUsageDialog},
    kSeparator,
    {.title = "Quit", .execute = QuitCommand, .key = 'Q', .modifiers = FWEvent::kCommand},
};
static constexpr FWMenuDescription kMenuBar[] = {
    {.title = "File", .table = kFileMenu, .count = std::size(kFileMenu)},
};

void InstallFileMenu() {
  choices = {};
  FWMenuMgr::Instance().SetMenuBar(std::make_unique<FWOpMenu>(
      FWMenuDescription{.title = "Root", .table = kMenuBar, .count = std::size(kMenuBar)}));
}
