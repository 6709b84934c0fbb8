#include <stdexcept>

#include "framework/application/events/deferred_deletion.h"
#include "framework/desktop/silent_side.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "tests/pellix/host/dialogs/host_dialog.h"
#include "tests/support/opened_resources.h"

namespace {

namespace keys = desktop::keys;

// The functions of a plug-in have no room for anything but what they are given.
struct Notes {
  std::string text = {};
  ZqDialog* dialog = nullptr;
  ZqTimer* timer = nullptr;
};
Notes notes;

class DialogsTest : public HostDialog {
 protected:
  DialogsTest() { notes = {.dialog = dialog}; }
  ~DialogsTest() override { Zq_DestroyTimer(notes.timer); }

  void Note(int32_t id) {
    Zq_SetControlHitFunction(Find(id), [](ZqControl* control, ZqContext*) {
      notes.text += std::to_string(Zq_GetControlID(control)) + ' ';
    });
  }
};

void MakeTimer(int32_t milliseconds, ZqTimerFunction function) {
  notes.timer = Zq_MakeTimer();
  Zq_SetTimerFunction(notes.timer, function);
  Zq_StartOneShotTimer(notes.timer, milliseconds);
}

}  // namespace

TEST_F(DialogsTest, NeedALayout) {
  const int16_t current = MacCurResFile();
  for (const int32_t id : {0, -1, 301, 300 + 0x10000}) {
    EXPECT_EQ(Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), id), nullptr);
  }
  EXPECT_EQ(Zq_MakeDialog(nullptr, kLayout), nullptr);
  EXPECT_EQ(MacCurResFile(), current);
}

TEST_F(DialogsTest, CannotBeDrawnByThePluginAsAWhole) {
  auto damaged = test_support::ListedResources(
      "WINT 301 Damaged\n  size = 100 60\n  Group 5 at 10 10 40 40 \"\" custom\n");
  std::string& layout = damaged[0].bytes;
  const size_t outermost = layout.find("ParentWindow");
  layout[outermost - 1] = 1;  // view, which is the group
  layout.erase(outermost, layout.find("Group") - outermost);
  const test_support::OpenedResources opened(damaged);
  Zq_ResourceFile damagedFile{MacCurResFile()};
  EXPECT_EQ(Zq_MakeDialog(HandleOf<ZqResourceFile>(&damagedFile), 301), nullptr);
}

TEST_F(DialogsTest, TellThePluginWhatAPersonDoes) {
  for (const int32_t id : {10, 12, 13, 14, 16, 17, 19, 20, 22, 26, 1}) Note(id);
  ZqControl* const list = Find(20);
  for (const char* row : {"first", "second", "third"}) Zq_InsertListItem(list, 9, row);
  Zq_SetListFlags(list, kZqRowsCanBeMoved);
  Zq_SetListDoubleClickFunction(list, [](ZqControl* control, int32_t index, ZqContext*) {
    int32_t hit = 0, row = -1;
    Zq_GetListHitInfo(control, &row, &hit, nullptr, nullptr);
    notes.text += "twice " + std::to_string(index) + (row == index && hit == kZqHitTwice ? " " : "? ");
  });
  Zq_SetListReorderFunction(list, [](ZqControl*, ZqContext*) { notes.text += "moved "; });
  Zq_SetDialogHitFunction(dialog, [](ZqDialog*) { notes.text += "beside "; });
  Zq_SetDialogKeyFilterFunction(dialog, [](ZqDialog*, int32_t character, int32_t modifiers) {
    if (character == 'x') notes.text += modifiers & kZqShift ? "X " : "x ";
    return int32_t(character == 'x');
  });
  Zq_SetDialogValidateFunction(dialog, [](ZqDialog*) {
    notes.text += "valid? ";
    return int32_t(notes.text.find("valid? ") != notes.text.rfind("valid? "));
  });

  const auto told = [this](const char* expected) {
    person.Then([expected] { EXPECT_EQ(std::exchange(notes.text, {}), expected); });
  };
  person.Click(On(10));
  told("10 ");
  person.Click(On(16)).Type("axe").Click(On(17));
  told("16 x 16 17 ");  // two letters that were typed, and nothing when the field is left
  person.Click(On(19));
  told("19 ");
  person.Click(On(27) + desktop::Point{0, 4});
  told("beside ");

  const desktop::Point firstRow = On(20) - desktop::Point{40, 36};
  person.Click(firstRow);
  told("20 20 ");  // what was selected before is not, and the row is
  person.Click(firstRow);
  told("twice 0 ");
  person.PassTime(2000).Press(firstRow).Move(firstRow + desktop::Point{0, 15});
  person.Move(firstRow + desktop::Point{0, 30}).Release();
  told("moved ");

  person.Click(On(1));
  told("1 valid? ");
  person.Then([this] { EXPECT_EQ(Zq_GetControlVisible(Find(1)), 1); });  // still open
  notes.text = "";
  person.Then([] { notes.text = "valid? "; }).Click(On(1));
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 1);
  EXPECT_TRUE(person.IsDone());
  EXPECT_EQ(Zq_GetControlVisible(Find(1)), 0);

  person.Stroke(keys::kEscape, "\33");
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 0);
}

