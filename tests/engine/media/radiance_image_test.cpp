#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/media/hdr_images.h"
#include "tests/engine/media/picture_fixture.h"

namespace engine {
namespace {

using namespace std::string_literals;

class RadianceImage : public PictureFixture {
 protected:
  // Red, green, blue, exponent; nothing when the file is refused.
  static Pixels Read(FileSpec* file, PictureInfo* info) {
    RadianceHeader header;
    if (!ReadRadianceHeader(file, *info, header)) return {};
    Pixels pixels(info->Size());
    return ReadRadianceRows(file, *info, header, pixels.data()) ? pixels : Pixels();
  }
  Pixels Read(const std::string& bytes) const {
    PictureInfo info;
    return Read(Write("x.hdr", bytes), &info);
  }
};

// Values go from 0 to 1 there.
TEST_F(RadianceImage, PicturesOfOtherProgramsHaveTheirColours) {
  const Source source = ReadSource();
  for (const char* name : {"runs.hdr", "flat.hdr"}) {
    PictureInfo info;
    const Pixels pixels = Read(Fixture(name), &info);
    ASSERT_FALSE(pixels.empty()) << name;
    EXPECT_EQ(info.depthCode, 34u);
    EXPECT_EQ(info.width, name == "flat.hdr"s ? 7 : source.width);
    ASSERT_EQ(info.height, source.height);
    for (int row = 0; row < info.height; ++row) {
      for (int column = 0; column < info.width; ++column) {
        const uint8_t* pixel = &pixels[row * info.RowBytes() + 4 * column];
        const uint8_t* color = source.At(column, row);
        const double tolerance = *std::max_element(color, color + 3) / 255.0 * 1.001;
        for (int i = 0; i < 3; ++i) {
          ASSERT_NEAR(std::ldexp(pixel[i], pixel[3] - 128), color[i], tolerance)
              << name << ' ' << column << ' ' << row;
        }
      }
    }
  }
  EXPECT_EQ(Error(), "");
}

const std::string kFormat = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n";

TEST_F(RadianceImage, TheHeaderIsReadLineByLine) {
  const std::string pixels(400, '\5');
  const struct {
    const char* name;
    std::string text;
    int width, height;  // 0: refused
    float exposure = 1;
  } cases[] = {
      {"a.hdr", kFormat + "-Y 2 +X 3\n", 3, 2},
      {"A.PIC",
       " #?radiance \r\n# made by hand\r\nEXPOSURE=3\r\nformat = 32-BIT_rle_xyze\r\n\r\n+X  +3 +Y 2\r\n", 3,
       2},
      {"a.hdr", kFormat + "EXPOSURE= 1.5\nVIEW=no\nExposure=2.5e0 \n+Y 2 -X 3\n", 3, 2, 2.5f},
      {"a.hdr.bak", kFormat + "-Y 2 +X 3\n", 0, 0},
      {"a.hdr", "#?RGBE\nFORMAT=32-bit_rle_rgbe\n-Y 2 +X 3\n", 0, 0},
      {"a.hdr", "#?RADIANCE\nFORMAT=32-bit_rle\n-Y 2 +X 3\n", 0, 0},
      {"a.hdr", "#?RADIANCE\n-Y 2 +X 3\n", 0, 0},
      {"a.hdr", kFormat + "-Y 2 +Y 3\n", 0, 0},
      {"a.hdr", kFormat + "-Y 2\n", 0, 0},
      {"a.hdr", kFormat + "-Y 2 X\n", 0, 0},
      {"a.hdr", kFormat + "-Y 0 +X 3\n", 0, 0},
      {"a.hdr", kFormat + "-Y 2 +X -3\n", 0, 0},
      {"a.hdr", kFormat + "-Y 2 +X 99999999999\n", 0, 0},
      {"a.hdr", kFormat + "-Y 101 +X 1\n", 0, 0},  // 100 pixels are there
      {"a.hdr", kFormat, 0, 0},
  };
  for (const auto& test : cases) {
    PictureInfo info = {.width = 0, .height = 0};
    RadianceHeader header;
    const bool isRead = ReadRadianceHeader(Write(test.name, test.text + pixels), info, header);
    ASSERT_EQ(isRead && info.IsValid(), test.width != 0) << &test - cases;
    if (test.width == 0) continue;
    EXPECT_EQ(info.width, test.width) << &test - cases;
    EXPECT_EQ(info.height, test.height) << &test - cases;
    EXPECT_EQ(header.exposure, test.exposure) << &test - cases;
    EXPECT_EQ(header.dataOffset, int64_t(test.text.size())) << &test - cases;
  }
  EXPECT_EQ(Error(), "");
}

// One row.
std::string Picture(int width, const std::string& row) {
  return kFormat + "-Y 1 +X " + std::to_string(width) + '\n' + row;
}

TEST_F(RadianceImage, RowsOfRunsHoldOneComponentAfterTheOther) {
  std::string literal(128, '\0');
  for (int i = 0; i < 128; ++i) literal[i] = char(i);
  const std::string component = "\0\x80"s + literal + "\x81\x09\x81\x08";
  const Pixels pixels =
      Read(Picture(130, "\2\2\0\x82"s + component + component + "\xFF\6\x83\7" + component));
  ASSERT_EQ(pixels.size(), 130u * 4);
  for (uint8_t i = 0; i < 130; ++i) {
    const uint8_t expected = i < 128 ? i : uint8_t(137 - i);
    const uint8_t* pixel = &pixels[4 * i];
    ASSERT_EQ(Pixels(pixel, pixel + 4), (Pixels{expected, expected, uint8_t(i < 127 ? 6 : 7), expected}));
  }
}

TEST_F(RadianceImage, MarkersInARowRepeatAPixelEverMoreOften) {
  const std::string pixel = "\5\6\7\x8", more = "\1\1\1\3", muchMore = "\1\1\1\1";
  const Pixels pixels = Read(Picture(261, pixel + more + muchMore + pixel));
  ASSERT_EQ(pixels.size(), 261u * 4);
  for (size_t i = 0; i < pixels.size(); ++i) ASSERT_EQ(pixels[i], 5 + i % 4);
  EXPECT_EQ(Read(Picture(4, more + pixel)), (Pixels{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 5, 6, 7, 8}));
}

TEST_F(RadianceImage, APixelMayLookLikeTheMarkerOfRuns) {
  EXPECT_EQ(Read(Picture(2, "\2\2\0\x81\5\6\7\x8"s)), (Pixels{2, 2, 0, 0x81, 5, 6, 7, 8}));
}

TEST_F(RadianceImage, RowsThatDoNotFitAreRefused) {
  const std::string none = "\1\1\1\0"s;
  const std::string rows[] = {
      "\2\2\0\2\x83\1\x82\1\x82\1\x82\1"s,  // a run of 3 pixels in 2
      "\2\2\0\2\3\1\1\1\x82\1\x82\1\x82\1"s,
      "\5\6\7\x8\1\1\1\2",
      "\5\6\7\x8" + none + none + none + none + "\1\1\1\1",
  };
  for (const std::string& row : rows) EXPECT_EQ(Read(Picture(2, row)), Pixels()) << &row - rows;
  EXPECT_EQ(Error(), "");

  EXPECT_EQ(Read(Picture(2, "\2\2\0\2\x82\1\0\0"s)), Pixels());
  EXPECT_EQ(Error(), "BFIO 7");
}

TEST_F(RadianceImage, ColoursOfTheEyeBecomeThoseOfTheScreen) {
  std::string text = Picture(5,
                             "\x69\x36\5\x80"    // the screen's red
                             "\x79\x80\x8B\x81"  // its white, as bright as 1
                             "\0\xFF\0\x80"      // beyond its green
                             "\0\0\0\xFF"
                             "\xFF\xFF\xFF\xFF"s);
  text.replace(text.find("rgbe"), 4, "xyze");
  const Pixels pixels = Read(text);
  ASSERT_EQ(pixels.size(), 20u);
  const float expected[][3] = {{1, 0, 0}, {1, 1, 1}, {0, 1.876f, 0}, {0, 0, 0}};
  for (int i = 0; i < 4; ++i) {
    for (int channel = 0; channel < 3; ++channel) {
      const uint8_t* pixel = &pixels[4 * i];
      EXPECT_NEAR(std::ldexp(pixel[channel] / 255.0, pixel[3] - 128), expected[i][channel], 0.015)
          << i << ' ' << channel;
    }
  }
  EXPECT_EQ(pixels[19], 255);  // as bright as can be told
}

}  // namespace
}  // namespace engine
