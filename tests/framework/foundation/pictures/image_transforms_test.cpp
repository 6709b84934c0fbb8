#include "framework/foundation/pictures/image_transforms.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

using Rows = std::vector<std::string>;

// Each letter is a pixel.
template <class Pixel>
std::unique_ptr<ImageBuffer> PictureOf(const Rows& rows) {
  const FWRect bounds(10, 20, 10 + int32_t(rows[0].size()), 20 + int32_t(rows.size()));
  auto image = std::make_unique<ImageBuffer>(bounds, 8 * sizeof(Pixel));
  for (size_t y = 0; y < rows.size(); ++y) std::ranges::copy(rows[y], image->Row<Pixel>(int32_t(y)));
  return image;
}

template <class Pixel>
Rows RowsOf(const ImageBuffer& image) {
  Rows rows;
  for (int32_t y = 0; y < image.GetHeight(); ++y) {
    rows.emplace_back(image.Row<Pixel>(y), image.Row<Pixel>(y) + image.GetWidth());
  }
  return rows;
}

template <class Pixel>
class ImageTransforms : public testing::Test {};
using Pixels = testing::Types<uint8_t, uint32_t>;
TYPED_TEST_SUITE(ImageTransforms, Pixels);

TYPED_TEST(ImageTransforms, MoveEveryPixel) {
  const auto image = PictureOf<TypeParam>({"abc", "def"});
  const struct {
    std::unique_ptr<ImageBuffer> result;
    Rows expected;
  } cases[] = {
      {RotateImageClockwise(*image), {"da", "eb", "fc"}},
      {RotateImageCounterClockwise(*image), {"cf", "be", "ad"}},
      {RotateImage180(*image), {"fed", "cba"}},
      {MirrorImage(*image), {"cba", "fed"}},
      {FlipImage(*image), {"def", "abc"}},
  };
  for (const auto& [result, expected] : cases) EXPECT_EQ(RowsOf<TypeParam>(*result), expected);
  EXPECT_EQ(cases[0].result->GetBounds(), FWRect(20, 10, 22, 13));
  EXPECT_EQ(cases[2].result->GetBounds(), image->GetBounds());
}

TYPED_TEST(ImageTransforms, WorkInPlace) {
  const auto image = PictureOf<TypeParam>({"abc", "def", "ghi"});
  RotateImage180InPlace(*image);
  EXPECT_EQ(RowsOf<TypeParam>(*image), (Rows{"ihg", "fed", "cba"}));
  MirrorImageInPlace(*image);
  EXPECT_EQ(RowsOf<TypeParam>(*image), (Rows{"ghi", "def", "abc"}));
  FlipImageVertically(*image);
  EXPECT_EQ(RowsOf<TypeParam>(*image), (Rows{"abc", "def", "ghi"}));
}

TYPED_TEST(ImageTransforms, TurnOnlyIntoPicturesThatFit) {
  const auto image = PictureOf<TypeParam>({"abc", "def"});
  const auto turned = PictureOf<TypeParam>({"..", "..", ".."});
  const auto same = PictureOf<TypeParam>({"...", "..."});
  RotateImageClockwiseInto(*image, *turned);
  EXPECT_EQ(RowsOf<TypeParam>(*turned), (Rows{"da", "eb", "fc"}));
  RotateImageCounterClockwiseInto(*image, *turned);
  EXPECT_EQ(RowsOf<TypeParam>(*turned), (Rows{"cf", "be", "ad"}));
  RotateImageClockwiseInto(*image, *same);
  EXPECT_EQ(RowsOf<TypeParam>(*same), (Rows{"...", "..."}));
}

TEST(ImageTransformsOfBits, OnlyFlip) {
  ImageBuffer image(FWRect(0, 0, 9, 2), 1);
  image.Row<uint8_t>(0)[1] = 0x80;
  EXPECT_EQ(FlipImage(image)->Row<uint8_t>(1)[1], 0x80);
  EXPECT_EQ(MirrorImage(image)->Row<uint8_t>(0)[0], 0);
  RotateImage180InPlace(image);
  EXPECT_EQ(image.Row<uint8_t>(0)[1], 0x80);
  EXPECT_EQ(MirrorImage(ImageBuffer()), nullptr);
}

}  // namespace
