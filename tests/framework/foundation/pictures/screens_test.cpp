#include "framework/foundation/pictures/screens.h"

#include <gtest/gtest.h>

#include "framework/foundation/text/desktop_hooks.h"

namespace {

// Two screens side by side, the main one to the right.
class Screens : public testing::Test {
 protected:
  Screens() {
    fwDesktop.mainScreen = []() -> const FWScreenInfo* { return &left; };
  }
  ~Screens() override { fwDesktop = before; }

  static constexpr auto kNoScreens = []() -> const FWScreenInfo* { return nullptr; };
  inline static const FWScreenInfo right = {.usableBounds = {100, 0, 300, 100}, .isMain = true};
  inline static const FWScreenInfo left = {.next = &right, .usableBounds = {0, 0, 100, 100}};

 private:
  const FWDesktopHooks before = fwDesktop;
};

TEST_F(Screens, AreFoundByPoint) {
  EXPECT_EQ(FWFindMainScreen(), &right);
  EXPECT_EQ(FWGetScreenAt({.v = 50, .h = 150}), &right);
  EXPECT_EQ(FWGetScreenAt({.v = 50, .h = 100}), nullptr);  // on the edge

  const struct {
    int16_t h, v;
    const FWScreenInfo* nearest;
  } cases[] = {
      {150, 50, &right},  // inside
      {50, -10, &left},   // above
      {50, 130, &left},   // below
      {-10, 50, &left},   // to the left of both
      {400, 150, &left},  // below on the right: equally far, the first one
      {400, 50, &right},  // on the right of all: the main one
  };
  for (const auto& [h, v, nearest] : cases) {
    EXPECT_EQ(FWGetNearestScreen({.v = v, .h = h}), nearest) << h << ", " << v;
  }
}

TEST_F(Screens, AreFoundByRectangle) {
  EXPECT_EQ(FWGetBestScreen(FWRect(90, 10, 110, 20)), &left);  // half on each
  EXPECT_EQ(FWGetBestScreen(FWRect(90, 10, 111, 20)), &right);
  EXPECT_EQ(FWGetBestScreen(FWRect(500, 0, 600, 10)), &left);  // on none

  EXPECT_EQ(FWGetRectVisibility(FWRect(90, 10, 110, 20)), FWVisibility::full);
  EXPECT_EQ(FWGetRectVisibility(FWRect(290, 10, 310, 20)), FWVisibility::partial);
  EXPECT_EQ(FWGetRectVisibility(FWRect(300, 10, 310, 20)), FWVisibility::none);

  FWRect desktop;
  FWGetDesktopBounds(&desktop);
  EXPECT_EQ(desktop, FWRect(0, 0, 300, 100));
}

TEST_F(Screens, CanBeMissing) {
  fwDesktop.mainScreen = kNoScreens;
  EXPECT_EQ(FWGetNearestScreen({}), nullptr);
  EXPECT_EQ(FWGetBestScreen(FWRect(0, 0, 1, 1)), nullptr);
  EXPECT_EQ(FWGetRectVisibility(FWRect(0, 0, 1, 1)), FWVisibility::none);
  FWRect desktop(1, 2, 3, 4);
  FWGetDesktopBounds(&desktop);
  EXPECT_EQ(desktop, FWRect());
}

TEST(DisplayScale, NeverDropsBelowOne) {
  FWSetDisplayScale(0.5f);
  EXPECT_EQ(FWGetDisplayScale(), 1);
  FWSetDisplayScale(1.25f);
  EXPECT_EQ(FWGetDisplayScale(), 1.25f);
  FWSetDisplayScale(1);
  EXPECT_EQ(FWGetDisplayScale(), 1.25f);
}

}  // namespace
