#include "framework/desktop/message_queue.h"

#include <gtest/gtest.h>

#include <ctime>
#include <thread>

#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"

namespace desktop {
namespace {

using Kind = Message::Kind;

struct MessageQueueTest : testing::Test {
  MessageQueueTest() { side.ShowFrame(false); }

  WindowID AddWindow(const Rect& inside) {
    const WindowID window = windows.Add(kFrame, inside, {});
    windows.Show(window);
    windows.Validate(window);
    return window;
  }
  Message Wait() {
    Message message;
    messages.Next(message, true);
    return message;
  }
  std::vector<Kind> Poll() {  // all that is there
    std::vector<Kind> kinds;
    Message message;
    while (messages.Next(message, false)) {
      kinds.push_back(message.kind);
      if (message.kind == Kind::repaint) windows.Validate(message.window);
    }
    return kinds;
  }

  Desktop desktop{std::make_unique<ScriptedSide>(400, 300)};
  ScriptedSide& side = static_cast<ScriptedSide&>(*desktop.native);
  WindowTree& windows = desktop.windows;
  MessageQueue& messages = desktop.messages;
};

TEST_F(MessageQueueTest, WhatAPersonDoesComesBeforeRepaintsAndTimers) {
  const WindowID window = AddWindow({10, 10, 100, 100});
  messages.StartTimer(7, 10);
  side.Sleep(1000);
  windows.Invalidate(window, {0, 0, 5, 5});
  side.Click({20, 20}).TakeStep();
  side.TakeStep();
  messages.PostQuit();
  messages.Post({.kind = Kind::closeFrame});
  EXPECT_EQ(Poll(), (std::vector{Kind::closeFrame, Kind::quit, Kind::mouseDown, Kind::mouseUp, Kind::repaint,
                                 Kind::timer}));
}

TEST_F(MessageQueueTest, LateTimersSendOnceAndCountFromThen) {
  messages.StartTimer(1, 100);
  side.Sleep(950);
  EXPECT_EQ(Poll(), std::vector{Kind::timer});
  side.Sleep(99);
  EXPECT_TRUE(Poll().empty());
  EXPECT_EQ(Wait().number, 1);
  EXPECT_DOUBLE_EQ(side.Milliseconds(), 1050);
}

TEST_F(MessageQueueTest, TimersShareTheTimeThatTheyDoNotHave) {
  messages.StartTimer(1, 10);
  messages.StartTimer(2, 10);
  std::vector<int32_t> fired;
  for (int i = 0; i < 4; ++i) {
    side.Sleep(50);  // each takes longer than both periods
    fired.push_back(Wait().number);
  }
  EXPECT_EQ(fired, (std::vector{1, 2, 1, 2}));
}

TEST_F(MessageQueueTest, SuspendedTimersWait) {
  messages.StartTimer(1, 10);
  messages.SuspendTimers(true);
  side.Sleep(100);
  EXPECT_TRUE(Poll().empty());
  messages.SuspendTimers(false);
  EXPECT_EQ(Poll(), std::vector{Kind::timer});
}

TEST_F(MessageQueueTest, InputGoesToTheWindowItConcernsWhenItIsTaken) {
  const WindowID lower = AddWindow({10, 10, 100, 100});
  const WindowID upper = AddWindow({50, 50, 150, 150});
  const WindowID inner = windows.Add(upper, {5, 5, 20, 20}, {.hasBorder = false});
  windows.Show(inner);
  windows.Validate(inner);

  side.Click({60, 60}).Stroke('A', "a").Move({70, 70}).Move({49, 49}).Move({300, 200});
  Message message = Wait();
  EXPECT_EQ(message.window, inner);
  EXPECT_EQ(message.inWindow, (Point{5, 5}));
  windows.Raise(lower);
  message = Wait();
  EXPECT_EQ(message.window, lower);
  EXPECT_EQ(message.inWindow, (Point{50, 50}));
  EXPECT_EQ(Wait().window, kFrame) << "the program knows who is typed into";
  windows.Remove(lower);
  EXPECT_EQ(Wait().window, kFrame);
  EXPECT_EQ(Wait().window, upper);
  message = Wait();
  EXPECT_EQ(message.window, upper) << "the border belongs to the window";
  EXPECT_EQ(message.inWindow, (Point{-1, -1}));
  EXPECT_EQ(Wait().window, kFrame);
}

TEST_F(MessageQueueTest, OnlyTheNewestOfSeveralMovesArrives) {
  side.Move({1, 1}).Move({2, 2}).Press({3, 3}).Move({4, 4}).Move({5, 5});
  while (!side.IsDone()) side.TakeStep();
  EXPECT_EQ(Wait().inFrame, (Point{2, 2}));
  EXPECT_EQ(Wait().kind, Kind::mouseDown);
  EXPECT_EQ(Wait().inFrame, (Point{5, 5}));
  side.Move({5, 5}).TakeStep();
  EXPECT_TRUE(Poll().empty()) << "it did not move";
}

TEST_F(MessageQueueTest, LoopsThatOnlyAskSeeTheMouseMoveAndTheButtonGoUp) {
  side.Press({10, 10}).PassTime(40).Move({20, 10}).PassTime(40).Release().KeyDown(keys::kShift);
  EXPECT_EQ(Wait().kind, Kind::mouseDown);
  std::vector<int32_t> places;
  while (messages.IsButtonDown(MouseButton::left)) {
    if (const int32_t x = messages.Mouse().x; places.empty() || places.back() != x) places.push_back(x);
  }
  EXPECT_EQ(places, (std::vector{10, 20}));
  EXPECT_DOUBLE_EQ(side.Milliseconds(), 80);
  EXPECT_FALSE(messages.IsKeyDown(keys::kShift)) << "to ask once lets no time pass";
  EXPECT_EQ(Wait().kind, Kind::mouseMoved);
  EXPECT_EQ(Wait().kind, Kind::mouseUp);
  EXPECT_EQ(Wait().kind, Kind::keyDown);
  EXPECT_TRUE(messages.IsKeyDown(keys::kShift));
}

TEST_F(MessageQueueTest, WhatWasDrawnIsShownBeforeAWaitAndElseAtMostSixtyTimesASecond) {
  const WindowID window = AddWindow({10, 10, 100, 100});
  Poll();
  const int32_t before = side.presentations;
  for (int i = 0; i < 1000; ++i) {  // a second of work
    windows.Changed(window, {0, 0, 5, 5});
    side.Sleep(1);
    Poll();
  }
  EXPECT_NEAR(side.presentations - before, 60, 2);

  windows.Pixels(window).Fill(kFWYellow);
  windows.Changed(window, {0, 0, 90, 90});
  side.Then([&] { EXPECT_EQ(side.Screen().Row<uint32_t>(50)[50], 0xFFFFFF00); }).Click({0, 0});
  Wait();
}

TEST_F(MessageQueueTest, AProgramThatWouldWaitForEverIsToldSo) {
  EXPECT_THROW(Wait(), std::logic_error);
  messages.StartTimer(1, 10);
  EXPECT_THROW(for (;;) Wait(), std::logic_error);
  EXPECT_GT(side.Milliseconds(), 599'000);
}

TEST(SilentSide, SleepsUntilAnotherThreadWakesIt) {
  Desktop desktop(MakeSilentSide());
  Message message;
  EXPECT_FALSE(desktop.messages.Next(message, false));
  std::jthread other([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    desktop.messages.PostWake();
  });
  const std::clock_t before = std::clock();
  EXPECT_TRUE(desktop.messages.Next(message, true));
  EXPECT_EQ(message.kind, Kind::wake);
  EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 50);
  EXPECT_FALSE(desktop.messages.Next(message, false));
}

}  // namespace
}  // namespace desktop
