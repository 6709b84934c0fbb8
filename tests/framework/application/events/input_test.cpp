#include "framework/application/events/input.h"

#include <gtest/gtest.h>

#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"
#include "tests/support/display_scale.h"

namespace {

namespace keys = desktop::keys;
using desktop::MouseButton;

class Input : public testing::Test {
 protected:
  Input() { desktop::Begin(std::make_unique<desktop::ScriptedSide>(301, 200)); }
  ~Input() override { desktop::End(); }

  desktop::ScriptedSide& person() { return static_cast<desktop::ScriptedSide&>(*desktop::Get().native); }
  void Act() {
    while (!person().IsDone()) person().TakeStep();
    person().Sleep(10);  // input is not read more often
  }
};

TEST_F(Input, HeldKeysAreModifiers) {
  person().KeyDown(keys::kControl).KeyDown(keys::kShift);
  Act();
  EXPECT_EQ(FWGetModifiers(), 0x300);
  person().KeyDown(keys::kCapsLock);
  Act();
  EXPECT_EQ(FWGetModifiers(), 0x700);
  person().KeyUp(keys::kCapsLock).KeyUp(keys::kControl).KeyUp(keys::kShift);
  person().KeyDown(keys::kSpace).KeyDown(keys::kAlt).KeyDown(keys::kF1);
  Act();
  EXPECT_EQ(FWGetModifiers(), 0x1802);
  EXPECT_TRUE(FWIsKeyToggled(keys::kCapsLock));
}

TEST(Modifiers, BecomeThoseOfPlugIns) {
  EXPECT_EQ(ConvertMacModifiers(0x1200), 0x13);
  EXPECT_EQ(ConvertMacModifiers(0x0900), 0x0C);
  EXPECT_EQ(ConvertMacModifiers(0xE4FF), 0);
}

TEST_F(Input, KeysAreForOneThing) {
  const auto kindOf = [](int32_t key) {
    return std::string(IsOemVirtualKey(key), 'o') + std::string(IsDigitVirtualKey(key), 'd') +
           std::string(IsFunctionVirtualKey(key), 'f') + std::string(IsModifierVirtualKey(key), 'm');
  };
  std::string runs;  // where the kind changes
  for (int32_t key = 0; key < 256; ++key) {
    if (kindOf(key) != (key ? kindOf(key - 1) : "")) runs += std::to_string(key) + kindOf(key) + ' ';
  }
  EXPECT_EQ(runs, "16m 19 20m 21 32m 33 42o 43 48d 58 112f 124 186o 193 219o 229 230o 231 233o 246 ");
}

TEST_F(Input, TheRightButtonAsksForHelpToo) {
  person().Press({5, 5}, MouseButton::right);
  Act();
  EXPECT_TRUE(FWIsKeyPressed(keys::kF1));
  EXPECT_FALSE(FWIsKeyPressed(keys::kF1 + 1));
  EXPECT_EQ(FWGetModifiers(), 0);
}

TEST_F(Input, ALoopSeesTheMouseMoveUntilTheButtonIsUp) {
  person().Press({5, 5}).Move({30, 40}).Move({31, 42}).Release();
  person().TakeStep();
  std::vector<FWPoint> seen;
  while (FWStillDown()) {
    const FWPoint mouse = FWGetMouse();
    if (seen.empty() || !(seen.back() == mouse)) seen.push_back(mouse);
  }
  EXPECT_EQ(seen, (std::vector<FWPoint>{{5, 5}, {40, 30}, {42, 31}}));
}

TEST_F(Input, TheCursorIsBackWhenAllWhoHidItShowIt) {
  FWHideCursor();
  FWHideCursor();
  FWShowCursor();
  EXPECT_FALSE(person().isCursorShown);
  FWShowCursor();
  EXPECT_TRUE(person().isCursorShown);
}

TEST_F(Input, TimesAreSixtiethsOfASecond) {
  EXPECT_EQ(FWGetDoubleClickTicks(), 30);
  const double start = person().Milliseconds();
  FWDelay(6);
  EXPECT_EQ(person().Milliseconds() - start, 100);
}

TEST_F(Input, PointsFollowTheDisplayScale) {
  test_support::AtDisplayScale(2, [&] {
    person().Move({101, 51});
    Act();
    EXPECT_EQ(FWGetMouse(), (FWPoint{25, 50}));
    FWSetMouse({20, 10});
    EXPECT_EQ(person().mouse, (desktop::Point{20, 40}));
    EXPECT_EQ(FWDeviceToLocal({101, 51}, 10, 30), (FWPoint{-4, 41}));  // halves go up
    EXPECT_EQ(FWGetMainScreenBounds(), FWRect(0, 0, 150, 100));
  });
  test_support::AtDisplayScale(1.5, [] {
    EXPECT_EQ(FWScaleRect(FWRect(-3, 1, 10, 21)), (desktop::Rect{-4, 1, 15, 31}));
  });
}

}  // namespace
