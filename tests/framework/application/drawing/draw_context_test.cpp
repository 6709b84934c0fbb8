#include <gtest/gtest.h>

#include <bit>
#include <functional>
#include <random>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/views/view.h"
#include "framework/application/windows/window.h"
#include "tests/support/display_scale.h"
#include "tests/support/scripted_application.h"

using test_support::ScriptedApplication;

namespace {

constexpr FWColor kBlue(255, 60, 90, 200);
const FWRect kEverywhere(-30000, -30000, 30000, 30000);

FWPoint At(int32_t h, int32_t v) {
  FWPoint point;
  point.Set(h, v);
  return point;
}

ImageBuffer& PixelsOf(const FWWindow& window) { return desktop::Get().windows.Pixels(window.GetHWND()); }
uint32_t PixelAt(const ImageBuffer& picture, int32_t x, int32_t y) { return picture.Row<uint32_t>(y)[x]; }

// Draws stripes and blocks that tell every pixel of a document apart, as far as it was scrolled.
struct ScrolledWindow : FWWindow {
  ScrolledWindow() : FWWindow(kOrdinary) {}

  static ScrolledWindow* Open() {
    auto* const window = new ScrolledWindow;  // the application owns it
    window->CreateInRect(nullptr, FWRect(10, 20, 76, 108));
    window->Show();
    window->Update();
    return window;
  }

  bool Draw(FWDrawContext& context) override {
    for (int32_t v = 0; v < 60; ++v) {
      for (int32_t h = 0; h < 60; ++h) {
        const auto shade = uint8_t((h + scrolled.h) * 7 + (v + scrolled.v) * 13);
        context.FillRectWithColor(FWRect(h, v, h + 1, v + 1), FWColor(255, shade, uint8_t(shade * 5), 9));
      }
    }
    return true;
  }

  std::vector<uint8_t> Bytes() const {
    const ImageBuffer& pixels = PixelsOf(*this);
    return {pixels.GetBaseAddress(), pixels.GetBaseAddress() + pixels.GetRowBytes() * pixels.GetHeight()};
  }

  FWPoint scrolled;
};

struct DrawContextTest : testing::Test {
  ScriptedApplication application;
  ScrolledWindow* const window = ScrolledWindow::Open();
};

}  // namespace

TEST_F(DrawContextTest, BeginsWithDefaults) {
  FWDrawContext context(window);
  EXPECT_EQ(context.GetClip(), kEverywhere);
  EXPECT_EQ(context.GetPenMode(), FWDrawContext::kCopy);
  EXPECT_EQ(context.GetPenLocation(), At(0, 0));
  EXPECT_EQ(context.GetFont(), window->GetFont());
  EXPECT_EQ(context.SetForeColor(FWColor(128, 1, 2, 3)), FWColor(0, 0, 0, 0));
  EXPECT_EQ(context.GetForeColor(), FWColor(0, 1, 2, 3));
  context.SetPenMode(FWDrawContext::kInvert);
  context.SetPenMode(2);
  EXPECT_EQ(context.GetPenMode(), FWDrawContext::kInvert);
  const FWRect clip(1, 2, 3, 4);
  {
    const FWClipSaver saver(context, &clip);
    EXPECT_EQ(context.GetClip(), clip);
  }
  EXPECT_EQ(context.SetClip(nullptr), kEverywhere);
}

TEST_F(DrawContextTest, CountsFromTheContentOfWindowsAndTheBoundsOfPictures) {
  FWDrawContext context(window);
  context.DrawPixel(10, 20);
  EXPECT_EQ(PixelAt(PixelsOf(*window), 13, 45), 0xFF000000);
  EXPECT_EQ(context.GetPenLocation(), At(10, 20));

  ImageBuffer picture(FWRect(50, 100, 150, 200));
  picture.GetDrawContext().DrawPixel(50, 100);
  EXPECT_EQ(PixelAt(picture, 0, 0), 0xFF000000);
}

TEST_F(DrawContextTest, CountsFromTheParentOfAView) {
  auto* const parent = new FWView;
  auto* const view = new FWView;
  parent->SetLocation(At(7, 4));
  parent->AddLastChild(view);
  view->SetWindow(window);
  FWDrawContext context(view);
  context.DrawPixel(1, 2);
  EXPECT_EQ(PixelAt(PixelsOf(*window), 3 + 7 + 1, 25 + 4 + 2), 0xFF000000);
  parent->DeleteChildren();
  delete parent;
}

