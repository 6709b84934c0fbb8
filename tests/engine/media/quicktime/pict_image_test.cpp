#include "tests/engine/media/import_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

class PictImageTest : public ImportFiles {
 protected:
  // A file up to its first instruction.
  static StoredBytes Begin(int16_t width, int16_t height) {
    StoredBytes pict;
    pict.Repeat(512, uint8_t(0)).Put(uint16_t(0)).Put(int16_t(0), int16_t(0), height, width);
    pict.Put(uint16_t(0x0011), uint16_t(0x02FF), uint16_t(0x0C00), int32_t(-1)).Repeat(5, uint32_t(0));
    return pict;
  }
  static StoredBytes& PutRect(StoredBytes& pict, int16_t width, int16_t height) {
    return pict.Put(int16_t(0), int16_t(0), height, width);
  }
  // Colours up to their rows, of which each has the size given.
  static void BeginColors(StoredBytes& pict, int16_t width, int16_t height, uint16_t bits, uint16_t rowBytes,
                          int16_t targetWidth, int16_t targetHeight) {
    pict.Put(uint16_t(0x009A), uint32_t(255), uint16_t(rowBytes | 0x8000));
    PutRect(pict, width, height).Put(uint16_t(0), uint16_t(bits == 16 ? 3 : 4)).Put(0u, 72u << 16, 72u << 16);
    pict.Put(uint16_t(16), bits, uint16_t(3), uint16_t(bits == 16 ? 5 : 8)).Put(0u, 0u, 0u);
    PutRect(pict, width, height);
    PutRect(pict, targetWidth, targetHeight).Put(uint16_t(64));
  }

  std::vector<uint8_t> Read(FileSpec* file, PictureInfo& info) {
    EXPECT_TRUE(QtutPictInfo(file, info));
    std::vector<uint8_t> pixels(info.Size());
    if (!QtutReadPict(file, info, pixels.data())) pixels.clear();
    return pixels;
  }
  std::string ErrorOf(const std::string& bytes) {
    ResetErrorState();
    PictureInfo info;
    FileSpec* file = Stored("broken.pict", bytes);
    EXPECT_FALSE(QtutPictInfo(file, info) &&
                 QtutReadPict(file, info, std::vector<uint8_t>(info.Size()).data()));
    return errors.moduleTag == 0 ? "message " + std::to_string(errors.number) : Error();
  }
};

TEST_F(PictImageTest, ReadsEveryPixelAsOtherProgramsWroteIt) {
  struct Case {
    const char* name;
    bool hasAlpha;
    Drawing drawing;
    int tolerance = 0;
  };
  for (const Case& picture : {Case{"rgba8.pict", true, Colors}, Case{"rgb8.pict", false, Colors},
                              Case{"palette.pict", false, Palette}, Case{"bits.pict", false, Bits},
                              Case{"rgb8_jpeg.pict", false, Colors, 3}}) {
    SCOPED_TRACE(picture.name);
    PictureInfo info;
    const std::vector<uint8_t> pixels = Read(Picture(picture.name), info);
    EXPECT_EQ(info.width, kWidth);
    EXPECT_EQ(info.height, kHeight);
    EXPECT_EQ(info.hasAlpha, picture.hasAlpha);
    ASSERT_FALSE(pixels.empty());
    ExpectPixels(info, pixels, picture.drawing, picture.tolerance);
  }
}

// Four pixels of 16 bits, drawn at twice their size, with a row count of 16 bits where 8 would do.
TEST_F(PictImageTest, DrawsColorsOf16BitsInTheSizeAskedFor) {
  StoredBytes pict = Begin(8, 2);
  BeginColors(pict, 4, 1, 16, 8, 8, 2);
  pict.Put(uint16_t(8), int8_t(-1), uint16_t(0x7C00), int8_t(1), uint16_t(0x001F), uint16_t(0x0060));
  pict.Put(uint16_t(0x00FF));
  PictureInfo info;
  const std::vector<uint8_t> pixels = Read(Stored("small.pict", pict.bytes), info);
  const std::vector<uint8_t> row = {255, 255, 0, 0,   255, 255, 0, 0,   255, 255, 0,  0, 255, 255, 0,  0,
                                    255, 0,   0, 255, 255, 0,   0, 255, 255, 0,   24, 0, 255, 0,   24, 0};
  std::vector<uint8_t> expected = row;
  expected.insert(expected.end(), row.begin(), row.end());
  EXPECT_EQ(pixels, expected);
}

// Nine palette indexes whose row ends on a word, without its last byte.
TEST_F(PictImageTest, DrawsRowsThatLackTheirPadding) {
  StoredBytes pict = Begin(9, 1);
  pict.Put(uint16_t(0x0098), uint16_t(0x800A));
  PutRect(pict, 9, 1).Put(0u, 0u, 0u, 0u, uint16_t(0), uint16_t(8), uint16_t(1), uint16_t(8), 0u, 0u, 0u);
  pict.Put(0u, 0u, uint16_t(0), uint16_t(0xFFFF), uint16_t(0), uint16_t(0));
  PutRect(pict, 9, 1);
  PutRect(pict, 9, 1).Put(uint16_t(64), uint16_t(2), int8_t(-8), uint8_t(0), uint16_t(0x00FF));
  PictureInfo info;
  const std::vector<uint8_t> pixels = Read(Stored("short.pict", pict.bytes), info);
  ASSERT_EQ(pixels.size(), 36u);
  EXPECT_EQ(std::vector(pixels.end() - 4, pixels.end()), (std::vector<uint8_t>{255, 255, 0, 0}));
}

// The first version of the format has instructions of a single byte, and only black and white.
TEST_F(PictImageTest, DrawsBitsOfTheOldFormat) {
  StoredBytes pict;
  pict.Repeat(512, uint8_t(0)).Put(uint16_t(0));
  PutRect(pict, 3, 1).Put(uint16_t(0x1101), uint8_t(0x90), uint16_t(2));
  for (int i = 0; i < 3; ++i) PutRect(pict, 3, 1);
  pict.Put(uint16_t(0), uint16_t(0x4000), uint8_t(0xFF));
  PictureInfo info;
  EXPECT_EQ(Read(Stored("old.pict", pict.bytes), info),
            (std::vector<uint8_t>{255, 255, 255, 255, 255, 0, 0, 0, 255, 255, 255, 255}));
}

TEST_F(PictImageTest, RefusesWhatIsNotDrawnInPixels) {
  StoredBytes line = Begin(8, 8);
  line.Put(uint16_t(0x0020), 0u, 0x00080008u, uint16_t(0x00FF));
  EXPECT_EQ(ErrorOf(line.bytes), "message 4");
}

TEST_F(PictImageTest, ReportsDamagedFiles) {
  EXPECT_EQ(ErrorOf("no picture at all"), "QTUT 9");

  const std::string whole = test_support::FixtureBytes("palette.pict");
  EXPECT_EQ(ErrorOf(whole.substr(0, whole.size() * 3 / 4)), "QTUT 27");

  // The palette's number of colours, and the index of its first one, beyond what it can hold.
  const size_t table = whole.find(std::string("\0\x0C\0\0\0\0\0\0\x33", 9));
  ASSERT_LT(table, whole.size());
  std::string tooMany = whole, tooFar = whole;
  tooMany.replace(table, 2, "\xFF\xFF");
  tooFar.replace(table + 2, 2, "\x7F\xFF");
  EXPECT_EQ(ErrorOf(tooMany), "QTUT 27");
  EXPECT_EQ(ErrorOf(tooFar), "QTUT 27");
}

}  // namespace
}  // namespace engine