TEST_F(DialogsTest, FollowTheMouseInWhatThePluginDraws) {
  Zq_SetUserControlDraw(Find(19), [](ZqControl* control, ZqContext* context) {
    ZqRect bounds;
    Zq_GetControlBounds(control, &bounds);
    notes.text += bounds.left == 310 && context ? "draw " : "? ";
  });
  Zq_SetUserControlMouseMoved(Find(19),
                              [](ZqControl*, ZqContext*, int32_t, int32_t x, int32_t, int32_t phase) {
                                notes.text += std::to_string(phase) + (x > 300 && x < 440 ? " " : "? ");
                              });
  Zq_SetUserControlClick(Find(19),
                         [](ZqControl* control, ZqContext*, int32_t modifiers, int32_t x, int32_t y) {
                           notes.text += "press " + std::to_string(modifiers) + ' ';
                           int32_t newX = 0, newY = 0;
                           while (Zq_TrackMouseDown(control, &newX, &newY)) {
                             if (newX != x || newY != y)
                               notes.text += "drag " + std::to_string(newX - x) + ' ';
                           }
                           Zq_StopDialog(Zq_GetControlDialog(control), 1);
                           return 0;
                         });
  person.Then([] { notes.text.clear(); });
  person.Move(On(19))
      .PassTime(50)
      .KeyDown(keys::kShift)
      .Press(On(19))
      .Move(On(19) + desktop::Point{5, 0})
      .Release();
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 1);
  EXPECT_EQ(notes.text, "1 press 1 drag 5 ");
}

// The click was on a row that is gone then, although a new one may lie in its place, even in memory.
TEST_F(DialogsTest, MayFillAListAnewWhenItIsClicked) {
  static constexpr auto fill = [](ZqControl* list, ZqContext*) {
    notes.text += std::to_string(Zq_GetListSelectedItem(list)) + ' ';
    while (Zq_CountListItems(list) > 0) Zq_RemoveListItem(list, 0);
    for (int32_t i = 0; i < 5; ++i) Zq_InsertListItem(list, i, "a row");
  };
  fill(Find(20), nullptr);
  notes.text = "";
  Zq_SetControlHitFunction(Find(20), fill);
  for (int32_t row = 0; row < 3; ++row) person.Click(On(20) - desktop::Point{40, 36 - 15 * row});
  person.Click(On(1));
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 1);
  EXPECT_EQ(notes.text, "-1 -1 -1 ");
}

TEST_F(DialogsTest, CanBeDestroyedFromAnyOfTheirFunctions) {
  const auto destroy = [] { Zq_DestroyDialog(std::exchange(notes.dialog, nullptr)); };
  static const auto destroyNow = destroy;
  const std::function<void()> ways[] = {
      [&] {
        Zq_SetControlHitFunction(Find(1), [](ZqControl*, ZqContext*) { destroyNow(); });
        person.Click(On(1));
      },
      [&] {
        Zq_SetControlHitFunction(Find(17), [](ZqControl*, ZqContext*) { destroyNow(); });
        person.Click(On(17));
      },
      [&] {
        Zq_SetDialogValidateFunction(dialog, [](ZqDialog*) { return destroyNow(), 1; });
        person.Stroke(keys::kReturn, "\r");
      },
      [&] {
        Zq_SetDialogKeyFilterFunction(dialog, [](ZqDialog*, int32_t, int32_t) { return destroyNow(), 0; });
        person.Type("a");
      },
      [&] {
        Zq_SetEditTextFilter(Find(16), kZqOwnFilter, [](ZqControl*, const char*) { return destroyNow(), 1; });
        person.Click(On(16)).Type("a");
      },
      [&] {
        Zq_SetUserControlClick(
            Find(19), [](ZqControl*, ZqContext*, int32_t, int32_t, int32_t) { return destroyNow(), 1; });
        person.Click(On(19));
      },
      [&] { Zq_SetUserControlDraw(Find(19), [](ZqControl*, ZqContext*) { destroyNow(); }); },
      [&] {
        Zq_SetDialogHitFunction(dialog, [](ZqDialog*) { destroyNow(); });
        person.Click(On(27) + desktop::Point{0, 4});
      },
      [&] {
        MakeTimer(10, [](ZqTimer*) { destroyNow(); });
        person.PassTime(20);
      },
  };
  for (size_t way = 0; const auto& prepare : ways) {
    SCOPED_TRACE(way++);
    prepare();
    const FWWindow* const window = Behind(dialog);
    Zq_ExecuteDialog(dialog);
    EXPECT_EQ(notes.dialog, nullptr);
    application.Run();  // keys are still to be released
    FWFlushDeferredDeletions();
    EXPECT_FALSE(FWWindow::IsLiveWindow(window));
    notes.dialog = dialog = Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), kLayout);
  }
}