// As the views of other libraries have one inside a window: points count from the content around it.
TEST_F(DrawContextTest, DrawsInABareWindowWhereItsParentWould) {
  desktop::WindowTree& windows = desktop::Get().windows;
  const desktop::WindowID bare = windows.Add(window->GetHWND(), {13, 30, 33, 50}, {.hasBorder = false});
  FWDrawContext context;
  context.ReleasePlatformDC();
  context.AttachPlatformDC(std::make_unique<CWin32DCStuff>(bare));
  context.EraseRect(nullptr);
  const uint32_t background = PixelAt(windows.Pixels(bare), 1, 2);
  context.PaintRect(FWRect(0, 0, 11, 7));
  EXPECT_EQ(PixelAt(windows.Pixels(bare), 0, 1), 0xFF000000);
  EXPECT_EQ(PixelAt(windows.Pixels(bare), 1, 1), background);
  EXPECT_EQ(PixelAt(windows.Pixels(bare), 0, 2), background);

  windows.Remove(bare);
  context.PaintRect(FWRect(0, 0, 60, 60));  // nowhere
}

TEST_F(DrawContextTest, ScalesWithTheDisplay) {
  test_support::AtDisplayScale(1.5, [] {
    const ScriptedApplication application;
    FWDrawContext context(ScrolledWindow::Open());
    context.DrawPixel(10, 20);
    EXPECT_EQ(PixelAt(PixelsOf(*context.GetWindow()), 19, 67), 0xFF000000);
  });
  test_support::AtDisplayScale(2, [] {
    const ScriptedApplication application;
    FWDrawContext context(ScrolledWindow::Open());
    context.FillRectWithColor(FWRect(0, 0, 60, 60), kFWWhite);
    context.LineTo(10, 0);
    for (int32_t y = 50; y < 170; ++y) {
      for (int32_t x = 6; x < 126; ++x) {
        const bool isOnLine = y < 52 && x < 6 + 22;
        EXPECT_EQ(PixelAt(PixelsOf(*context.GetWindow()), x, y), isOnLine ? 0xFF000000 : ~0u);
      }
    }
    context.PaintOval(FWRect(20, 20, 40, 40));
    const auto isBlack = [&](int32_t x, int32_t y) {  // from the content's corner
      return PixelAt(PixelsOf(*context.GetWindow()), 6 + x, 50 + y) == 0xFF000000;
    };
    EXPECT_TRUE(isBlack(60, 40) && isBlack(79, 60) && isBlack(60, 79) && isBlack(40, 60));
    EXPECT_FALSE(isBlack(60, 39) || isBlack(80, 60) || isBlack(41, 41));
  });
}

// A picture of the window's content, drawn apart, is the same.
TEST_F(DrawContextTest, DrawsAlikeInWindowsAndPictures) {
  const auto draw = [](FWDrawContext& context) {
    context.SetBackColor(kBlue);
    context.EraseRect(nullptr);
    context.DrawRaisedBevel(FWRect(1, 1, 40, 20), &kBlue);
    context.DrawSunkenBevel(FWRect(3, 22, 50, 50), true);
    context.FrameCircle(20, 30, 9);
    context.PaintOval(FWRect(30, 5, 58, 33));
    context.SetPenMode(FWDrawContext::kInvert);
    context.DrawPolygon({At(5, 5), At(50, 9), At(25, 44)}, true);
    context.FrameRect(FWRect(8, 8, 33, 44));
    context.MoveTo(3, 50);
    context.LineTo(55, 2);
    context.BlendRect(FWRect(10, 10, 30, 50), 0.3, kFWYellow, &kBlue);
    context.HiliteRect(FWRect(20, 20, 60, 60), kBlue, kFWWhite);
  };
  FWDrawContext inWindow(window);
  draw(inWindow);
  ImageBuffer picture(FWRect(0, 0, 60, 60)), captured(FWRect(0, 0, 60, 60));
  draw(picture.GetDrawContext());
  inWindow.CaptureImage(captured, FWRect(0, 0, 60, 60));
  for (int32_t y = 0; y < 60; ++y) {
    for (int32_t x = 0; x < 60; ++x) {
      ASSERT_EQ(PixelAt(captured, x, y), PixelAt(picture, x, y)) << x << ", " << y;
    }
  }
}

