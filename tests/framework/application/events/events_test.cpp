#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "framework/application/documents/dialogs.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/info_popup.h"
#include "framework/application/windows/window.h"
#include "tests/support/scripted_application.h"

namespace {

using desktop::MouseButton;
namespace keys = desktop::keys;

using Log = std::vector<std::string>;

std::string Describe(const FWPoint& point) { return std::to_string(point.h) + "," + std::to_string(point.v); }

// Writes down what it gets, and handles it.
struct LoggedWindow : FWWindow {
  LoggedWindow(Log& log, const std::string& name, const FWRect& rect)
      : FWWindow(kOrdinary), log(log), name(name) {
    CreateInRect(nullptr, rect);
    Show();
  }
  void Note(const std::string& what) { log.push_back(name + " " + what); }

  bool DoMouseDown(FWEvent& event) override {
    Note((event.message ? "double " : "down ") + Describe(event.localPoint));
    return true;
  }
  bool DoContextClick(FWEvent& event) override {
    Note("context " + Describe(event.localPoint));
    return true;
  }
  bool DoMouseUp(FWEvent& event) override {
    Note("up " + Describe(event.localPoint));
    return true;
  }
  bool DoKeyDown(FWEvent& event) override { return NoteKey("key ", event); }
  bool DoAutoKey(FWEvent& event) override { return NoteKey("again ", event); }
  bool NoteKey(const char* kind, const FWEvent& event) {
    lastKey = event;
    Note(kind + std::string(event.text));
    return true;
  }

