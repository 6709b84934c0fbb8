#include "colorpicker/slice_painters.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "colorpicker/color_slice.h"

namespace {

int32_t Distance(uint32_t pixel, const FWColor& color) {
  const int32_t red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
  return std::max({std::abs(red - color.red), std::abs(green - color.green), std::abs(blue - color.blue)});
}

}  // namespace

// Where the channel is as it was, the row shows the colour itself. Hues in bytes lose up to 12.
TEST(SlicePainters, RowsPassThroughTheirColor) {
  const FWColor colors[] = {{255, 200, 120, 60}, {255, 10, 20, 30}, {255, 90, 255, 128}, {0, 255, 254, 1}};
  for (const FWColor& color : colors) {
    const FWRGBTriple rgb{color.red, color.green, color.blue};
    const HSV8 hsv = RGBToHSV8(rgb);
    const CMYK8 cmyk = RGBToCMYK8(rgb);
    const HWB8 hwb = RGBToHWB8(rgb);
    const uint8_t places[] = {rgb.red, rgb.green, rgb.blue, hsv.h,  hsv.s, hsv.v,
                              cmyk.c,  cmyk.m,    cmyk.y,   cmyk.k, hwb.w, hwb.b};
    int32_t channel = 1;
    for (const uint8_t place : places) {
      const auto painter = MakeRowPainter(ColorChannel(channel));
      painter->SetColor(color);
      // Of the hue the row shows the pure colour.
      FWColor expected = color;
      if (ColorChannel(channel) == ColorChannel::hue) {
        const FWRGBTriple pure = HSVToRGB8({hsv.h, 255, 255});
        expected = FWColor(255, pure.red, pure.green, pure.blue);
      }
      EXPECT_LE(Distance(painter->PaintPixel(place, 0, 255, 0), expected), 12) << "channel " << channel;
      ++channel;
    }
  }
}

TEST(SlicePainters, RowsKeepTheOtherChannels) {
  const auto painter = MakeRowPainter(ColorChannel::red);
  painter->SetColor(FWColor(0, 10, 20, 30));
  EXPECT_EQ(painter->PaintPixel(0, 0, 97, 0), 0x00141Eu);
  EXPECT_EQ(painter->PaintPixel(97, 0, 97, 0), 0xFF141Eu);
  EXPECT_EQ(painter->PaintPixel(0, 0, 0, 0), 0x00141Eu) << "a single pixel";
  EXPECT_EQ(MakeRowPainter(ColorChannel(13)), nullptr);
}

TEST(SlicePainters, AFieldHasAllHuesAndBelowThemGreys) {
  const CHueLightnessGrayPainter painter;
  const ColorSlice slice(FWRect(0, 0, 256, 81), &painter);
  EXPECT_EQ(slice.GetPixel(85, 0), 0xFFFFFFu);
  EXPECT_LE(Distance(slice.GetPixel(85, 35), FWColor(255, 0, 255, 0)), 2);
  EXPECT_EQ(slice.GetPixel(85, 70), 0u);
  EXPECT_EQ(slice.GetPixel(85, 71), 0x555555u);
  EXPECT_EQ(slice.GetPixel(255, 80), 0xFFFFFFu);
  EXPECT_EQ(slice.GetPixel(256, 80), 0u) << "outside";
}

TEST(SlicePainters, SlicesShowWhatTheySay) {
  struct Places : CSlicePainter {
    uint32_t PaintPixel(int32_t x, int32_t y, int32_t maxX, int32_t maxY) const override {
      return uint32_t(x << 24 | y << 16 | maxX << 8 | maxY);
    }
  } places;
  const auto check = [](ColorSlice&& slice, uint32_t last) {
    slice.Paint();
    EXPECT_EQ(slice.GetPixel(4, 2), last);
    for (int32_t y = 0; y < 3; ++y) {
      for (int32_t x = 0; x < 5; ++x) EXPECT_EQ(slice.Row<uint32_t>(y)[x], slice.GetPixel(x, y));
    }
  };
  const FWRect size(0, 0, 5, 3);
  check(ColorSlice(size, &places), 0x04020402);
  check(HorizontalColorSlice(size, &places), 0x04000400);
  check(VerticalColorSlice(size, &places), 0x00020002);
  HorizontalColorSlice(FWRect(), &places).Paint();
  HorizontalColorSlice(size, nullptr).Paint();
}
