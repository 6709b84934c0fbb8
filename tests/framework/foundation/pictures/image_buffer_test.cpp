#include "framework/foundation/pictures/image_buffer.h"

#include <gtest/gtest.h>

#include "tests/support/recorded_alerts.h"

namespace {

// Stands for the one of the layer that draws.
struct Context : FWImageContext {
  void BindToImage(ImageBuffer& image) { target = &image; }
  void SetDefaults() { pen = 0; }
  ImageBuffer* target = nullptr;
  int pen = 5;
};

constexpr uint32_t kClear = 0x00123456, kFaint = 0x01ABCDEF, kSolid = 0xFF102030;

TEST(ImageBuffer, HasZeroedRowsOfWholeWords) {
  const struct { int32_t depth, rowBytes, bytesPerPixel; } cases[] = {{1, 8, 0}, {8, 36, 1}, {32, 132, 4}};
  for (const auto& [depth, rowBytes, bytesPerPixel] : cases) {
    const ImageBuffer image(FWRect(-5, 10, 28, 12), depth);  // 33 x 2
    ASSERT_TRUE(image.HasBitmap());
    EXPECT_EQ(image.GetRowBytes(), rowBytes);
    EXPECT_EQ(image.GetBytesPerPixel(), bytesPerPixel);
    for (int32_t i = 0; i < 2 * rowBytes; ++i) ASSERT_EQ(image.GetBaseAddress()[i], 0);
  }
}

TEST(ImageBuffer, DoesNothingWithoutPixels) {
  const FWRect everything(-32768, -32768, 32767, 32767);
  for (const FWRect& bounds : {FWRect(), FWRect(10, 0, 0, 10), everything}) {
    ImageBuffer image(bounds), other(FWRect(0, 0, 1, 1));
    EXPECT_FALSE(image.HasBitmap());
    image.Fill(FWColor(255, 1, 2, 3));
    image.Tint({});
    image.MakeAlphaMask();
    image.CopyMaskFrom(other);
    image.CopyPixels(other);
    image.CopyStretched(other);
    other.CopyStretched(image);
    EXPECT_FALSE(image.IsOpaque());
    EXPECT_EQ(image.GetMask(), nullptr);
  }
}

TEST(ImageBuffer, FillsAndTints) {
  const FWRect bounds(10, 10, 13, 12);
  ImageBuffer image(bounds), grey(bounds, 8), bits(bounds, 1);
  const FWColor color(200, 1, 2, 3);
  for (ImageBuffer* buffer : {&image, &grey, &bits}) buffer->Fill(color);
  EXPECT_EQ(image.Row<uint32_t>(1)[2], 0xC8010203u);
  EXPECT_EQ(grey.Row<uint8_t>(1)[2], 200);
  EXPECT_EQ(bits.Row<uint8_t>(1)[0], 0);

  EXPECT_FALSE(image.IsOpaque());
  image.Fill(FWColor(255, 1, 2, 3));
  EXPECT_TRUE(image.IsOpaque());
  image.Row<uint32_t>(1)[2] = 0xFE000000;
  EXPECT_FALSE(image.IsOpaque());

  image.Tint({0.5f, 1, 0, 0.5f});
  EXPECT_EQ(image.Row<uint32_t>(1)[1], 0xFFFF007Fu);
  EXPECT_EQ(image.Row<uint32_t>(1)[2], 0xFE000000u);

  FWFloatColor read;
  image.GetPixelColor({.v = 1, .h = 1}, read);
  EXPECT_EQ(read.red, 1);
  EXPECT_EQ(read.blue, 127 / 255.0f);
}

TEST(ImageBuffer, KeepsOneContextAndGivesItAsNew) {
  ImageBuffer image(FWRect(0, 0, 2, 2));
  auto& context = image.GetDrawContext<Context>();
  EXPECT_EQ(context.target, &image);
  context.pen = 7;
  EXPECT_EQ(&image.GetDrawContext<Context>(), &context);
  EXPECT_EQ(context.pen, 0);
  EXPECT_EQ(ImageBuffer().GetDrawContext<Context>().target, nullptr);
}

TEST(ImageBuffer, MasksWhatIsTransparent) {
  ImageBuffer image(FWRect(0, 0, 9, 2));
  image.Fill(FWColor(255, 0, 0, 0));
  image.MakeAlphaMask();
  EXPECT_EQ(image.GetMask(), nullptr);

  image.Row<uint32_t>(0)[1] = kClear;
  image.Row<uint32_t>(1)[7] = kFaint;
  image.Row<uint32_t>(1)[8] = kClear;
  image.MakeAlphaMask();
  ASSERT_NE(image.GetMask(), nullptr);
  EXPECT_EQ(image.GetMask()->Row<uint8_t>(0)[0], 0b01000000);
  EXPECT_EQ(image.GetMask()->Row<uint8_t>(1)[0], 0);
  EXPECT_EQ(image.GetMask()->Row<uint8_t>(1)[1], 0b10000000);
  EXPECT_EQ(image.Row<uint32_t>(0)[1], 0u);
  EXPECT_EQ(image.Row<uint32_t>(1)[7], kFaint);

  // Twice as large, then none at all.
  ImageBuffer other(FWRect(0, 0, 18, 4));
  other.CopyMaskFrom(image);
  ASSERT_NE(other.GetMask(), nullptr);
  EXPECT_EQ(other.GetMask()->Row<uint8_t>(1)[0], 0b00110000);
  EXPECT_EQ(other.GetMask()->Row<uint8_t>(2)[2], 0b11000000);
  other.CopyMaskFrom(ImageBuffer(FWRect(0, 0, 1, 1)));
  EXPECT_EQ(other.GetMask(), nullptr);

  image.SetBounds(FWRect(0, 0, 2, 1));
  ASSERT_NE(image.GetMask(), nullptr);
  EXPECT_EQ(image.GetMask()->GetBounds(), image.GetBounds());
  EXPECT_EQ(image.GetMask()->Row<uint8_t>(0)[0], 0b11000000);
}

TEST(ImageBuffer, CopiesOnlyPixelsThatFit) {
  ImageBuffer source(FWRect(0, 0, 3, 2)), same(FWRect(5, 5, 8, 7));
  source.Row<uint32_t>(1)[2] = kSolid;
  same.CopyPixels(source);
  EXPECT_EQ(same.Row<uint32_t>(1)[2], kSolid);

  const test_support::RecordedAlerts alerts;
  ImageBuffer wider(FWRect(0, 0, 4, 2)), higher(FWRect(0, 0, 3, 3)), grey(FWRect(0, 0, 3, 2), 8);
  wider.CopyPixels(source);
  EXPECT_TRUE(alerts.LastIsFrom("ImageBuffer", 276));
  higher.CopyPixels(source);
  EXPECT_TRUE(alerts.LastIsFrom("ImageBuffer", 277));
  grey.CopyPixels(source);
  EXPECT_TRUE(alerts.LastIsFrom("ImageBuffer", 274));
  source.CopyPixels(grey);
  EXPECT_TRUE(alerts.LastIsFrom("ImageBuffer", 275));
  EXPECT_EQ(alerts.Count(), 4u);
  EXPECT_EQ(higher.Row<uint32_t>(1)[2], 0u);
  EXPECT_EQ(source.Row<uint32_t>(1)[2], kSolid);
}

}  // namespace
