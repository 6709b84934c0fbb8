#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/engine/media/picture_fixture.h"

namespace engine {
namespace {

using namespace std::string_literals;

class TargaImage : public PictureFixture {
 protected:
  Pixels Read(const std::string& bytes) const {
    PictureInfo info;
    return ReadIffTga(Write("x.tga", bytes), &info);
  }
};

TEST_F(TargaImage, PicturesOfOtherProgramsHaveTheirColours) {
  enum Alpha { opaque, red };
  const struct {
    const char* name;
    int tolerance;  // colours of 5 bits lie up to 8 apart
    bool isGrey;    // of the red channel
    bool hasAlpha;  // a copy of the red channel
  } cases[] = {
      {"color.tga", 0, false, false},     {"color_runs.tga", 0, false, false},
      {"color16.tga", 8, false, false},   {"color16_runs.tga", 8, false, false},
      {"palette16.tga", 8, false, false}, {"palette_runs.tga", 0, false, false},
      {"grey.tga", 0, true, false},       {"grey_runs.tga", 0, true, false},
      {"alpha.tga", 0, false, true},      {"alpha_runs.tga", 0, false, true},
  };
  const Source source = ReadSource();
  for (const auto& test : cases) {
    PictureInfo info;
    const Pixels pixels = ReadIffTga(Fixture(test.name), &info);
    ASSERT_FALSE(pixels.empty()) << test.name;
    ASSERT_EQ(info.width, source.width);
    ASSERT_EQ(info.height, source.height);
    EXPECT_EQ(info.hasAlpha, test.hasAlpha) << test.name;
    for (int row = 0; row < info.height; ++row) {
      for (int column = 0; column < info.width; ++column) {
        const uint8_t* pixel = &pixels[row * info.RowBytes() + 4 * column];
        const uint8_t* color = source.At(column, row);
        ASSERT_EQ(pixel[0], test.hasAlpha ? color[0] : 255) << test.name << ' ' << column << ' ' << row;
        for (int i = 0; i < 3; ++i) {
          ASSERT_LE(std::abs(pixel[i + 1] - color[test.isGrey ? 0 : i]), test.tolerance)
              << test.name << ' ' << column << ' ' << row;
        }
      }
    }
  }
  EXPECT_EQ(Error(), "");
}

// The header up to the size, which is 2 by 2.
constexpr char kNoPalette[] = "\0\0\0\0\0";

std::string Header(char imageType, char pixelBits, const std::string& palette = {}) {
  const std::string size = "\0\0\0\0\2\0\2\0"s;
  const std::string paletteFields = palette.empty() ? std::string(kNoPalette, 5) : palette;
  return "\0"s + char(!palette.empty()) + imageType + paletteFields + size + pixelBits + '\0';
}

TEST_F(TargaImage, PacketsAndPalettesAreUnpacked) {
  const struct {
    std::string bytes;
    Pixels pixels;
  } cases[] = {
      // Rows from the bottom; a packet goes on in the next row.
      {Header(11, 8) + "\x82\7\0\x8"s, {255, 7, 7, 7, 255, 8, 8, 8, 255, 7, 7, 7, 255, 7, 7, 7}},
      {Header(2, 16) + "\x21\4\xFF\x7F\0\0\x1F\0"s,
       {255, 0, 0, 0, 255, 0, 0, 255, 255, 8, 8, 8, 255, 255, 255, 255}},
      // Indexes 1 to 2; others are black.
      {Header(1, 8, "\1\0\2\0\x18"s) + "\1\2\3\4\5\6" + "\0\1\2\3"s,
       {255, 6, 5, 4, 255, 0, 0, 0, 255, 0, 0, 0, 255, 3, 2, 1}},
  };
  for (const auto& test : cases) EXPECT_EQ(Read(test.bytes), test.pixels) << &test - cases;
  EXPECT_EQ(Error(), "");
}

TEST_F(TargaImage, WhatCannotBeShownIsRefused) {
  const std::string pixels(1000, '\1');
  const std::string cases[] = {
      Header(4, 24) + pixels,                    // no such type
      Header(1, 16) + pixels,                    // indexes have 8 bits
      Header(2, 12) + pixels,                    // no such depth
      Header(1, 8, "\0\0\x2C\1\x18"s) + pixels,  // 300 colours
      Header(1, 8, "\2\0\2\0\x18"s) + pixels,    // they begin behind their end
      Header(1, 8, "\0\0\2\0\x0C"s) + pixels,    // no such depth of a colour
      Header(2, 24) + "\1\2\3",                  // too short for its size
  };
  for (const std::string& bytes : cases) EXPECT_EQ(Read(bytes), Pixels()) << &bytes - cases;
  EXPECT_EQ(Error(), "");

  EXPECT_EQ(Read(Header(10, 24) + "\x80\1\2\3\x80\1\2\3"), Pixels());
  EXPECT_EQ(Error(), "BFIO 7");
}

}  // namespace
}  // namespace engine
