#include "framework/foundation/resources/disk_image.h"

#include <gtest/gtest.h>

#include <optional>

#include "common/four_char_code.h"
#include "tests/support/fixtures.h"
#include "tests/support/opened_resources.h"
#include "tests/support/picture.h"
#include "tests/support/recorded_alerts.h"

namespace {

constexpr uint32_t kPict = FourCC("PICT"), kArgb = FourCC("argb"), kPreview = FourCC("ZqPV");

// The picture of a file that another program has written, without that program's header.
std::string PictFixture(const std::string& name) { return test_support::FixtureBytes(name).substr(512); }

std::string OnePixel(char grey) { return std::string("\0\0\0\1\0\0\0\1\0\xFF", 10) + std::string(3, grey); }

struct DiskImageTest : testing::Test {
  void Open(const std::vector<resource_builder::ResourceRecord>& resources) { opened.emplace(resources); }

  std::optional<test_support::OpenedResources> opened;
};

TEST_F(DiskImageTest, PicturesOfOtherProgramsLoadPixelForPixel) {
  const struct {
    const char *picture, *reference;
    bool hasAlpha = false;
  } cases[] = {
      {"rgb8.pict", "rgb8.png"},
      {"rgba8.pict", "rgba8_interlaced.png", true},
      {"palette.pict", "palette_alpha.png"},
      {"bits.pict", "bits.png"},
  };
  std::vector<resource_builder::ResourceRecord> resources;
  for (const auto& test : cases) {
    resources.push_back({kPict, int16_t(100 + resources.size()), "", PictFixture(test.picture)});
  }
  Open(resources);
  for (int32_t id = 100; const auto& test : cases) {
    SCOPED_TRACE(test.picture);
    DiskImage* image = DiskImage::GetImage(id++, kPict);
    ASSERT_NE(image, nullptr);
    const test_support::Picture expected = test_support::ReadPng(test_support::FixturePath(test.reference));
    ASSERT_EQ(image->GetWidth(), expected.width);
    ASSERT_EQ(image->GetHeight(), expected.height);
    ASSERT_GT(expected.width, 0);
    for (int32_t y = 0; y < expected.height; ++y) {
      for (int32_t x = 0; x < expected.width; ++x) {
        const engine::ColorARGB color = expected.At(x, y);
        FWColor pixel(test.hasAlpha ? color.alpha : 255, color.red, color.green, color.blue);
        if (pixel.alpha == 0) pixel = FWColor();
        ASSERT_EQ(image->Row<uint32_t>(y)[x], std::bit_cast<uint32_t>(pixel)) << x << ", " << y;
      }
    }
    EXPECT_EQ(image->GetMask() != nullptr, test.hasAlpha);
    DiskImage::ReleaseImage(image);
  }
}

TEST_F(DiskImageTest, ImagesAreSharedUntilAllHaveReleasedThem) {
  Open({{kArgb, 5, "", OnePixel('\x10')}});
  DiskImage* first = DiskImage::GetImage(5, kArgb);
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(DiskImage::GetImage(5, kArgb), first);
  EXPECT_EQ(DiskImage::GetImage(6, kArgb), nullptr);
  EXPECT_EQ(DiskImage::GetImage(0x10005, kArgb), nullptr);
  EXPECT_EQ(DiskImage::GetImage(0, kArgb), nullptr);
  DiskImage::ReleaseImage(first);

  const test_support::RecordedAlerts alerts;
  opened.reset();
  EXPECT_EQ(DiskImage::GetImage(5, kArgb), first);
  DiskImage::ReleaseImage(first);
  DiskImage::ReleaseImage(nullptr);
  EXPECT_EQ(alerts.Count(), 0u);
  DiskImage::ReleaseImage(first);
  EXPECT_EQ(DiskImage::GetImage(5, kArgb), nullptr);

  DiskImage stranger("somewhere");
  DiskImage::ReleaseImage(&stranger);
  EXPECT_TRUE(alerts.LastIsFrom("DiskImage", 191));
}

TEST_F(DiskImageTest, SharedPicturesAreToldApartByTheirFile) {
  const test_support::RecordedAlerts alerts;
  std::vector<DiskImage*> images;
  const auto greyFrom = [&](int64_t askedFirst) {
    const FWFirstResourceFile first(askedFirst);
    images.push_back(DiskImage::GetImage(5, kArgb));
    return images.back() ? images.back()->Row<uint32_t>(0)[0] & 0xFF : 0;
  };
  const test_support::OpenedResources low({{kArgb, 5, "", OnePixel('\x10')}});
  const int64_t lowStamp = FWFirstResourceFile::StampOf(MacCurResFile());
  Open({{kArgb, 5, "", OnePixel('\x20')}});
  const int16_t slot = MacCurResFile();
  const int64_t highStamp = FWFirstResourceFile::StampOf(slot);
  EXPECT_EQ(greyFrom(lowStamp), 0x10u);
  EXPECT_EQ(greyFrom(highStamp), 0x20u);
  EXPECT_EQ(greyFrom(lowStamp), 0x10u);
  EXPECT_EQ(images[2], images[0]);

  // Another file takes the place of the second one, whose picture is still in use.
  Open({{kArgb, 5, "", OnePixel('\x30')}});
  ASSERT_EQ(MacCurResFile(), slot);
  EXPECT_EQ(greyFrom(0), 0x30u);
  EXPECT_EQ(images[1]->Row<uint32_t>(0)[0] & 0xFF, 0x20u);
  for (DiskImage* const image : images) DiskImage::ReleaseImage(image);
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST_F(DiskImageTest, DamagedPicturesAreNoneAndOtherVersionsAreEmpty) {
  std::string oldVersion(10, '\0');
  oldVersion += "\x11\x01\xFF\xFF";
  Open({{kArgb, 1, "", OnePixel('\x10').substr(0, 11)},
        {kPict, 1, "", oldVersion},
        {FourCC("none"), 1, "", "x"}});
  EXPECT_EQ(DiskImage::GetImage(1, kArgb), nullptr);
  for (const uint32_t kind : {kPict, FourCC("none")}) {
    DiskImage* image = DiskImage::GetImage(1, kind);
    ASSERT_NE(image, nullptr);
    EXPECT_FALSE(image->HasBitmap());
    DiskImage::ReleaseImage(image);
  }
}

TEST_F(DiskImageTest, ThePreviewPictureMayHaveAnyNumber) {
  Open({{kPreview, 7, "", PictFixture("rgb8.pict")}});
  DiskImage* image = DiskImage::GetImage(0, kPreview);
  ASSERT_NE(image, nullptr);
  EXPECT_EQ(image->GetWidth(), 33);
  DiskImage::ReleaseImage(image);
}

TEST_F(DiskImageTest, IconsTakeTheirMaskFromAnotherResource) {
  std::string bits(128, '\0');
  bits += "\x40" + std::string(127, '\0');
  Open({{FourCC("icl8"), 3, "", std::string(1024, '\xFF')},
        {FourCC("icl8"), 4, "", std::string(1024, '\xFF')},
        {FourCC("ICN#"), 3, "", bits}});
  DiskImage* masked = DiskImage::GetImage(3, FourCC("icl8"));
  DiskImage* opaque = DiskImage::GetImage(4, FourCC("icl8"));
  ASSERT_TRUE(masked && opaque);
  EXPECT_EQ(masked->Row<uint32_t>(0)[0], 0u);
  EXPECT_EQ(masked->Row<uint32_t>(0)[1], 0xFF000000u);
  EXPECT_TRUE(opaque->IsOpaque());
  DiskImage::ReleaseImage(masked);
  DiskImage::ReleaseImage(opaque);
}

}  // namespace
