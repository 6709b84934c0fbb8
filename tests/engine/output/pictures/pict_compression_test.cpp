#include "engine/output/pictures/pict_compression.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/byte_order.h"
#include "engine/media/picture_import.h"
#include "tests/engine/output/output_pictures.h"

namespace engine {
namespace {

class PictCompression : public OutputPictures {
 protected:
  static constexpr int32_t kWidth = 75, kHeight = 50;

  static uint32_t PixelAt(int32_t x, int32_t y) {
    return WordOfColor({255, uint8_t(x * 3), uint8_t(y * 5), uint8_t(250 - x - y)});
  }

  std::string WriteOriginal() {
    frame.settings.pictOutput = true;
    SetPicture(kWidth, kHeight, 24);
    WritePicture("out.pct", PixelAt);
    return folder.Read("out.pct");
  }
  void Compress(MovieSettingsRec settings) {
    QtutCompressPict(settings, Spec("out.pct"), [](double) {});
  }
  // The root of the mean square.
  double DistanceFromOriginal() {
    FileSpec* file = Spec("out.pct");
    PictureInfo info;
    EXPECT_TRUE(QtutPictInfo(file, info));
    EXPECT_EQ(std::pair(info.width, info.height), std::pair(kWidth, kHeight));
    std::vector<uint32_t> pixels(kWidth * kHeight);
    EXPECT_TRUE(QtutReadPict(file, info, reinterpret_cast<uint8_t*>(pixels.data())));
    double sum = 0;
    for (int32_t i = 0; i < kWidth * kHeight; ++i) {
      const ColorARGB found = ColorOfWord(pixels[i]), wanted = ColorOfWord(PixelAt(i % kWidth, i / kWidth));
      sum += std::pow(found.red - wanted.red, 2) + std::pow(found.green - wanted.green, 2) +
             std::pow(found.blue - wanted.blue, 2);
    }
    return std::sqrt(sum / 3 / kWidth / kHeight);
  }
};

TEST_F(PictCompression, JpegTakesThePlaceOfTheRows) {
  const std::string original = WriteOriginal();
  uint64_t lastSize = 0;
  const struct {
    uint32_t quality;
    double distance;
  } cases[] = {{256, 12}, {768, 4}, {1024, 1}};
  for (const auto& test : cases) {
    folder.Write("out.pct", original);
    Compress({.codec = FourCC("jpeg"), .spatialQuality = test.quality});
    EXPECT_EQ(Error(), "");
    EXPECT_LT(DistanceFromOriginal(), test.distance) << test.quality;
    const std::string file = folder.Read("out.pct");
    EXPECT_GT(file.size(), lastSize);
    EXPECT_EQ(LoadBigEndian<uint32_t>(&file[528]), file.size() - 512);
    EXPECT_EQ(run.animation.outputLength, int64_t(file.size()));
    EXPECT_FALSE(folder.HasTemporaryFiles());
    lastSize = file.size();
  }
  EXPECT_LT(lastSize, original.size());
}

TEST_F(PictCompression, OtherCodecsLeaveTheFile) {
  const std::string original = WriteOriginal();
  for (const uint32_t codec : {FourCC("raw "), FourCC("rle "), FourCC("png "), FourCC("cvid")}) {
    Compress({.codec = codec});
    EXPECT_EQ(errors.number, codec == FourCC("cvid") ? 6 : 0);
    EXPECT_TRUE(folder.Read("out.pct") == original);
  }
}

TEST_F(PictCompression, AFailureLeavesTheFile) {
  const std::string original = WriteOriginal(), damaged = original.substr(0, original.size() / 2);
  folder.Write("out.pct", damaged);
  Compress({.codec = FourCC("jpeg")});
  EXPECT_EQ(Error(), "QTUT 27");
  EXPECT_TRUE(folder.Read("out.pct") == damaged);

  ResetErrorState();
  folder.Write("out.pct", original);
  QtutCompressPict({.codec = FourCC("jpeg")}, Spec("out.pct"), [](double) { errors.AbortFlag = true; });
  EXPECT_TRUE(folder.Read("out.pct") == original);
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

}  // namespace
}  // namespace engine
