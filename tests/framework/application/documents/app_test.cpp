#include "framework/application/documents/app.h"

#include <gtest/gtest.h>

#include "framework/application/windows/window.h"
#include "tests/support/scripted_application.h"

namespace keys = desktop::keys;

TEST(FWApp, GoesFromWindowToWindowWithCtrlTab) {
  test_support::ScriptedApplication application;
  struct Shy : FWWindow {
    Shy() : FWWindow(kOrdinary) {}
    bool CanBecomeFocus() override { return false; }
  };
  FWWindow* const windows[] = {new FWWindow(FWWindow::kOrdinary), new Shy, new FWWindow(FWWindow::kOrdinary)};
  for (FWWindow* const window : windows) {
    window->CreateInRect(nullptr, FWRect(10, 10, 100, 100));
    window->Select();
  }
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  dispatcher.SetFocusWindow(windows[2]);  // the front one
  application.side->KeyDown(keys::kControl)
      .Stroke(keys::kTab, "\t")
      .Then([&] { EXPECT_EQ(dispatcher.GetFocusWindow(), windows[0]); })
      .Stroke(keys::kTab, "\t")
      .Then([&] { EXPECT_EQ(dispatcher.GetFocusWindow(), windows[2]); })
      .KeyDown(keys::kShift)
      .Stroke(keys::kTab, "\t")
      .Then([&] { EXPECT_EQ(dispatcher.GetFocusWindow(), windows[0]); })
      .KeyUp(keys::kShift)
      .KeyUp(keys::kControl);
  application.Run();
}

TEST(FWApp, KnowsTheQuartersOfTheScreen) {
  test_support::ScriptedApplication application;  // 800 x 600
  const FWRect quarters[] = {
      {0, 0, 399, 299}, {400, 0, 800, 299}, {0, 300, 399, 600}, {400, 300, 800, 600}, {}};
  for (int32_t index = 0; index < 5; ++index) {
    FWRect rect;
    application.app->GetScreenQuadrant(index, &rect);
    EXPECT_EQ(rect, quarters[index]) << index;
  }
}
