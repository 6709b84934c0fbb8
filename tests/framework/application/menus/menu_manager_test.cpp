#include "framework/application/menus/menu_manager.h"

#include <gtest/gtest.h>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"

namespace {

std::string done;
int Do(FWUserOp* item) {
  done += std::string(item->GetTitle().View()) + " ";
  return 0;
}

bool isPaused = false;
int UpdatePause(FWUserOp* item) { return item->SetTitle(isPaused ? "Resume" : "Pause"); }

constexpr uint16_t kCtrl = FWEvent::kCommand, kShift = FWEvent::kShift, kAlt = FWEvent::kOption;
constexpr FWMenuDescription kMore[] = {{.title = "Deep", .execute = Do}};
constexpr FWMenuDescription kFile[] = {
    {.title = "Open", .execute = Do, .key = 'O', .modifiers = kCtrl},
    {.title = "Save as", .execute = Do, .key = 'S', .modifiers = kCtrl | kShift | kAlt},
    {.title = "-", .flags = FWUserOp::kSeparator},
    {.title = "More", .table = kMore, .count = 1}};
constexpr FWMenuDescription kRender[] = {{.title = "Pause", .update = UpdatePause, .execute = Do},
                                         {.title = "Stop", .execute = Do, .key = 27},
                                         {.title = "Slow",
                                          .command = 9,
                                          .flags = FWUserOp::kCheckable,
                                          .execute = Do,
                                          .key = 'L',
                                          .modifiers = kCtrl}};
constexpr FWMenuDescription kMenus[] = {{.title = "File", .table = kFile, .count = 4},
                                        {.title = "Render", .table = kRender, .count = 3}};

class MenuManager : public testing::Test {
 protected:
  MenuManager() {
    done.clear();
    isPaused = false;
    desktop::Begin(std::unique_ptr<desktop::NativeSide>(side));
    manager.SetMenuBar(
        std::make_unique<FWOpMenu>(FWMenuDescription{.title = "Root", .table = kMenus, .count = 2}));
  }
  ~MenuManager() override {
    FWMenuMgr::DeleteInstance();
    FWEventDispatcher::DeleteInstance();
    desktop::End();
  }

  void Choose(const char* path) {
    side->ChooseMenu(path);
    desktop::Message message;
    while (message.kind != desktop::Message::Kind::menuCommand) desktop::Get().messages.Next(message, true);
    EXPECT_TRUE(manager.OnCommand(message.number));
  }
  std::string Shown(size_t menu) const {  // as it is in the bar
    std::string shown;
    for (const desktop::MenuEntry& entry : side->menuBar[menu].entries) {
      shown += (entry.isGrey ? "(" : entry.isChecked ? "*" : "") + entry.text + "|";
    }
    return shown;
  }

  desktop::ScriptedSide* const side = new desktop::ScriptedSide;
  FWMenuMgr& manager = FWMenuMgr::Instance();
};

}  // namespace

TEST_F(MenuManager, ShowsKeysAndRunsWhatIsChosen) {
  EXPECT_EQ(Shown(0), "Open\tCtrl+O|Save as\tCtrl+Alt+Shift+S|(-|More|");
  EXPECT_EQ(Shown(1), "Pause|Stop\tEsc|Slow\tCtrl+L|");
  Choose("File/Save as");
  Choose("File/More/Deep");
  Choose("Render/Stop");
  EXPECT_EQ(done, "Save as Deep Stop ");
  for (const int32_t number : {-1, 6}) EXPECT_FALSE(manager.OnCommand(number));

  static_cast<FWOpMenu*>(manager.GetMenuBar()->GetItem(0))->DeleteItem(0);  // without a word
  EXPECT_FALSE(manager.OnCommand(0));
}

TEST_F(MenuManager, BringsMenusUpToDateWhenTheyOpen) {
  isPaused = true;
  Choose("Render/Slow");
  Choose("Render/Resume");  // opens it again
  EXPECT_EQ(Shown(1), "Resume|Stop\tEsc|*Slow\tCtrl+L|");

  manager.EnableMenus(false);
  EXPECT_THROW(Choose("Render/Stop"), std::logic_error);
  EXPECT_EQ(Shown(1), "(Resume|(Stop\tEsc|(Slow\tCtrl+L|");
  EXPECT_FALSE(side->menuBar[1].isGrey);
}

TEST_F(MenuManager, GreysMenusBehindAModalDialog) {
  FWWindow dialog(FWWindow::kModal);
  FWEventDispatcher::Instance().SetFocusWindow(&dialog);
  EXPECT_THROW(Choose("Render/Stop"), std::logic_error);
}

TEST_F(MenuManager, RunsCommandsByKeyAndPath) {
  EXPECT_TRUE(manager.DoMenuKey('o', kCtrl));
  EXPECT_TRUE(manager.DoMenuKey('l', kCtrl));
  FWUserOp* const slow = manager.GetMenuBar()->FindByCommand(9);
  EXPECT_TRUE(slow->HasFlags(FWUserOp::kChecked));
  slow->SetFlags(FWUserOp::kDisabled, true);
  EXPECT_FALSE(manager.DoMenuKey('l', kCtrl));
  EXPECT_TRUE(slow->HasFlags(FWUserOp::kChecked));
  EXPECT_FALSE(manager.DoMenuKey('o', kCtrl | kShift));
  EXPECT_TRUE(manager.ExecuteByPath("Render:Stop"));
  EXPECT_FALSE(manager.ExecuteByPath("Render:Open"));
  EXPECT_EQ(done, "Open Slow Stop ");
}

TEST_F(MenuManager, AddsAndRemovesCommands) {
  EXPECT_TRUE(manager.AddItem("Render", {.title = "Again", .command = 77}));
  EXPECT_FALSE(manager.AddItem("Print", {.title = "Again"}));
  EXPECT_EQ(Shown(1), "Pause|Stop\tEsc|Slow\tCtrl+L|Again|");
  EXPECT_TRUE(manager.RemoveCommand(77));
  EXPECT_FALSE(manager.RemoveCommand(77));
  EXPECT_FALSE(manager.RemoveCommand(0));  // all menus have it
  EXPECT_EQ(Shown(1), "Pause|Stop\tEsc|Slow\tCtrl+L|");

  const FWOpItem help(FWMenuDescription{.title = "Lights", .execute = Do});
  manager.AddHelpItem(help);
  manager.AddHelpItem(help);
  EXPECT_EQ(side->menuBar.size(), 3u);
  Choose("Help/Lights");
  EXPECT_EQ(done, "Lights ");
}
