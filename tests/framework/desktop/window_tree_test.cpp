#include "framework/desktop/window_tree.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>

namespace desktop {
namespace {

constexpr int32_t kWidth = 60, kHeight = 40;
const FWColor kGrey(255, 200, 200, 200);

// What shows at one pixel, found from the outermost window inwards.
uint32_t ColorAt(WindowTree& tree, WindowID parent, const Point& place, uint32_t background) {
  for (WindowID window = tree.Top(parent); window != kFrame; window = tree.NextBelow(window)) {
    if (!tree.IsShown(window)) continue;
    const Rect inside = tree.Inside(window);
    const Point inWindow = place - inside.TopLeft();
    if (inside.Contains(place)) {
      return ColorAt(tree, window, inWindow, tree.Pixels(window).Row<uint32_t>(inWindow.y)[inWindow.x]);
    }
    if (inside.GrownBy(1).Contains(place)) return std::bit_cast<uint32_t>(kFWBlack);
  }
  return background;
}

void Paint(ImageBuffer& picture, const Rect& area, uint32_t color) {
  const Rect part = area.CutTo(BoundsOf(picture));
  for (int32_t y = part.top; y < part.bottom && !part.IsEmpty(); ++y) {
    std::fill_n(picture.Row<uint32_t>(y) + part.left, part.Width(), color);
  }
}

// After any change, to bring the changed area up to date must give what all windows show together.
TEST(WindowTree, ComposesWhatAPainterOfSinglePixelsSees) {
  std::mt19937 random(7);
  const auto upTo = [&random](int32_t end) { return int32_t(random() % uint32_t(end)); };
  const auto anyRect = [&] {
    const int32_t left = upTo(70) - 10, top = upTo(50) - 10;
    return Rect{left, top, left + upTo(30), top + upTo(30)};
  };
  WindowTree tree;
  tree.ResizeFrame(kWidth, kHeight, kGrey);
  std::vector<WindowID> windows;
  for (int i = 0; i < 3000; ++i) {
    const WindowID window = windows.empty() ? kFrame : windows[size_t(upTo(int32_t(windows.size())))];
    switch (upTo(10)) {
      case 0:
        if (windows.size() > 15) break;
        windows.push_back(tree.Add(upTo(2) ? window : kFrame, anyRect(),
                                   {.background = std::bit_cast<FWColor>(uint32_t(random()))}));
        tree.Show(windows.back());
        break;
      case 1:
        tree.Remove(window);
        std::erase_if(windows, [&](WindowID other) { return !tree.Exists(other); });
        break;
      case 2:
        tree.Hide(window);
        break;
      case 3:
      case 4:
        tree.Show(window);
        break;
      case 5:
        tree.Raise(window);
        break;
      case 6:
        tree.PutBelow(window, tree.Top(tree.Parent(window)));
        break;
      case 7:
        tree.Place(window, anyRect());
        break;
      case 8:
        tree.Place(window, tree.Inside(window).MovedBy({upTo(5) - 2, upTo(5) - 2}));
        break;
      case 9: {
        const Rect area = anyRect();
        Paint(tree.Pixels(window), area, uint32_t(random()));
        tree.Changed(window, area);
      }
    }
    tree.Compose();
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        ASSERT_EQ(tree.FramePicture().Row<uint32_t>(y)[x],
                  ColorAt(tree, kFrame, {x, y}, std::bit_cast<uint32_t>(kGrey)))
            << "at " << x << ", " << y << " after change " << i;
      }
    }
  }
}

TEST(WindowTree, DrawsOnlyWhatChanged) {
  WindowTree tree;
  tree.ResizeFrame(kWidth, kHeight, kGrey);
  const WindowID window = tree.Add(kFrame, {10, 10, 30, 30}, {});
  EXPECT_EQ(tree.Compose(), (Rect{0, 0, kWidth, kHeight}));
  tree.Changed(window, {0, 0, 5, 5});
  EXPECT_TRUE(tree.Compose().IsEmpty()) << "a hidden window shows nothing";
  tree.Show(window);
  EXPECT_EQ(tree.Compose(), (Rect{9, 9, 31, 31}));
  tree.Changed(window, {15, 15, 50, 18});
  EXPECT_EQ(tree.Compose(), (Rect{25, 25, 30, 28}));
  EXPECT_TRUE(tree.Compose().IsEmpty());
}

TEST(WindowTree, AGrowingWindowKeepsItsPictureAndAsksForTheRest) {
  WindowTree tree;
  std::vector<WindowID> resized;
  tree.onResized = [&](WindowID window) { resized.push_back(window); };
  const WindowID window = tree.Add(kFrame, {0, 0, 10, 10}, {.background = kGrey});
  tree.Show(window);
  EXPECT_EQ(tree.FindInvalid(), window);
  EXPECT_EQ(tree.TakeInvalid(window), (Rect{0, 0, 10, 10}));
  tree.Pixels(window).Fill(kFWYellow);
  resized.clear();

  tree.Place(window, {5, 5, 15, 15});
  EXPECT_EQ(tree.FindInvalid(), kFrame);
  EXPECT_TRUE(resized.empty());
  tree.Place(window, {5, 5, 17, 15});
  EXPECT_EQ(tree.TakeInvalid(window), (Rect{10, 0, 12, 10}));
  EXPECT_EQ(resized, std::vector{window});
  const uint32_t* row = tree.Pixels(window).Row<uint32_t>(9);
  EXPECT_EQ(row[9], std::bit_cast<uint32_t>(kFWYellow));
  EXPECT_EQ(row[10], std::bit_cast<uint32_t>(kGrey));
}

TEST(WindowTree, WindowsOfImpossibleSizesHaveNoPicture) {
  WindowTree tree;
  tree.ResizeFrame(kWidth, kHeight, kGrey);
  for (const Rect& inside : {Rect{10, 10, 5, 5}, Rect{0, 0, 40000, 40000}, Rect{0, 0, 0, 10}}) {
    const WindowID window = tree.Add(kFrame, inside, {});
    tree.Show(window);
    tree.Compose();
    EXPECT_FALSE(tree.Pixels(window).HasBitmap());
    tree.Remove(window);
  }
}

TEST(WindowTree, AnOutlineLeavesNoTrace) {
  WindowTree tree;
  tree.ResizeFrame(kWidth, kHeight, kGrey);
  tree.Compose();
  const auto isGrey = [&tree](int32_t x, int32_t y) {
    return tree.FramePicture().Row<uint32_t>(y)[x] == std::bit_cast<uint32_t>(kGrey);
  };
  tree.SetOutline(Rect{10, 10, 20, 20});
  tree.Compose();
  EXPECT_FALSE(isGrey(10, 10));
  EXPECT_FALSE(isGrey(19, 19));
  EXPECT_TRUE(isGrey(12, 12));
  tree.SetOutline(Rect{12, 12, 30, 30});
  tree.Compose();
  EXPECT_TRUE(isGrey(10, 10));
  tree.SetOutline({});
  tree.Compose();
  EXPECT_TRUE(isGrey(12, 12));
}

}  // namespace
}  // namespace desktop
