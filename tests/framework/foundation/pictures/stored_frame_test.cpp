#include "common/four_char_code.h"
#include "framework/foundation/resources/disk_image.h"
#include "framework/foundation/streams/stream.h"
#include "tests/engine/output/output_pictures.h"

namespace {

uint32_t PixelAt(int32_t x, int32_t y) {
  const auto alpha = uint8_t(x < 4 ? 0 : x < 12 ? 100 : 255);
  return engine::WordOfColor({alpha, uint8_t(x / 3 * 17), uint8_t(y * 20), uint8_t(200 - x)});
}

// Frames that the engine has written.
class StoredFrameTest : public OutputPictures {
 protected:
  static constexpr int32_t kWidth = 21, kHeight = 9;

  // Where the engine's pixel shows as another one, in hexadecimal digits.
  static std::string Difference(const DiskImage& image, uint32_t (*expected)(int32_t x, int32_t y)) {
    if (image.GetWidth() != kWidth || image.GetHeight() != kHeight) return "another size";
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        const uint32_t found = image.Row<uint32_t>(y)[x];
        if (found == expected(x, y)) continue;
        std::ostringstream text;
        text << x << ", " << y << ": " << std::hex << found << " for " << expected(x, y);
        return text.str();
      }
    }
    return "";
  }
};

uint32_t Opaque(int32_t x, int32_t y) {
  return 0xFF000000u | uint32_t(x / 3 * 17) << 16 | uint32_t(y * 20) << 8 | uint32_t(200 - x);
}
uint32_t OnGreen(int32_t x, int32_t y) {  // the background of the frame
  const uint32_t alpha = x < 4 ? 0 : x < 12 ? 100 : 255;
  const uint32_t red = uint32_t(x / 3 * 17) * alpha / 255, blue = uint32_t(200 - x) * alpha / 255;
  return red << 16 | (uint32_t(y * 20) * alpha + 255 * (255 - alpha)) / 255 << 8 | blue;
}

TEST_F(StoredFrameTest, FramesOfTheEngineLoadPixelForPixel) {
  SetPicture(kWidth, kHeight, 24);
  WritePicture("out", [](int32_t x, int32_t y) { return PixelAt(x, y) | 255; });
  const auto second = int64_t(folder.Read("out").size());
  SetPicture(kWidth, kHeight, 32);
  WritePicture("out", PixelAt);
  SetPicture(kWidth, kHeight, 8);
  WritePicture("out", [](int32_t x, int32_t) {
    return engine::WordOfColor({255, uint8_t(x), uint8_t(x), uint8_t(x)});
  });
  SetPicture(kWidth, kHeight, 16);
  WritePicture("out", PixelAt);

  DiskImage image((folder / "out").c_str());
  EXPECT_EQ(image.GetKind(), FourCC("****"));
  EXPECT_TRUE(image.LoadImage(0, 0));
  EXPECT_EQ(image.GetSourceDepth(), 24);
  EXPECT_EQ(Difference(image, Opaque), "");
  EXPECT_TRUE(image.LoadImage(1, 0));
  EXPECT_EQ(image.GetSourceDepth(), 32);
  EXPECT_EQ(Difference(image, OnGreen), "");
  EXPECT_TRUE(image.LoadImage(2, 0));
  EXPECT_EQ(Difference(image, [](int32_t x, int32_t) { return 0xFF000000u | uint32_t(x) * 0x010101; }), "");
  EXPECT_TRUE(image.LoadImage(3, 0));
  EXPECT_EQ(Difference(image, [](int32_t, int32_t) { return 0u; }), "");
  EXPECT_TRUE(image.LoadImage(0, second));
  EXPECT_EQ(Difference(image, OnGreen), "");
  EXPECT_THROW(image.LoadImage(4, 0), FWReadFailedException);
}

TEST_F(StoredFrameTest, DamagedFramesAreReadWithinTheirBounds) {
  SetPicture(kWidth, kHeight, 32);
  WritePicture("out", PixelAt);
  const std::string whole = folder.Read("out");
  for (size_t size = 0; size < whole.size(); size += size < 60 ? 1 : 7) {
    DiskImage image(folder.Write("short", whole.substr(0, size)).c_str());
    EXPECT_THROW(image.LoadImage(0, 0), FWStreamException) << size;
  }
  for (size_t bit = 0; bit < 60 * 8; ++bit) {
    std::string flipped = whole;
    flipped[bit / 8] = char(flipped[bit / 8] ^ 1 << bit % 8);
    DiskImage image(folder.Write("flipped", flipped).c_str());
    try {
      image.LoadImage(0, 0);
    } catch (const FWStreamException&) {
    }
  }
}

}  // namespace
