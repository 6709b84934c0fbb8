#include <gtest/gtest.h>

#include "framework/application/events/input.h"
#include "framework/application/windows/app_state.h"
#include "framework/application/windows/window.h"
#include "tests/support/display_scale.h"
#include "tests/support/scripted_application.h"

using test_support::OpenWindow;
using test_support::ScriptedApplication;

namespace {

FWPoint PointAt(int32_t h, int32_t v) {
  FWPoint point;
  point.Set(h, v);
  return point;
}

void CheckPlaces() {
  const ScriptedApplication application;
  FWWindow& window = OpenWindow<FWWindow>(FWRect(10, 20, 200, 100), FWWindow::kOrdinary);
  for (int32_t i = -60; i < 400; i += 7) {
    window.MoveTo(i, 2 * i);
    window.SetSize(100 + i, 300 - i / 2);
    const FWRect expected(i, 2 * i, 100 + 2 * i, 300 - i / 2 + 2 * i);
    ASSERT_EQ(window.GetBoundsInFrame(), expected) << i;

    FWPoint point = PointAt(i, 50);
    window.LocalToGlobal(&point);
    window.GlobalToLocal(&point);
    ASSERT_NEAR(point.h, i, 1);
  }
}

}  // namespace

TEST(WindowPlace, ContentLiesInsideOfTheFrame) {
  const ScriptedApplication application;
  const FWWindow& window = OpenWindow<FWWindow>(FWRect(10, 20, 316, 248), FWWindow::kOrdinary);
  EXPECT_EQ(window.GetClientBounds(), FWRect(0, 0, 306, 228));
  EXPECT_EQ(window.GetContentRect(), FWRect(0, 0, 300, 200));
  FWPoint point = PointAt(0, 0);
  window.LocalToGlobal(&point);
  EXPECT_EQ(point, PointAt(13, 45));
}

TEST(WindowPlace, StaysWhereItIsPutAtEveryDisplayScale) {
  for (const float scale : {1.0f, 1.25f, 4 / 3.0f, 1.4814815f, 1.5f, 2.0f}) {
    test_support::AtDisplayScale(scale, CheckPlaces);
  }
}

TEST(WindowPlace, OrdinaryWindowsStayBelowDialogs) {
  const ScriptedApplication application;
  const FWRect rect(50, 50, 250, 200);
  FWWindow& first = OpenWindow<FWWindow>(rect, FWWindow::kOrdinary);
  FWWindow& second = OpenWindow<FWWindow>(rect, FWWindow::kOrdinary);
  FWWindow& dialog = OpenWindow<FWWindow>(rect, FWWindow::kModal);
  first.Select();
  EXPECT_EQ(GetFrontWindow(), &dialog);
  EXPECT_EQ(dialog.GetNextWindowBelow(), &first);
  EXPECT_EQ(first.GetNextWindowBelow(), &second);
  dialog.Hide();
  second.Select();
  EXPECT_EQ(GetFrontWindow(), &second);
}

TEST(WindowPlace, FrameTakesThePlaceOfTheMainWindow) {
  const ScriptedApplication application;
  FWWindow& window = OpenWindow<FWWindow>(FWRect(50, 50, 690, 530), FWWindow::kOrdinary);
  GetWin32AppState().FitFrameToWindow(&window);
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(0, 0, 640, 480));
  EXPECT_EQ(application.side->FrameInside(), (desktop::Rect{50, 50, 690, 530}));
  EXPECT_TRUE(application.side->IsFrameShown());
}

TEST(WindowPlace, ZoomingTwiceComesBack) {
  const ScriptedApplication application;
  const FWRect rect(50, 60, 250, 200);
  FWWindow& window = OpenWindow<FWWindow>(rect, FWWindow::kOrdinary);
  EXPECT_FALSE(window.Zoom()) << "only what can grow is zoomed";
  window.SetGrowable(true);
  window.Zoom();
  EXPECT_EQ(window.GetBoundsInFrame(), FWGetMainScreenBounds());
  window.Zoom();
  EXPECT_EQ(window.GetBoundsInFrame(), rect);
}
