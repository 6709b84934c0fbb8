#include "framework/application/menus/popup_menu.h"

#include <gtest/gtest.h>

#include <vector>

#include "framework/application/events/timers.h"
#include "framework/application/menus/popup_level.h"
#include "tests/support/pixels.h"
#include "tests/support/scripted_application.h"

namespace {

constexpr FWMenuDescription kInner[] = {{.title = "Inner 1", .command = 31},
                                        {.title = "Inner 2", .command = 32},
                                        {.title = "Inner 3", .command = 33},
                                        {.title = "Inner 4", .command = 34}};
constexpr FWMenuDescription kItems[] = {{.title = "First", .command = 1},
                                        {.title = "Second", .command = 2},
                                        {.title = "More", .command = 3, .table = kInner, .count = 4},
                                        {.title = "-", .flags = FWUserOp::kSeparator},
                                        {.title = "Disabled", .command = 5, .flags = FWUserOp::kDisabled},
                                        {.title = "Checked",
                                         .command = 6,
                                         .flags = FWUserOp::kChecked,
                                         .key = 'K',
                                         .modifiers = FWEvent::kShift}};
enum Item { kFirst, kSecond, kMore, kSeparator, kDisabled, kChecked };

size_t CountOpenMenus() {
  size_t count = 0;
  for (FWWindow* window = GetFrontWindow(); window; window = window->GetNextWindowBelow()) {
    count += window->GetKind() == FWWindow::kPopup;
  }
  return count;
}

class PopupMenu : public testing::Test {
 protected:
  PopupMenu() { person.ShowFrame(false); }

  // In the middle of an item, for a menu that is opened at `corner`.
  desktop::Point At(int32_t item, int32_t h = 20) {
    LayOutPopupMenu(menu);
    const FWRect& bounds = menu.GetItem(item)->bounds;
    return {corner.h + h, corner.v + (bounds.top + bounds.bottom) / 2};
  }
  // A menu opens under a mouse that is down already.
  desktop::ScriptedSide& Press(const desktop::Point& point) {
    person.Press(point);
    desktop::Message message;
    while (message.kind != desktop::Message::Kind::mouseDown) desktop::Get().messages.Next(message, true);
    return person;
  }
  // The command that the person chooses, or 0.
  int32_t Track(int32_t initialItem = -1) {
    FWPopupMenu popup(&menu, false);
    FWUserOp* chosen = nullptr;
    const int32_t index = popup.Track(corner, initialItem, &chosen);
    EXPECT_EQ(index >= 0, chosen != nullptr);
    EXPECT_EQ(CountOpenMenus(), 0u);
    EXPECT_TRUE(person.IsDone());
    return chosen ? chosen->GetCommand() : 0;
  }
  void ExpectOpenMenus(size_t count) {
    person.Then([count] { EXPECT_EQ(CountOpenMenus(), count); });
  }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& person = *application.side;
  FWOpMenu menu{{.title = "Menu", .table = kItems, .count = 6}};
  FWPoint corner{100, 100};
};

}  // namespace

TEST_F(PopupMenu, ChoosesWhereTheMouseIsReleased) {
  const struct {
    desktop::Point point;
    int32_t command;
  } cases[] = {{At(kSecond), 2},    {At(kChecked), 6}, {At(kDisabled), 0},
               {At(kSeparator), 0}, {At(kMore), 3},    {{400, 110}, 0}};
  for (const auto& [point, command] : cases) {
    Press({105, 101}).Move(point).Stroke('A', "a").Release();
    EXPECT_EQ(Track(), command) << command;
  }
}

TEST_F(PopupMenu, StaysOpenAfterAClick) {
  Press({105, 101}).Release();
  ExpectOpenMenus(1);
  person.Move(At(kSecond)).Click(At(kSecond));
  EXPECT_EQ(Track(), 2);

  Press({105, 101}).PassTime(600).Release();  // too long for a click
  EXPECT_EQ(Track(), 1);

  Press({105, 101}).Release().PassTime(9000).Move(At(kSecond)).PassTime(9000);
  ExpectOpenMenus(1);
  EXPECT_EQ(Track(), 0);  // nobody wants it any more
}

