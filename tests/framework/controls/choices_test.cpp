#include <gtest/gtest.h>

#include "framework/application/menus/popup_level.h"
#include "framework/controls/check_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button_set.h"
#include "tests/framework/controls/control_application.h"

using desktop::Point;

namespace {

struct ChoicesTest : testing::Test, test_support::ControlApplication<test_support::TargetWindow> {
  // What the window is told of a click there.
  std::string Click(int32_t h, int32_t v) {
    side.Click(content + Point{h, v});
    Play();
    return window.TakeNotes();
  }
  std::string PressAndLeave(int32_t h, int32_t v) {
    side.Press(content + Point{h, v}).Move(content + Point{h, v + 100}).Release();
    Play();
    return window.TakeNotes();
  }
};

constexpr std::string_view kTitles[] = {"One", "Two, which is longer", "Three"};

}  // namespace

TEST_F(ChoicesTest, ACheckBoxGovernsOtherControls) {
  auto& box = Add<CheckBox>(FWPoint{10, 10}, "Options");
  auto& used = Add<PushButton>(FWRect(10, 40, 80, 60), "Used", 0);
  box.SetLinkedView(0, used.GetID());
  box.SetLinkedView(1, 999);  // nobody's
  EXPECT_EQ(Click(16, 18), "!");
  EXPECT_FALSE(box.GetState());
  EXPECT_TRUE(used.IsDisabled());
  EXPECT_EQ(PressAndLeave(16, 18), "");
  EXPECT_FALSE(box.GetState());
  box.SetInvertsLinks(true);
  box.SetState(false);
  EXPECT_FALSE(used.IsDisabled());

  const FWRect before = box.GetBounds();
  box.SetTitle("Options for experts");
  EXPECT_GT(box.GetBounds().Width(), before.Width());
  EXPECT_EQ(box.GetBounds().Height(), 16);
}

TEST_F(ChoicesTest, OneRadioButtonIsSelected) {
  auto& set = Add<RadioButtonSet>(FWPoint{10, 20}, kTitles);
  const int32_t width = set.GetWindowFont().MeasureText(kTitles[1]);
  EXPECT_EQ(set.GetBounds(), FWRect(20, 10, 20 + width + 16, 52));
  const struct {
    int32_t h, v;
    const char* notes;
    int32_t selected;
  } clicks[] = {
      {30, 25, "!", 1},   // the first row of the second button
      {30, 25, "", 1},    // is selected already
      {30, 24, "!", 0},   // the last row of the first one
      {20, 40, "", 0},    // edges belong to none
      {100, 45, "!", 2},  // on a title's row, behind it
  };
  for (const auto& click : clicks) {
    EXPECT_EQ(Click(click.h, click.v), click.notes) << click.h << ' ' << click.v;
    EXPECT_EQ(set.GetButton(), click.selected) << click.h << ' ' << click.v;
  }
  EXPECT_EQ(PressAndLeave(30, 30), "");
  EXPECT_EQ(set.GetButton(), 2);
  set.SetButton(7);
  EXPECT_EQ(set.GetButton(), 2);
  set.SetButton(-1);
  EXPECT_EQ(Click(30, 25), "!");
}

TEST_F(ChoicesTest, ARadioButtonTakesAnotherControlAway) {
  auto& set = Add<RadioButtonSet>(FWPoint{10, 20}, kTitles);
  auto& first = Add<PushButton>(FWRect(10, 80, 80, 100), "First", 0);
  auto& third = Add<PushButton>(FWRect(10, 110, 80, 130), "Third", 0);
  set.SetLinkedView(0, first.GetID());
  set.SetLinkedView(2, third.GetID());
  const struct {
    int32_t button;
    bool isFirstDisabled, isThirdDisabled;
  } cases[] = {{0, true, false}, {2, false, true}, {1, false, false}, {7, false, true}, {-1, false, false}};
  for (const auto& each : cases) {
    set.SetButton(each.button);
    EXPECT_EQ(first.IsDisabled(), each.isFirstDisabled) << each.button;
    EXPECT_EQ(third.IsDisabled(), each.isThirdDisabled) << each.button;
  }
  EXPECT_EQ(Click(30, 24), "!");
  EXPECT_TRUE(first.IsDisabled());
}

TEST_F(ChoicesTest, APopupShowsWhatWasChosen) {
  auto& popup = Add<Popup>(FWRect(10, 10, 210, 20), "Size:", -1, true);
  EXPECT_EQ(popup.GetBounds().Height(), 16);
  EXPECT_EQ(Click(100, 18), "") << "has no menu";
  popup.SetSelectedItem(3);
  EXPECT_EQ(popup.GetSelectedItem(), -1);

  constexpr FWMenuDescription kItems[] = {
      {.title = "Small"}, {.title = "Large"}, {.title = "Other...", .flags = Popup::kActsOnly}};
  popup.SetMenu(new FWOpMenu({.table = kItems, .count = std::size(kItems)}), true);
  FWOpMenu& menu = *popup.GetPopupMenu()->GetMenu();
  LayOutPopupMenu(menu);
  const auto choose = [&](int32_t index) {  // the selected item opens over the box
    const FWRect &from = menu.GetItem(popup.GetSelectedItem())->bounds, &to = menu.GetItem(index)->bounds;
    side.Press(content + Point{60, 18}).Move(content + Point{60, 18 + to.top - from.top}).Release();
    Play();
    return window.TakeNotes();
  };
  EXPECT_EQ(choose(1), "02!");
  EXPECT_EQ(popup.GetSelectedItem(), 1);
  side.PassTime(1000);
  EXPECT_EQ(choose(2), "02!");
  EXPECT_EQ(popup.GetSelectedItem(), 1) << "that one acts only";
  EXPECT_EQ(PressAndLeave(60, 18), "0");
  popup.SetNotifiesEveryChoice(true);
  side.PassTime(1000);
  EXPECT_EQ(choose(0), "02!");
  EXPECT_EQ(popup.GetSelectedItem(), 0);
}
