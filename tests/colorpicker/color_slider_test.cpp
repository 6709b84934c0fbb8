#include "colorpicker/color_slider.h"

#include <gtest/gtest.h>

#include <cmath>

#include "colorpicker/registered_views.h"
#include "framework/application/views/container_views.h"
#include "framework/application/views/window_layout.h"

TEST(ColorSlider, LiesInWindowLayouts) {
  FWInstallColorControls();
  auto* const root = new ParentWindow;
  auto* const slider = new ColorSlider;
  root->AddLastChild(slider);
  slider->Init(nullptr, FWRect(10, 20, 120, 38), ColorChannel::cyan);
  slider->SetRange(0, 255, 51, 0);
  const std::string bytes = FWWindowLayout::Write(*root, 2);
  root->DeleteTree();

  GlobalSerialStream stream(bytes.data(), int32_t(bytes.size()), 1);
  const FWWindowLayout layout = FWWindowLayout::Read(stream);
  ASSERT_EQ(layout.views.size(), 2u);
  auto* const read = dynamic_cast<ColorSlider*>(layout.views[1].get());
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(read->GetBounds(), FWRect(10, 20, 120, 38));
  EXPECT_EQ(read->GetValue(), 51);
  EXPECT_EQ(read->GetMax(), 255);
  EXPECT_EQ(read->GetPainter()->PaintPixel(0, 0, 1, 0), 0xFFFFFFu);
  EXPECT_EQ(read->GetPainter()->PaintPixel(1, 0, 1, 0), 0x00FFFFu);
}

TEST(ColorSlider, DrawsWhateverALayoutSays) {
  ImageBuffer image(FWRect(0, 0, 40, 40));
  FWDrawContext context(&image);
  for (const FWRect& place : {FWRect(0, 0, 3, 3), FWRect(10, 0, 24, 40), FWRect(30, 30, 10, 10)}) {
    for (const float end : {0.0f, 1.0f, 3e38f, INFINITY}) {
      ColorSlider slider;
      slider.Init(nullptr, place, ColorChannel::hue);
      slider.SetRange(-end, end, end, 0);
      slider.Draw(context);
    }
  }
}