TEST_F(DrawContextTest, SwapsAndTintsColors) {
  ImageBuffer picture(FWRect(0, 0, 5, 1));
  FWDrawContext& context = picture.GetDrawContext();
  const auto set = [&](std::initializer_list<uint32_t> colors) {
    std::copy(colors.begin(), colors.end(), picture.Row<uint32_t>(0));
  };
  const auto get = [&] {
    return std::vector<uint32_t>(picture.Row<uint32_t>(0), picture.Row<uint32_t>(0) + 5);
  };
  const FWRect all(0, 0, 5, 1);

  set({0xFFFFFFFF, 0xFFF5F5F5, 0xFFF4F5F5, 0xFF3C5AC8, 0xFF465AC8});
  context.HiliteRect(all, kBlue, kFWWhite);
  EXPECT_EQ(get(), (std::vector<uint32_t>{0xFF3C5AC8, 0xFF3C5AC8, 0xFFF4F5F5, 0xFFFFFFFF, 0xFFFFFFFF}));

  set({0xFFFFFFFF, 0xFF000000, 0xFF102030, 0xFF3C5AC8, 0xFF000000});
  context.HiliteRect(all, kFWWhite, kFWBlack);  // complements invert
  EXPECT_EQ(get(), (std::vector<uint32_t>{0xFF000000, 0xFFFFFFFF, 0xFFEFDFCF, 0xFFC3A537, 0xFFFFFFFF}));

  set({0xFFFFFFFF, 0xFF000000, 0xFF112131, 0xFF3C5AC8, 0xFF4750C8});
  context.BlendRect(all, 0.5, kFWBlack, &kBlue);
  EXPECT_EQ(get(), (std::vector<uint32_t>{0xFF808080, 0xFF000000, 0xFF091119, 0xFF3C5AC8, 0xFF242864}));
}

TEST_F(DrawContextTest, TilesFromAnyPhase) {
  ImageBuffer tile(FWRect(10, 10, 17, 15));
  for (int32_t i = 0; i < 35; ++i) tile.Row<uint32_t>(i / 7)[i % 7] = 0xFF000000 | uint32_t(i);
  std::mt19937 random(3);
  for (int32_t i = 0; i < 100; ++i) {
    const int32_t phaseH = int32_t(random() % 40) - 20, phaseV = int32_t(random() % 40) - 20;
    const FWRect to(2, 3, 2 + int32_t(random() % 30), 3 + int32_t(random() % 30));
    ImageBuffer picture(FWRect(0, 0, 40, 40));
    picture.GetDrawContext().TileImage(&tile, phaseH, phaseV, to);
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        const bool isInside = x >= to.left && x < to.right && y >= to.top && y < to.bottom;
        const int32_t column = (x - to.left + phaseH + 70) % 7, row = (y - to.top + phaseV + 50) % 5;
        ASSERT_EQ(PixelAt(picture, x, y), isInside ? 0xFF000000 | uint32_t(row * 7 + column) : 0);
      }
    }
  }
}

// After any scrolling the window shows what drawing all of it again would, also where an update was waiting.
TEST_F(DrawContextTest, ScrollsToWhatDrawingAgainShows) {
  std::mt19937 random(5);
  const auto way = [&random] { return int32_t(random() % 130) - 65; };
  for (int32_t i = 0; i < 200; ++i) {
    const int32_t dh = i % 3 ? way() / 5 : 0, dv = i % 4 ? way() / (i % 5 + 1) : 0;
    const FWRect waiting(way(), way(), 50, 50), content(0, 0, 60, 60);
    if (i % 2) window->InvalRect(&waiting);
    window->scrolled.Offset(-dh, -dv);
    if (i % 7) {
      FWDrawContext(window).ScrollAndUpdate(content, dh, dv);
    } else {
      FWDrawContext context(window);
      FWRect uncovered;
      context.ScrollRect(content, &uncovered, dh, dv);
      context.SetClip(&uncovered);
      window->Draw(context);
      window->Update();
    }
    const auto scrolled = window->Bytes();
    window->InvalRect(nullptr);
    window->Update();
    ASSERT_EQ(scrolled, window->Bytes()) << i << ": " << dh << ", " << dv;
  }
}

TEST_F(DrawContextTest, UpdatesOnlyWhatWaitsForIt) {
  FWDrawContext(window).FillRectWithColor(FWRect(0, 0, 60, 60), kBlue);
  const FWRect waiting(10, 10, 20, 20);
  window->InvalRect(&waiting);
  window->Update();
  EXPECT_EQ(PixelAt(PixelsOf(*window), 3 + 9, 25 + 10), std::bit_cast<uint32_t>(kBlue));
  EXPECT_NE(PixelAt(PixelsOf(*window), 3 + 10, 25 + 10), std::bit_cast<uint32_t>(kBlue));
  EXPECT_NE(PixelAt(PixelsOf(*window), 3 + 19, 25 + 19), std::bit_cast<uint32_t>(kBlue));
  EXPECT_EQ(PixelAt(PixelsOf(*window), 3 + 20, 25 + 19), std::bit_cast<uint32_t>(kBlue));
}
