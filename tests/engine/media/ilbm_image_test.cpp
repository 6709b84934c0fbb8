#include <gtest/gtest.h>

#include "tests/engine/media/picture_fixture.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

class IlbmImage : public PictureFixture {
 protected:
  Pixels Read(const std::string& bytes) const {
    PictureInfo info;
    return ReadIffTga(Write("x.tga.iff", bytes), &info);
  }
};

TEST_F(IlbmImage, PicturesOfOtherProgramsHaveTheirColours) {
  const Source source = ReadSource();
  for (const char* name : {"palette.iff", "raw.iff", "deep.iff", "masked.iff", "palette_masked.iff"}) {
    PictureInfo info;
    const Pixels pixels = ReadIffTga(Fixture(name), &info);
    ASSERT_FALSE(pixels.empty()) << name;
    ASSERT_EQ(info.width, source.width);
    ASSERT_EQ(info.height, source.height);
    EXPECT_FALSE(info.hasAlpha) << name;
    for (int row = 0; row < info.height; ++row) {
      for (int column = 0; column < info.width; ++column) {
        const uint8_t* pixel = &pixels[row * info.RowBytes() + 4 * column];
        const uint8_t* color = source.At(column, row);
        ASSERT_EQ(Pixels(pixel, pixel + 4), (Pixels{255, color[0], color[1], color[2]}))
            << name << ' ' << column << ' ' << row;
      }
    }
  }
  EXPECT_EQ(Error(), "");
}

std::string Chunk(uint32_t id, const std::string& content) {
  return StoredBytes().Put(id, uint32_t(content.size())).Raw(content).bytes;
}

struct Size {
  uint16_t width, height;
};
std::string Bmhd(Size size, uint8_t planes, uint8_t masking = 0, uint8_t compression = 0) {
  StoredBytes header;
  header.Put(size.width, size.height, 0, planes, masking, compression).Repeat(9, uint8_t(0));
  return Chunk(FourCC("BMHD"), header.bytes);
}

std::string Form(const std::string& chunks) {
  return Chunk(FourCC("FORM"), StoredBytes().Put(FourCC("ILBM")).Raw(chunks).bytes);
}

// Two pixels, of the indexes 1 and 2, and their rows of 16 bits.
const std::string kBody = Chunk(FourCC("BODY"), {'\x80', 0, '\x40', 0});

TEST_F(IlbmImage, ChunksOfOddSizeMayBePadded) {
  const std::string palette = Chunk(FourCC("CMAP"), "\1\2\3\4\5\6\7");
  for (const std::string& pad : {std::string(), std::string(1, '\0')}) {
    EXPECT_EQ(Read(Form(Bmhd({2, 1}, 2) + palette + pad + kBody)), (Pixels{255, 4, 5, 6, 255, 0, 0, 0}));
  }
}

TEST_F(IlbmImage, EightPlanesBehindTheColoursAreAlpha) {
  StoredBytes planes;  // the second pixel has bit 7 of red, the first one all of alpha but bit 0
  for (int plane = 0; plane < 32; ++plane)
    planes.Put(uint16_t(plane == 7 ? 0x4000 : plane > 24 ? 0x8000 : 0));
  PictureInfo info;
  const std::string body = Chunk(FourCC("BODY"), planes.bytes);
  EXPECT_EQ(ReadIffTga(Write("x.iff", Form(Bmhd({2, 1}, 24, 8) + body)), &info),
            (Pixels{254, 0, 0, 0, 0, 128, 0, 0}));
  EXPECT_TRUE(info.hasAlpha);
}

TEST_F(IlbmImage, WhatCannotBeShownIsRefused) {
  const std::string room = Chunk(FourCC("BODY"), std::string(1000, '\0'));
  const std::string cases[] = {
      Form(kBody),                                             // of no size
      Form(Chunk(FourCC("BMHD"), std::string(16, 1)) + room),  // the same
      Form(Bmhd({2, 1}, 9) + room),
      Form(Bmhd({2, 1}, 24, 9) + room),
      Form(Bmhd({2, 1}, 1, 0, 2) + room),
      Form(Bmhd({2, 1}, 1)),          // no pixels
      Form(Bmhd({2, 3}, 1) + kBody),  // too few
      Form(Bmhd({999, 99}, 8, 0, 1) + kBody),
      Chunk(FourCC("FORM"), "ILBX" + Bmhd({2, 1}, 1) + kBody),
  };
  for (const std::string& bytes : cases) EXPECT_EQ(Read(bytes), Pixels()) << &bytes - cases;
  EXPECT_EQ(Error(), "");

  EXPECT_EQ(Read(Form(Bmhd({2, 1}, 2, 0, 1) + Chunk(FourCC("BODY"), "\1\x80"))), Pixels());
  EXPECT_EQ(Error(), "BFIO 7");
}

}  // namespace
}  // namespace engine
