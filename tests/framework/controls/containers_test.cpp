#include <gtest/gtest.h>

#include "framework/controls/divider.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/group.h"
#include "framework/controls/static_text.h"
#include "framework/controls/tab_control.h"
#include "framework/controls/user_control.h"
#include "tests/framework/controls/control_application.h"

using desktop::Point;

namespace {

struct ContainersTest : testing::Test, test_support::ControlApplication<test_support::TargetWindow> {};

constexpr std::string_view kTitles[] = {"One", "Second", "Three"};

}  // namespace

TEST_F(ContainersTest, DividersAndGroupsHaveALeastSize) {
  const struct {
    FWRect wanted, bounds;
  } dividers[] = {
      {{0, 0, 5, 50}, {0, 0, 2, 50}}, {{0, 0, 50, 5}, {0, 0, 50, 2}}, {{0, 0, 3, 4}, {0, 0, 2, 10}}};
  for (const auto& each : dividers) EXPECT_EQ(Add<Divider>(each.wanted).GetBounds(), each.bounds);
  EXPECT_EQ(Add<Group>(FWRect(10, 10, 15, 15), "", 0, 0).GetBounds(), FWRect(10, 10, 70, 70));
}

TEST_F(ContainersTest, TabsBringTheirPagesToTheFront) {
  auto& tabs = Add<TabControl>(FWRect(10, 10, 30, 40), kTitles);
  int32_t width = 10 + 2 * 16 + 12 + 10;
  for (const std::string_view title : kTitles) width += tabs.GetWindowFont().MeasureText(title);
  EXPECT_EQ(tabs.GetBounds(), FWRect(10, 10, 10 + width, 90));
  tabs.SetBounds(tabs.GetBounds());
  auto* const field = new EditText;
  field->Init(&window, FWRect(20, 40, 100, 58));
  tabs.GetBranch(0)->AddLastChild(field);
  side.Click(content + Point{60, 50}).Type("a").PassTime(1000);
  Play();
  window.TakeNotes();

  const Point second = content + Point{70, 20};
  side.Click(second).Type("b");
  Play();
  EXPECT_EQ(tabs.GetActiveTab(), 1);
  EXPECT_EQ(window.TakeNotes(), "!");
  FWStr<31> text;
  field->GetText(&text);
  EXPECT_EQ(text, "a") << "is hidden";
  side.Click(second).Click(content + Point{60, 50});
  Play();
  EXPECT_EQ(window.TakeNotes(), "");

  tabs.DragWithin(FWPoint{20, 30}, {});
  Play();
  EXPECT_EQ(tabs.GetActiveTab(), 0);
  EXPECT_EQ(window.TakeNotes(), "");
}

TEST_F(ContainersTest, TabsAtTheSideShowTheirWholeTitles) {
  auto& tabs = Add<TabControl>(FWRect(10, 10, 200, 150), kTitles);
  tabs.SetTabsOnTop(false);
  const std::string_view widest = *std::ranges::max_element(
      kTitles, {}, [&](std::string_view title) { return tabs.GetWindowFont().MeasureText(title); });
  Add<StaticText>(FWRect(300, 100, 0, 0), widest, StaticText::kLabel);
  const auto copy = [&](int32_t left, int32_t baseline) {
    std::vector<uint32_t> pixels;
    const int32_t width = tabs.GetWindowFont().MeasureText(widest) + 1;  // with its shadow
    for (int32_t row = baseline - 10; row < baseline + 3; ++row) {
      const uint32_t* const start =
          desktop::Get().windows.Pixels(window.GetHWND()).Row<uint32_t>(content.y + row) + content.x + left;
      pixels.insert(pixels.end(), start, start + width);
    }
    return pixels;
  };
  for (const int32_t current : {0, 1}) {
    tabs.SetCurrentBranch(current);
    window.InvalRect(nullptr);
    Play();
    EXPECT_EQ(copy(10 + 9, 10 + 5 + 29 + 17), copy(300, 110)) << "while tab " << current << " is open";
  }
}

namespace {

struct Told {
  std::string phases;
  int32_t keys = 0, h = 0, v = 0, answer = 0;
} told;

}  // namespace

TEST_F(ContainersTest, AUserControlCallsItsOwner) {
  auto* const control = new FWUserControl;
  control->SetWindow(&window);
  control->SetBounds(FWRect(10, 10, 110, 60));
  window.ViewMngr().GetViewTree()->AddLastChild(control);
  side.Click(content + Point{50, 30});
  Play();
  EXPECT_EQ(window.TakeNotes(), "!");

  told = {};
  control->SetMouseMovedFunction([](auto*, auto*, int32_t, int32_t h, int32_t v, int32_t phase) {
    told.phases += char('0' + phase);
    told.h = h;
    told.v = v;
  });
  control->SetClickFunction([](auto*, auto*, int32_t keys, int32_t, int32_t) {
    told.keys = keys;
    return told.answer;
  });
  const Point outside = content + Point{200, 200}, inside = content + Point{50, 30};
  side.Move(outside).PassTime(100).Move(inside).PassTime(100).Move(inside + Point{5, 2}).PassTime(500);
  Play();
  EXPECT_EQ(told.phases, "12") << "and not again where it stays";
  EXPECT_EQ(told.h, 55);
  EXPECT_EQ(told.v, 32);
  side.KeyDown(desktop::keys::kShift).Click(inside + Point{5, 2}).KeyUp(desktop::keys::kShift).PassTime(100);
  side.Move(outside).PassTime(100);
  Play();
  EXPECT_EQ(told.phases, "1224") << "after a click its place is news";
  EXPECT_EQ(told.keys, 1);
  EXPECT_EQ(window.TakeNotes(), "");
  told.answer = 1;
  side.Click(inside);
  Play();
  EXPECT_EQ(window.TakeNotes(), "!");
}
