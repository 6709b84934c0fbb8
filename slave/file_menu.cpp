#include "slave/file_menu.h"

#include <iterator>

#include "framework/application/documents/app.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/controls/text_dialog.h"
#include "framework/controls/user_message.h"
#include "pellix/link/slave_preferences.h"

bool AskSlavePort(const char* prompt) try {
  FWStr<31> text;
  text.SetNumber(GetSlavePort());
  if (!FWGetText(prompt, &text)) return false;
  const int32_t port = text.GetLong();
  if (port < 1024 || port > 65535) {
    FWShowMessage("Invalid Port Number!");
    return false;
  }
  SetSlavePort(uint16_t(port));
  FWShowMessage("Please restart Tarvona Slave!");
  return true;
} catch (const Zavuv::Env_ExceptionX&) {
  FWShowMessage("The port number could not be saved.");
  return false;
}

static int Sg_SetPortCommand(FWUserOp* item) {
  return AskSlavePort("Enter the port number") ? FWAppQuitCommand(item) : 0;
}

static constexpr FWMenuDescription kFileMenu[] = {
    {.title = "Set Port Number...", .execute = Sg_SetPortCommand},
    {.title = "-----------", .flags = FWUserOp::kSeparator},
    {.title = "Quit", .execute = FWAppQuitCommand, .key = 'Q', .modifiers = FWEvent::kCommand},
};
static constexpr FWMenuDescription kMenuBar[] = {
    {.title = "File", .table = kFileMenu, .count = std::size(kFileMenu)},
};

void InstallFileMenu() {
  FWMenuMgr::Instance().SetMenuBar(std::make_unique<FWOpMenu>(
      FWMenuDescription{.title = "Menu Root", .table = kMenuBar, .count = std::size(kMenuBar)}));
}
