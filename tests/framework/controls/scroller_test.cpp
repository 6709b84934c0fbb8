#include "framework/controls/scroller.h"

#include <gtest/gtest.h>

#include <cmath>

#include "framework/controls/slider.h"
#include "tests/framework/controls/control_application.h"

using desktop::Point;

namespace {

// A value for each unit from its left edge.
struct Ruler : Slider {
  void Init(FWWindow* window, const FWRect& rect) {
    SetWindow(window);
    SetBounds(rect);
  }
  float ValueFromPoint(const FWPoint& point) const override { return float(point.h - GetBounds().left); }
};

struct ScrollerTest : testing::Test, test_support::ControlApplication<test_support::TargetWindow> {};

}  // namespace

TEST_F(ScrollerTest, TheThumbShowsHowMuchCanBeSeen) {
  const struct {
    int32_t length, visible, total, max, thumb;
  } cases[] = {{200, 10, 110, 100, 18}, {100, 1, 1000, 999, 10}, {200, 50, 40, 0, 250}, {200, 0, 0, 0, 0}};
  for (const auto& each : cases) {
    auto& scroller = Add<Scroller>(FWRect(10, 10, 24, 10 + each.length));
    scroller.SetValue(5);
    scroller.SetRange(each.visible, each.total);
    EXPECT_EQ(scroller.GetMax(), each.max) << each.total;
    EXPECT_EQ(scroller.GetThumbRect().Height(), each.thumb) << each.total;
    EXPECT_EQ(scroller.GetValue(), std::min(5, each.max)) << each.total;
  }
}

TEST_F(ScrollerTest, ThePersonMovesTheThumb) {
  auto& scroller = Add<Scroller>(FWRect(10, 10, 24, 210));
  scroller.SetRange(10, 110);  // 182 units for 100
  side.Press(content + Point{17, 19 + 91}).Then([&] { EXPECT_EQ(scroller.GetValue(), 50); });
  side.Move(content + Point{300, 19 + 91 - 18}).Then([&] { EXPECT_EQ(scroller.GetValue(), 41); });
  side.Move(content + Point{17, 390}).Release();
  Play();
  EXPECT_EQ(scroller.GetValue(), 100);
  EXPECT_EQ(window.TakeNotes(), "0112!");

  // From outside the content is pushed, and only the callback is told.
  int32_t way = 0;
  side.Press(content + Point{100, 100}).Then([&] {
    scroller.TrackThumb(FWPoint{100, 100}, [&](Scroller&, int32_t delta) { way += delta; });
  });
  side.Move(content + Point{100, 130}).Release();
  Play();
  EXPECT_EQ(scroller.GetValue(), 70);
  EXPECT_EQ(way, -30);
  EXPECT_EQ(window.TakeNotes(), "");
}

TEST_F(ScrollerTest, AShortOneStaysWhereItIs) {
  auto& scroller = Add<Scroller>(FWRect(10, 10, 16, 20));
  scroller.SetRange(1, 1000);
  scroller.SetValue(7);
  side.Press(content + Point{13, 18}).Move(content + Point{13, 40}).Release();
  Play();
  EXPECT_EQ(scroller.GetValue(), 7);
}

TEST_F(ScrollerTest, ASliderKeepsToItsStepsAndTwoDecimals) {
  auto& slider = Add<Ruler>(FWRect(10, 10, 110, 20));
  const struct {
    int32_t steps;
    float wanted, value;
  } cases[] = {{11, 3.26f, 3}, {0, 3.26f, 3.26f}, {1, 0.123f, 0.12f}, {0, 2.996f, 3},
               {0, 0.004f, 0}, {0, 12, 10},       {0, -1, 0},         {0, NAN, 0}};
  for (const auto& each : cases) {
    slider.SetRange(0, 10, each.wanted, each.steps);
    EXPECT_EQ(slider.GetValue(), each.value) << each.wanted;
  }
  slider.SetMax(-5);
  EXPECT_EQ(slider.GetMinimum(), -5);
  EXPECT_EQ(slider.GetValue(), -5);
  slider.SetMinimum(20);
  EXPECT_EQ(slider.GetMax(), 20);

  slider.SetRange(0, 100, 0, 11);
  side.Press(content + Point{44, 15}).Move(content + Point{46, 15}).Move(content + Point{67, 300}).Release();
  Play();
  EXPECT_EQ(slider.GetValue(), 60);
  EXPECT_EQ(window.TakeNotes(), "0112!");
}