  Log& log;
  const std::string name;
  FWEvent lastKey;
};

struct Events : testing::Test {
  test_support::ScriptedApplication app;
  desktop::ScriptedSide& person = *app.side;
  Log log;
};

// Contents begin at 3, 25 of a window.
TEST_F(Events, ClicksReachTheWindowUnderTheMouse) {
  LoggedWindow back(log, "back", FWRect(10, 10, 210, 210)), front(log, "front", FWRect(100, 100, 300, 300));
  person.Click({50, 60}).Press({250, 260}, MouseButton::right).Release(MouseButton::right);
  person.Press({250, 260}, MouseButton::left, true).Release();
  app.Run();
  EXPECT_EQ(log, (Log{"back down 37,25", "back up 37,25", "front context 147,135", "front up 147,135",
                      "front double 147,135", "front up 147,135"}));
}

struct KeyCase {
  std::vector<int32_t> held;
  int32_t key;
  const char* typed;
  int32_t type, message, modifiers;
};

TEST_F(Events, KeysKeepTheNumbersAndCharactersThatProgramsKnow) {
  const KeyCase cases[] = {
      {{}, 'A', "a", FWEvent::kKeyDown, 'A' << 8 | 'a', 0},
      {{keys::kShift}, 'A', "A", FWEvent::kKeyDown, 'A' << 8 | 'A', FWEvent::kShift},
      {{keys::kControl}, 'A', "\x01", FWEvent::kKeyDown, 'A' << 8 | 'A', FWEvent::kCommand},
      {{keys::kControl}, 'A', "", FWEvent::kKeyDown, 'A' << 8 | 'A', FWEvent::kCommand},
      {{keys::kControl}, keys::kPeriod, "", FWEvent::kKeyDown, keys::kPeriod << 8 | '.', FWEvent::kCommand},
      {{keys::kAlt}, 'F', "f", FWEvent::kKeyDown, 'f' << 8 | 'f', FWEvent::kOption},
      {{keys::kAlt, keys::kShift}, 'F', "F", FWEvent::kKeyDown, 'F' << 8 | 'F', FWEvent::kOption},
      {{}, keys::kReturn, "\r", FWEvent::kKeyDown, 13 << 8 | 13, 0},
      {{}, keys::kLeft, "", FWEvent::kKeyDown, 37 << 8 | 28, 0},
      {{}, keys::kDelete, "\x7F", FWEvent::kKeyDown, 46 << 8 | 127, 0},
      {{}, keys::kF1 + 4, "", FWEvent::kKeyDown, 116 << 8, 0},
      {{}, keys::kNumLock, "", FWEvent::kKeyDown, 144 << 8, 0},
      {{}, 'E', "\xC3\xA9", FWEvent::kKeyDown, 'E' << 8 | 0xC3, 0},
  };
  LoggedWindow window(log, "window", FWRect(10, 10, 210, 210));
  for (const KeyCase& wanted : cases) {
    SCOPED_TRACE(std::string(wanted.typed) + " by key " + std::to_string(wanted.key));
    for (const int32_t key : wanted.held) person.KeyDown(key);
    person.KeyDown(wanted.key, wanted.typed).KeyUp(wanted.key);
    for (const int32_t key : wanted.held) person.KeyUp(key);
    log.clear();
    app.Run();
    ASSERT_EQ(log.size(), 1U);  // held keys alone are no events
    EXPECT_EQ(window.lastKey.type, wanted.type);
    EXPECT_EQ(window.lastKey.message, wanted.message);
    EXPECT_EQ(window.lastKey.modifiers, wanted.modifiers);
  }
  EXPECT_STREQ(window.lastKey.text, "\xC3\xA9");
}

// A program at work reads its events now and then.
TEST_F(Events, KeysCountAsTheyWereHeldWhenTheKeyWasPressed) {
  person.KeyDown(keys::kControl).Stroke('Q').KeyUp(keys::kControl);
  while (!person.IsDone()) {
    person.TakeStep();
    FWGetModifiers();
  }
  FWEvent event;
  for (int32_t poll = 0; poll < 10 && event.type != FWEvent::kKeyDown; ++poll) Win32PollEvent(event);
  EXPECT_EQ(event.message, 'Q' << 8 | 'Q');
  EXPECT_EQ(event.modifiers, FWEvent::kCommand);
}

TEST_F(Events, ClosingTheFrameQuits) {
  person.ClickCloseBox();
  app.Run();
  EXPECT_TRUE(FWEventManager::Instance().QuitRequested());
}

TEST_F(Events, ComposedTextComesCharacterByCharacter) {
  LoggedWindow window(log, "window", FWRect(10, 10, 210, 210));
  person.PassTime(50).Then([] { EXPECT_TRUE(FWShowInfoPopup("Help")); });  // the mouse has come to rest
  person.Compose("a\xE6\x97\xA5\xC3\xA9");
  app.Run();
  EXPECT_EQ(log, (Log{"window key a", "window key \xE6\x97\xA5", "window key \xC3\xA9"}));
}

TEST_F(Events, ClicksBesideAModalDialogAreRefused) {
  LoggedWindow window(log, "window", FWRect(10, 10, 210, 210));
  window.SetGrowable(true);
  FWModalDialog dialog;
  dialog.CreateInRect(nullptr, FWRect(300, 10, 400, 110));
  dialog.Show();
  person.Click({50, 60}).Press({209, 209}).Move({250, 250}).Release();  // the corner would resize it
  app.Run();
  EXPECT_EQ(person.beeps, 2);
  EXPECT_EQ(log, Log{"window up 37,25"});
  EXPECT_EQ(window.GetClientBounds(), FWRect(0, 0, 200, 200));
}

// ---- The mouse at rest ----

struct HelpfulView : FWView {
  HelpfulView(Log& log, FWWindow& window, const FWRect& rect, const char* text) : log(log) {
    SetBounds(rect);
    SetHelp(std::make_unique<FWDynamicString>(text));
    SetWindow(&window);
    window.ViewMngr().AddView(this);
  }
  bool MouseEnter() override {
    log.push_back("enter " + std::string(GetHelp()->View()));
    return true;
  }
  bool MouseLeave() override {
    log.push_back("leave " + std::string(GetHelp()->View()));
    return true;
  }
  Log& log;
};

TEST_F(Events, HelpAppearsWhereTheMouseRests) {
  LoggedWindow window(log, "window", FWRect(0, 0, 300, 200));
  auto* const first = new HelpfulView(log, window, FWRect(0, 0, 100, 100), "first");
  new HelpfulView(log, window, FWRect(100, 0, 200, 100), "second");
  std::vector<bool> shown;
  const auto look = [&] { shown.push_back(FWIsInfoPopupShown()); };

  person.Move({50, 60}).PassTime(900).Then(look).PassTime(200).Then(look);
  person.Move({150, 60}).PassTime(50).Then(look).PassTime(200).Then(look);  // the person is reading
  person.KeyDown('X', "x").PassTime(50).Then(look);
  app.Run();
  EXPECT_EQ(shown, (std::vector<bool>{false, true, false, true, false}));
  EXPECT_EQ(log.front(), "enter first");

  log.clear();
  person.Move({50, 60}).PassTime(50).Then([&] { first->DeleteTree(); }).Move({150, 60}).PassTime(50);
  app.Run();
  EXPECT_EQ(std::ranges::count(log, "leave first"), 0);
}

// ---- Closing ----

struct StubbornWindow : LoggedWindow {
  using LoggedWindow::LoggedWindow;
  bool CanClose() override { return false; }
};

TEST_F(Events, ClosingMovesTheFocusOn) {
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  LoggedWindow back(log, "back", FWRect(10, 10, 210, 210));
  StubbornWindow stubborn(log, "stubborn", FWRect(20, 10, 210, 210));
  auto* const front = new LoggedWindow(log, "front", FWRect(30, 10, 210, 210));
  dispatcher.SetFocusWindow(front);

  FWEvent close(FWEvent::kClose, front, 0);
  dispatcher.Dispatch(close);
  EXPECT_FALSE(FWWindow::IsLiveWindow(front));
  EXPECT_EQ(dispatcher.GetFocusWindow(), &stubborn);

  close = FWEvent(FWEvent::kClose, &stubborn, 0);
  dispatcher.Dispatch(close);
  EXPECT_TRUE(FWWindow::IsLiveWindow(&stubborn));
  EXPECT_EQ(dispatcher.GetFocusWindow(), &back);
}

TEST_F(Events, ModalTargetsThatWentAreNotPutBack) {
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  auto first = std::make_unique<FWEventHandler>(), second = std::make_unique<FWEventHandler>();
  FWEventHandler third;
  FWEvent event;
  EXPECT_EQ(dispatcher.SetModalTarget(first.get()), nullptr);
  FWEventHandler* const beforeSecond = dispatcher.SetModalTarget(second.get());
  FWEventHandler* const beforeThird = dispatcher.SetModalTarget(&third);
  EXPECT_EQ(dispatcher.FirstHandler(event), &third);

  second.reset();
  dispatcher.RestoreModalTarget(beforeThird);
  EXPECT_EQ(dispatcher.FirstHandler(event), FWApp::Instance());
  dispatcher.RestoreModalTarget(beforeSecond);
  EXPECT_EQ(dispatcher.FirstHandler(event), first.get());
  dispatcher.RestoreModalTarget(nullptr);
  EXPECT_EQ(dispatcher.FirstHandler(event), FWApp::Instance());
}

}  // namespace
