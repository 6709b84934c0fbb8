#include "framework/desktop/qt/qt_side.h"

#include <QObject>
#include <QPointer>

#include "tests/framework/desktop/qt/qt_side_fixture.h"

// Checked builds ask this as the program ends.
extern "C" [[gnu::visibility("default")]] int __lsan_is_turned_off() { return desktop::hasUsedToolkit; }

namespace desktop {

// ---- Picture ----

TEST_P(QtSideTest, ShowsEachPixelAsOneOfTheScreen) {
  const Rect inside = side->FrameInside();
  ASSERT_EQ(inside.Width(), 400);
  ASSERT_EQ(inside.Height(), 300);
  EXPECT_EQ(side->DisplayScale(), std::atof(GetParam()));
  ImageBuffer picture(FWRect(0, 0, 400, 300));
  const auto colorAt = [](int32_t x, int32_t y) { return uint32_t(x * 71 + y * 7919) & 0xFFFFFF; };
  for (int32_t y = 0; y < 300; ++y) {
    for (int32_t x = 0; x < 400; ++x) picture.Row<uint32_t>(y)[x] = colorAt(x, y);
  }
  side->Present(picture, {0, 0, 400, 300});
  picture.Row<uint32_t>(33)[55] = 0x123456;
  side->Present(picture, {55, 33, 56, 34});
  ReadWhile(Begin("sleep 0.2"));

  const test_support::Display::Picture screen = display.Take();
  int32_t wrong = 0;
  for (int32_t y = 0; y < 300; ++y) {
    for (int32_t x = 0; x < 400; ++x) {
      const uint32_t expected = x == 55 && y == 33 ? 0x123456 : colorAt(x, y);
      wrong += screen.At(inside.left + x, inside.top + y) != expected;
    }
  }
  EXPECT_EQ(wrong, 0);
}

INSTANTIATE_TEST_SUITE_P(Scales, QtSideTest, testing::Values("1", "1.5", "2"));

// ---- Input ----

using QtInputTest = QtSideTest;

TEST_F(QtInputTest, TellsWhereTheMouseIsPressedAndReleased) {
  ReadWhile(Begin("xdotool mousemove " + PlaceInFrame(10, 20) + " mousedown 3 mousemove " +
                  PlaceInFrame(399, 299) + " mouseup 3 click --repeat 2 1"));
  std::vector<Message> buttons;
  std::ranges::copy_if(messages, std::back_inserter(buttons),
                       [](const Message& each) { return each.button != MouseButton::none; });
  ASSERT_EQ(buttons.size(), 6);
  EXPECT_EQ(buttons[0].kind, Message::Kind::mouseDown);
  EXPECT_EQ(buttons[0].button, MouseButton::right);
  EXPECT_EQ(buttons[0].inFrame, Point(10, 20));
  EXPECT_EQ(buttons[1].kind, Message::Kind::mouseUp);
  EXPECT_EQ(buttons[1].inFrame, Point(399, 299));
  EXPECT_FALSE(buttons[2].isDoubleClick);
  EXPECT_TRUE(buttons[4].isDoubleClick);
}

TEST_F(QtInputTest, TellsWhenTheMouseAndThePersonLeaveForAnotherProgram) {
  ReadWhile(Begin("xdotool mousemove " + PlaceInFrame(10, 20)));
  ReadUntil({.kind = Message::Kind::mouseMoved, .inFrame = {10, 20}});
  ReadWhile(Begin("xdotool mousemove " + PlaceInFrame(600, 20)));
  ReadUntil({.kind = Message::Kind::mouseMoved, .inFrame = {-1, -1}});
  ReadWhile(Begin("xdotool windowfocus $(xdotool search --maxdepth 0 '')"));
  ReadUntil({.kind = Message::Kind::sentToBack});
  ReadWhile(Begin("xdotool search --onlyvisible --name House windowfocus"));
  ReadUntil({.kind = Message::Kind::broughtToFront});
}

TEST_F(QtInputTest, TellsKeysByNumberAndWhatTheyType) {
  struct Case {
    const char* pressed;
    int32_t key;
    const char* text;
  };
  const Case cases[] = {
      {"a", 'A', "a"},
      {"shift+a", 'A', "A"},
      {"ctrl+s", 'S', ""},
      {"F1", keys::kF1, ""},
      {"Return", keys::kReturn, ""},
      {"Tab", keys::kTab, ""},
      {"Left", keys::kLeft, ""},
      {"colon", keys::kSemicolon, ":"},
      {"shift+Tab", keys::kTab, ""},
      {"eacute", 0, "é"},  // a key of this layout only
      {"KP_5", keys::kNumpad0 + 5, "5"},
      {"space", keys::kSpace, " "},
  };
  for (const Case& each : cases) {
    messages.clear();
    const std::string layout = each.text == std::string("é") ? "fr" : "us";
    ReadWhile(Begin("setxkbmap " + layout + " && xdotool key " + each.pressed));
    std::erase_if(messages, [](const Message& message) {
      const bool isModifier = message.key >= keys::kShift && message.key <= keys::kAlt;
      return isModifier || message.key == keys::kNumLock ||
             (message.kind != Message::Kind::keyDown && message.kind != Message::Kind::keyUp);
    });
    ASSERT_EQ(messages.size(), 2) << each.pressed;
    EXPECT_EQ(messages[0].key, each.key) << each.pressed;
    EXPECT_EQ(messages[0].text, each.text) << each.pressed;
    EXPECT_EQ(messages[1].kind, Message::Kind::keyUp);
    EXPECT_EQ(messages[1].key, each.key) << each.pressed;
  }
}

TEST_F(QtInputTest, TellsModifiersThatWentDownInAnotherProgram) {
  const std::string leave = "xdotool windowfocus $(xdotool search --maxdepth 0 ''); sleep 0.1; ",
                    comeBack = "xdotool search --onlyvisible --name House windowfocus; sleep 0.1; ",
                    outside = "mousemove 5 5 ";  // or the frame would get the keys
  const struct {
    std::string acts;
    int32_t modifier;
  } cases[] = {
      {leave + "xdotool keydown ctrl; " + comeBack + "xdotool key s keyup ctrl", keys::kControl},
      {leave + "xdotool " + outside + "keydown shift mousemove " + PlaceInFrame(10, 20) + " click 1 " +
           outside + "keyup shift mousemove " + PlaceInFrame(20, 20),
       keys::kShift},
  };
  for (const auto& [acts, modifier] : cases) {
    messages.clear();
    ReadWhile(Begin(acts));
    std::erase_if(messages,
                  [](const Message& each) { return each.key == 0 && each.button == MouseButton::none; });
    ASSERT_EQ(messages.size(), 4);
    EXPECT_EQ(messages[0].kind, Message::Kind::keyDown);
    EXPECT_EQ(messages[0].key, modifier);
    EXPECT_EQ(messages[3].kind, Message::Kind::keyUp);
    EXPECT_EQ(messages[3].key, modifier);
  }
}

TEST_F(QtInputTest, WaitsUntilAnotherThreadWakesIt) {
  const auto start = std::chrono::steady_clock::now();
  const auto waker = std::async(std::launch::async, [this] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    side->Wake();
  });
  side->ReadInput([](const Message&) {}, -1);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(95));
}