TEST_F(PopupMenu, OpensSubmenusBesideTheirItems) {
  Press({105, 101}).Move(At(kMore)).PassTime(300);
  ExpectOpenMenus(1);
  person.PassTime(100);
  ExpectOpenMenus(2);
  const int32_t right = menu.GetItem(kMore)->bounds.right;
  person.Move(At(kMore, right + 20)).Release();
  EXPECT_EQ(Track(), 31);

  corner.h = 700;  // no room at the right
  Press({705, 101}).Move(At(kMore)).PassTime(400).Move(At(kMore, -60)).Release();
  EXPECT_EQ(Track(), 31);
}

TEST_F(PopupMenu, KeepsASubmenuForAMouseOnItsWay) {
  const auto open = [&] {
    Press({105, 101}).Move(At(kMore)).PassTime(400);
    ExpectOpenMenus(2);
  };
  open();
  person.Move(At(kChecked, 25)).Move(At(kChecked, 30));
  ExpectOpenMenus(2);
  person.Move(At(kChecked, 25));
  ExpectOpenMenus(1);
  person.Release();
  EXPECT_EQ(Track(), 6);

  open();
  person.Move(At(kChecked, 25)).PassTime(1500);
  ExpectOpenMenus(1);
  person.Release();
  EXPECT_EQ(Track(), 6);
}

TEST_F(PopupMenu, ScrollsWhatIsTallerThanTheScreen) {
  for (int32_t number = 100; number < 200; ++number) {
    menu.AppendItem(new FWOpItem(FWMenuDescription{.title = "Item", .command = number}));
  }
  Press({105, 101}).Move({110, 599}).PassTime(100 * 30).Move({110, 587}).Release();
  EXPECT_EQ(Track(), 199);

  PopupMenuLevel level = PlacePopupMenu(menu, {.initialItem = 50, .room = FWRect(0, 0, 300, 300)});
  EXPECT_TRUE(level.IsItemVisible(*menu.GetItem(50)));
  int32_t steps = 0;
  for (; level.CanScroll(false); ++steps) level.Scroll(false);
  EXPECT_LE(steps, 50);
  EXPECT_EQ(level.GetItemRect(*menu.GetItem(0)).top, 1);
  for (; level.CanScroll(true); ++steps) level.Scroll(true);
  EXPECT_EQ(level.GetItemRect(*menu.GetItem(105)).bottom, level.GetContent().bottom);
}

TEST_F(PopupMenu, ShowsTheInitialItemAtThePoint) {
  corner = {.v = 590, .h = 100};
  Press({105, 590}).PassTime(600).Release();
  EXPECT_EQ(Track(kChecked), 6);
  corner.v = 300;
  Press({105, 305}).PassTime(600).Release();
  EXPECT_EQ(Track(kSecond), 2);
}

TEST_F(PopupMenu, RefusesToOpenTwice) {
  struct Nested : FWIdleTimer {
    explicit Nested(FWOpMenu& menu) : menu(menu) { StartPeriodic(10); }
    void Fire() override { result = FWPopupMenu(&menu, false).Track({}, 0); }
    FWOpMenu& menu;
    int32_t result = 0;
  } nested(menu);
  Press({105, 101}).PassTime(600).Release();
  EXPECT_EQ(Track(), 1);
  EXPECT_EQ(nested.result, -1);

  FWOpMenu empty(FWMenuDescription{.title = "Empty"});
  EXPECT_EQ(FWPopupMenu(&empty, false).Track({}, 0), -1);
}

TEST_F(PopupMenu, DrawsTheSameAgain) {
  const auto take = [&](std::vector<uint32_t>& pixels) {
    person.PassTime(20).Then([&] { pixels = test_support::CopyPixels(person.Screen()); });
  };
  std::vector<uint32_t> before, after;
  Press({400, 400});
  take(before);
  for (int32_t item = 0; item < menu.CountItems(); ++item) person.Move(At(item));
  person.Move({400, 400});
  take(after);
  person.Release();
  EXPECT_EQ(Track(), 0);
  EXPECT_FALSE(before.empty());
  EXPECT_TRUE(before == after);
}

TEST(PopupMenuKeys, NameTheirModifiers) {
  FWDynamicString text;
  FWGetKeyEquivalentText(
      FWOpItem(FWMenuDescription{.key = 'Q', .modifiers = FWEvent::kOption | FWEvent::kShift}), text);
  EXPECT_EQ(text, "Cmd-Opt-Shift-Q");
}
