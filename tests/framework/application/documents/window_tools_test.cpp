#include "framework/application/documents/window_tools.h"

#include <gtest/gtest.h>

#include "tests/support/scripted_application.h"

using desktop::Point;
using test_support::OpenWindow;

namespace {

struct WindowToolsTest : testing::Test {
  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  FWWindow& window = OpenWindow<FWWindow>(FWRect(100, 100, 200, 200), FWWindow::kOrdinary);
};

}  // namespace

TEST_F(WindowToolsTest, AWindowIsPickedByAClickAndNoneByAKeyOrTheEnd) {
  FWEventHandler nobody;
  side.Move({10, 10}).Click({150, 160});
  EXPECT_EQ(PickWindow(&nobody), &window);
  side.Stroke('A', "a");
  EXPECT_EQ(PickWindow(&nobody), nullptr);
  side.ClickCloseBox();
  EXPECT_EQ(PickWindow(&nobody), nullptr);
}

TEST_F(WindowToolsTest, AnOutlineIsDraggedAsFarAsTheMouseGoes) {
  FWRect rect(10, 20, 50, 60);
  FWPoint start;
  start.Set(15, 25);
  side.Press({15, 25}).Then([&] { DragOutline(&rect, start); }).Move({115, 45}).Move({25, 125}).Release();
  application.Run();
  EXPECT_EQ(rect, FWRect(20, 120, 60, 160));
}

TEST_F(WindowToolsTest, WindowsAreFoundByKindFromTheFront) {
  FWWindow& front = OpenWindow<FWWindow>(FWRect(300, 100, 400, 200), FWWindow::kOrdinary);
  FWWindow& popup = OpenWindow<FWWindow>(FWRect(10, 10, 50, 50), FWWindow::kPopup);
  EXPECT_EQ(FindWindowOfKind(FWWindow::kOrdinary), &front);
  EXPECT_EQ(FindLastWindowOfKind(FWWindow::kOrdinary), &window);
  EXPECT_EQ(FindWindowOfKind(FWWindow::kPopup), &popup);
  EXPECT_EQ(FindWindowOfKind(FWWindow::kModal), nullptr);
  EXPECT_TRUE(IsFrameworkWindow(popup.GetHWND()));
  EXPECT_FALSE(IsFrameworkWindow(desktop::kFrame));
}
