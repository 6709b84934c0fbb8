#include <gtest/gtest.h>

#include "framework/application/windows/window.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
using test_support::OpenWindow;
using test_support::ScriptedApplication;

namespace {

struct TestWindow : FWWindow {
  using FWWindow::FWWindow;
  void ConstrainSize(FWPoint* size, bool /*isWidthFixed*/, bool isHeightFixed) override {
    if (isSquare && !isHeightFixed) size->v = size->h;
  }
  bool DoMouseDown(FWEvent& event) override {
    constexpr int32_t kSlop = 4;
    wasDragged = TrackDragThreshold(event.localPoint, &dragPoint, false, kSlop);
    return true;
  }

  bool isSquare = false;
  bool wasDragged = false;
  FWPoint dragPoint;
};

struct WindowMouseTest : testing::Test {
  ScriptedApplication application;
  TestWindow& window = OpenWindow<TestWindow>(FWRect(100, 100, 300, 250), FWWindow::kOrdinary);

  void Drag(const Point& from, const Point& to) {
    application.side->Press(from).Move(to).Release();
    application.Run();
  }
};

}  // namespace

TEST_F(WindowMouseTest, IsMovedByItsTitle) {
  Drag({200, 112}, {230, 162});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(130, 150, 330, 300));
  Drag({230, 162}, {230, -500});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(130, 150, 330, 300)) << "its title would be out of reach";
  Drag({230, 162}, {230, 2});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(130, 0, 330, 150)) << "not above the frame";
}

// The press lies near the top left corner. Each edge has a bit, and so has each corner.
TEST_F(WindowMouseTest, IsResizedByTheEdgesThatItAllows) {
  struct Case {
    uint32_t edges;
    FWRect expected;
  };
  for (const auto& [edges, expected] :
       {Case{0xFF, FWRect(80, 90, 300, 250)}, Case{0x0F, FWRect(80, 100, 300, 250)},
        Case{0x0A, FWRect(100, 90, 300, 250)}, Case{0x04, FWRect(100, 100, 300, 250)}}) {
    window.SetGrowable(true, nullptr, edges);
    Drag({101, 102}, {81, 92});
    EXPECT_EQ(window.GetBoundsInFrame(), expected) << edges;
    window.MoveTo(100, 100);
    window.SetSize(200, 150);
  }
}

TEST_F(WindowMouseTest, KeepsItsLimitsWhileItIsResized) {
  const FWRect limits(150, 100, 220, 180);
  window.SetGrowable(true, &limits);
  Drag({299, 200}, {500, 200});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(100, 100, 320, 250));
  Drag({101, 200}, {310, 200});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(170, 100, 320, 250)) << "the other edge stays";
  window.isSquare = true;
  Drag({319, 249}, {339, 240});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(170, 100, 340, 270));
}

TEST_F(WindowMouseTest, ClosesWhenItsBoxIsReleasedInside) {
  Drag({117, 113}, {160, 180});
  EXPECT_TRUE(FWWindow::IsLiveWindow(&window));
  window.SetHasCloseBox(false);
  Drag({117, 113}, {117, 113});
  EXPECT_TRUE(FWWindow::IsLiveWindow(&window));
  window.SetHasCloseBox(true);
  Drag({117, 113}, {117, 113});
  EXPECT_FALSE(FWWindow::IsLiveWindow(&window));
}

TEST_F(WindowMouseTest, ZoomsByItsBox) {
  window.SetGrowable(true);
  window.SetHasZoomBox(true);
  Drag({283, 113}, {284, 113});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(0, 0, 800, 600));
  Drag({783, 13}, {784, 13});
  EXPECT_EQ(window.GetBoundsInFrame(), FWRect(100, 100, 300, 250));
}

TEST_F(WindowMouseTest, TellsAClickFromADrag) {
  Drag({153, 175}, {157, 171});
  EXPECT_FALSE(window.wasDragged);
  Drag({153, 175}, {158, 175});
  EXPECT_TRUE(window.wasDragged);
  EXPECT_EQ(window.dragPoint.h, 55);
}