// Else each dialog would leave something behind.
TEST_F(QtInputTest, DeletesWhatTheToolkitLeavesForLater) {
  const QPointer object(new QObject);
  object->deleteLater();
  side->ReadInput([](const Message&) {}, 0);
  EXPECT_FALSE(object);
}

TEST_F(QtInputTest, KeepsTheFrameOnTheScreen) {
  const auto expect = [this](const Rect& wanted, const Rect& expected) {
    side->PlaceFrame(wanted);
    ReadWhile(Begin("sleep 0.1"));
    EXPECT_EQ(side->FrameInside(), expected);
  };
  expect({900, 700, 1260, 1000}, {664, 468, 1024, 768});
  expect({-30, -20, 330, 280}, {0, 0, 360, 300});
  expect({60, 60, 3060, 360}, {0, 60, 1024, 360});
}

// ---- Menus ----

TEST_F(QtInputTest, BringsMenusUpToDateBeforeTheyOpenAndTellsTheChoice) {
  int32_t node;
  const void* opened = nullptr;
  const MenuEntry file = {.text = "File",
                          .node = &node,
                          .entries = {{.text = "Open...\tCtrl+O", .command = 7},
                                      {.isSeparator = true},
                                      {.text = "Quit", .command = 8}},
                          .isMenu = true};
  std::vector<std::string> texts;  // as they were before each opening
  side->SetMenuBar({file}, [&](const void* which, std::vector<MenuEntry>& entries) {
    opened = which;
    texts.push_back(entries[0].text);
    entries[0].text = "Close";
    entries[0].isGrey = true;
  });
  EXPECT_EQ(side->FrameInside().Height(), 300);
  ReadWhile(Begin("sleep 0.1"));
  ReadWhile(Begin("xdotool mousemove " + PlaceInFrame(10, -10) + " click 1 sleep 0.3 key Down key Return"));
  EXPECT_EQ(opened, &node);
  const auto isChoice = [](const Message& each) { return each.kind == Message::Kind::menuCommand; };
  ASSERT_EQ(std::ranges::count_if(messages, isChoice), 1);
  EXPECT_EQ(std::ranges::find_if(messages, isChoice)->number, 8);
  ReadWhile(Begin("xdotool key alt+f sleep 0.3 key Down key Return"));
  EXPECT_EQ(std::ranges::count_if(messages, isChoice), 2);
  ReadWhile(Begin("xdotool mousemove " + PlaceInFrame(10, -10) + " click 1 sleep 0.3 key Escape Escape"));
  EXPECT_EQ(texts, (std::vector<std::string>{"Open...\tCtrl+O", "Close", "Close"}));
}

// ---- Clipboard ----

TEST_F(QtInputTest, SharesTheClipboard) {
  const std::string text = "Größe";
  side->SetClipboard(&text, nullptr);
  ReadWhile(Begin("xclip -selection clipboard -o"));
  EXPECT_EQ(answer, text);
  Output("printf 'from outside' | xclip -selection clipboard >/dev/null 2>&1");
  ReadWhile(Begin("sleep 0.1"));
  EXPECT_EQ(side->ClipboardText(), "from outside");

  ImageBuffer picture(FWRect(0, 0, 2, 1));
  picture.Row<uint32_t>(0)[0] = 0xFF102030;
  side->SetClipboard(nullptr, &picture);
  EXPECT_EQ(side->ClipboardText(), std::nullopt);
  const std::unique_ptr<ImageBuffer> copy = side->ClipboardPicture();
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetWidth(), 2);
  EXPECT_EQ(copy->Row<uint32_t>(0)[0], 0xFF102030);
}

TEST(QtSide, IsSilentWithoutADisplay) {
  setenv("DISPLAY", ":32123", 1);
  EXPECT_FALSE(MakeNativeSide()->HasPerson());
  unsetenv("DISPLAY");
  EXPECT_FALSE(MakeNativeSide()->HasPerson());
}

}  // namespace desktop