TEST_F(DialogsTest, EndWhenTheirFunctionsThrow) {
  Zq_SetControlHitFunction(Find(17), [](ZqControl*, ZqContext*) { throw std::runtime_error("plug-in"); });
  person.Click(On(17));
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 0);
  EXPECT_EQ(Zq_GetControlVisible(Find(17)), 0);
  person.Click(On(1));
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 1);
}

TEST_F(DialogsTest, LieOverEachOther) {
  Zq_SetControlHitFunction(Find(17), [](ZqControl*, ZqContext*) {
    Zq_ResourceFile file{MacCurResFile()};
    ZqDialog* const inner = Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), kLayout);
    Zq_SetDialogHitFunction(inner, [](ZqDialog*) {
      Zq_DestroyDialog(notes.dialog);  // the one below
      notes.text += "destroyed ";
    });
    notes.text += std::to_string(Zq_ExecuteDialog(inner));
    Zq_DestroyDialog(inner);
  });
  person.Click(On(17)).Click(On(27) + desktop::Point{0, 4}).Click(On(1));
  EXPECT_EQ(Zq_ExecuteDialog(dialog), 0);
  EXPECT_EQ(notes.text, "destroyed 1");
  EXPECT_TRUE(person.alerts.empty());
  dialog = nullptr;
}

// ---- Without a person ----

namespace {

class SilentDialogsTest : public testing::Test {
 protected:
  SilentDialogsTest() {
    FWInstallControls();
    desktop::Begin(desktop::MakeSilentSide());
    app = std::make_unique<test_support::PlainApp>();
    resources.emplace(
        test_support::ListedResources("WINT 300 Settings\n  size = 100 60\n"
                                      "  OKButton 1  at 20 20 90 46  default\n"));
    Zq_ResourceFile file{MacCurResFile()};
    notes = {.dialog = Zq_MakeDialog(HandleOf<ZqResourceFile>(&file), 300)};
  }
  ~SilentDialogsTest() override {
    Zq_DestroyTimer(notes.timer);
    Zq_DestroyDialog(notes.dialog);
    app.reset();
    DeleteEventManager();
    desktop::End();
  }

  std::unique_ptr<FWApp> app;
  std::optional<test_support::OpenedResources> resources;
};

}  // namespace

TEST_F(SilentDialogsTest, AreAnsweredAsForOK) {
  EXPECT_EQ(Zq_ExecuteDialog(notes.dialog), 1);
  Zq_SetDialogValidateFunction(notes.dialog, [](ZqDialog* dialog) {
    notes.text += Zq_GetControlVisible(Zq_FindControlByID(dialog, 1)) ? "shown" : "hidden";
    return 0;
  });
  EXPECT_EQ(Zq_ExecuteDialog(notes.dialog), 0);
  EXPECT_EQ(notes.text, "shown");
}

TEST_F(SilentDialogsTest, WaitForATimerThatCouldEndThem) {
  MakeTimer(20, [](ZqTimer*) { Zq_StopDialog(notes.dialog, 0); });
  EXPECT_EQ(Zq_ExecuteDialog(notes.dialog), 0);
  Zq_SetTimerFunction(notes.timer, [](ZqTimer*) { notes.text += "fired"; });
  Zq_StartOneShotTimer(notes.timer, 20);
  EXPECT_EQ(Zq_ExecuteDialog(notes.dialog), 1);
  EXPECT_EQ(notes.text, "fired");

  Zq_SetTimerFunction(notes.timer, [](ZqTimer* timer) { Zq_StartOneShotTimer(timer, 20); });  // for ever
  Zq_StartOneShotTimer(notes.timer, 20);
  EXPECT_EQ(Zq_ExecuteDialog(notes.dialog), 1);
}
