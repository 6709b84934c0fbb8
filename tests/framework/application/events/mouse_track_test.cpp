#include "framework/application/events/mouse_track.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "framework/application/events/idle.h"
#include "framework/application/events/tracking_object.h"
#include "framework/application/windows/window.h"
#include "tests/support/scripted_application.h"

namespace {

struct Tracker : MouseTrack {
  void TrackBegin() override { log += "begin "; }
  void TrackMove() override {
    log += std::to_string(mouse.h - tracked.h) + "," + std::to_string(mouse.v - tracked.v) + " ";
    if (action) action();
  }
  void TrackStill() override { hasRested = true; }
  void TrackEnd() override { log += "end"; }

  std::string log;
  bool hasRested = false;
  std::function<void()> action;
};

struct MouseTrackTest : testing::Test {
  MouseTrackTest() {
    window = new FWWindow(FWWindow::kPopup);
    window->CreateInRect(nullptr, {100, 100, 200, 200});
    window->SetFrameOffsetH(0);
    window->SetFrameOffsetV(0);
    window->Show();
  }

  // The button is down at (10, 10) in the window.
  void Press() {
    side->Press({110, 110});
    desktop::Message message;
    while (message.kind != desktop::Message::Kind::mouseDown) {
      desktop::Get().messages.Next(message, true);
      desktop::Get().windows.Validate(message.window);
    }
    tracker.Begin(window, {10, 10});
  }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide* const side = application.side;
  FWWindow* window;
  Tracker tracker;
};

TEST_F(MouseTrackTest, FollowsTheMouseFromThePressToTheRelease) {
  Press();
  side->Move({115, 110}).Move({115, 117}).Release();
  EXPECT_TRUE(tracker.Track());
  EXPECT_EQ(tracker.log, "begin 5,0 0,7 end");
}

TEST_F(MouseTrackTest, SeesOnlyTheMotionItAsksFor) {
  tracker.SetConstraint(false, MouseTrack::kHorizontal);
  Press();
  side->Move({110, 150}).Move({112, 130}).Release();
  EXPECT_TRUE(tracker.Track());
  EXPECT_EQ(tracker.log, "begin 2,0 end");
}

TEST_F(MouseTrackTest, TellsWhenTheMouseRestedForTheDelay) {
  tracker.SetConstraint(false, MouseTrack::kHorizontal);
  tracker.SetStillDelay(60);
  Press();
  side->PassTime(900).Move({110, 150}).PassTime(900).Move({110, 151}).Release().Move({110, 152});
  EXPECT_FALSE(tracker.Track());
  EXPECT_FALSE(tracker.hasRested);
  Press();
  side->Move({110, 150}).PassTime(1100).Release();
  EXPECT_FALSE(tracker.Track());
  EXPECT_TRUE(tracker.hasRested) << "though it does not lie where the drag is held";
}

TEST_F(MouseTrackTest, GoesOnFromTheOtherEdgeOfTheScreen) {
  tracker.SetConstraint(true, MouseTrack::kFree);
  Press();
  side->Move({5, 110}).Move({0, 110}).Then([&] { EXPECT_EQ(side->mouse, (desktop::Point{798, 110})); });
  side->Move({790, 110}).Move({790, 599}).Move({790, 11}).Release();
  tracker.Track();
  EXPECT_EQ(tracker.log, "begin -105,0 -1,0 -8,0 0,1 0,10 end");
}

TEST_F(MouseTrackTest, AnObjectIsDraggedWithoutEndInItsBounds) {
  struct : TrackingObject {
    void TrackMove() override { way += mouse.h - tracked.h; }
    int32_t way = 0;
  } object;
  EXPECT_FALSE(object.Track()) << "it has no window";
  object.SetConstraint(true, MouseTrack::kHorizontal);
  object.SetBounds({100, 100, 200, 200});
  Press();
  object.Start(window, {10, 10});
  for (int32_t round = 0; round < 3; ++round) side->Move({198, 110}).Move({199, 110});
  side->Then([&] { EXPECT_FALSE(side->isCursorShown); }).Release();
  EXPECT_TRUE(object.Track());
  EXPECT_GT(object.way, 200);
  EXPECT_EQ(side->mouse, (desktop::Point{110, 110}));
  EXPECT_TRUE(side->isCursorShown);

  object.SetConstraint(false, MouseTrack::kFree);
  Press();
  object.Start(window, {10, 10});
  side->Move({150, 110}).Release();
  EXPECT_TRUE(object.Track());
  EXPECT_EQ(side->mouse, (desktop::Point{150, 110}));
}

TEST_F(MouseTrackTest, EndsWithItsWindow) {
  tracker.action = [this] { delete window; };
  Press();
  side->Move({115, 110});
  EXPECT_TRUE(tracker.Track());
  EXPECT_EQ(tracker.log, "begin 5,0 ");
  EXPECT_EQ(tracker.TrackStep(), MouseTrack::kReleased);
  int32_t h, v;
  EXPECT_FALSE(TrackMouseStillDown(window, &h, &v));
}

TEST_F(MouseTrackTest, StepsAreForLoopsOfTheCaller) {
  Press();
  side->Move({115, 110}).Release();
  std::vector<MouseTrack::Step> steps;
  while (steps.empty() || steps.back() != MouseTrack::kReleased) {
    if (const auto step = tracker.TrackStep(); steps.empty() || steps.back() != step) steps.push_back(step);
  }
  EXPECT_EQ(steps, (std::vector{MouseTrack::kNotMoved, MouseTrack::kMoved, MouseTrack::kReleased}));
  EXPECT_EQ(tracker.log, "begin end");
}

TEST_F(MouseTrackTest, OthersAreToldWhereItWent) {
  struct Idler : FWIdleProcess {
    void DoIdle() override { ++count; }
    int count = 0;
  } idler;
  idler.StartIdling();
  Press();
  ResetTrackMouse();
  int32_t h = 0, v = 0;
  EXPECT_TRUE(TrackMouseStillDown(window, &h, &v));
  EXPECT_EQ(h, 10);
  EXPECT_EQ(idler.count, 0);
  side->PassTime(100).Move({115, 110}).Release();
  EXPECT_TRUE(TrackMouseStillDown(window, &h, &v));
  EXPECT_EQ(h, 15);
  EXPECT_GT(idler.count, 10);
  EXPECT_FALSE(TrackMouseStillDown(window, &h, &v));
}

}  // namespace
