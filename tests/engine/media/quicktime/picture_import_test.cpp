#include "engine/media/picture_import.h"

#include <tiffio.h>
#include <zlib.h>

#include "tests/engine/media/import_files.h"

namespace engine {
namespace {

class PictureImportTest : public ImportFiles {
 protected:
  struct Case {
    const char* name;
    uint32_t depthCode;
    bool hasAlpha;
    Drawing drawing;
    int tolerance = 0;
  };
  static const Case kPictures[];

  std::vector<uint8_t> Read(FileSpec* file, const PictureInfo& info) {
    std::vector<uint8_t> pixels(info.Size());
    EXPECT_TRUE(QtutReadImage(file, info, pixels.data()));
    return pixels;
  }

  // Seen only when the pixels are read.
  void ExpectDamage(const std::string& bytes) {
    FileSpec* file = Stored("damaged", bytes);
    PictureInfo info;
    ASSERT_TRUE(QtutImageInfo(file, info));
    std::vector<uint8_t> pixels(info.Size());
    EXPECT_FALSE(QtutReadImage(file, info, pixels.data()));
    EXPECT_EQ(Error(), "QTUT 22");
    ResetErrorState();
  }
};

const PictureImportTest::Case PictureImportTest::kPictures[] = {
    {"rgb8.png", 32, false, Colors},
    {"rgba8_interlaced.png", 32, true, Colors},
    {"grey_alpha8.png", 32, true, Greys},
    {"grey16.png", 16, false, Greys},
    {"grey_alpha16.png", 33, true, Greys},
    {"rgb16.png", 48, false, Colors},
    {"rgba16.png", 64, true, Colors},
    {"palette_alpha.png", 32, true, Palette},
    {"bits.png", 32, false, Bits},
    {"rgb8.jpg", 32, false, Colors, 3},
    {"rgb8_progressive.jpg", 32, false, Colors, 3},
    {"grey8.jpg", 32, false, Greys, 2},
    {"cmyk8.jpg", 32, false, Colors, 3},  // with a marker, and light in place of ink
    {"cmyk8_as_ink.jpg", 32, false, Colors, 3},
    {"rgba8_lzw.tif", 32, true, Colors},
    {"grey16_big_endian.tif", 16, false, Greys},
    {"grey_alpha16.tif", 33, true, Greys},
    {"rgb16.tif", 48, false, Colors},
    {"rgba16.tif", 64, true, Colors},
    {"palette.tif", 32, false, Palette},
    {"bits.tif", 32, false, Bits},
    {"cmyk8.tif", 32, false, Colors, 1},
    {"cmyk16.tif", 48, false, Colors, 1},
    {"rgba8_tiles.tif", 32, true, Colors},
    {"rgb16_plane_tiles.tif", 48, false, Colors},
    {"rgba8_multiplied.tif", 32, true, HalfCovered, 1},
    {"rgb8_large.tif", 32, false, Colors},  // made for more than 4 GB
    {"rgb8_jpeg.tif", 32, false, Colors, 4},
    {"rgb8_jpeg_tile.tif", 32, false, Colors, 3},
    {"rgb8_video.tif", 32, false, Colors, 2},
    {"rgb8_video_black.tif", 32, false, Colors, 3},  // which is not 0
    {"rgba8.psd", 32, true, Colors},
    {"rgba8_runs.psd", 32, true, Colors},  // with an empty run behind each row
    {"rgb16.psd", 48, false, Colors},
    {"cmyk16_runs.psb", 48, false, Colors, 1},
    {"rgba8.sgi", 32, true, Colors},
    {"rgb16.sgi", 48, false, Colors},
    {"rgb8.bmp", 32, false, Colors},
    {"rgba8.bmp", 32, true, Colors},
    {"palette.bmp", 32, false, Palette},
    {"palette.gif", 32, false, Palette},
    {"palette_alpha.gif", 32, true, Palette},
    {"rgb8.jp2", 32, false, Colors},
    {"rgba16.jp2", 64, true, Colors},
};

TEST_F(PictureImportTest, ReadsEveryPixelAsOtherProgramsWroteIt) {
  for (const Case& picture : kPictures) {
    SCOPED_TRACE(picture.name);
    FileSpec* file = Picture(picture.name);
    PictureInfo info;
    ASSERT_TRUE(QtutImageInfo(file, info));
    EXPECT_EQ(info.width, kWidth);
    EXPECT_EQ(info.height, kHeight);
    EXPECT_EQ(info.depthCode, picture.depthCode);
    EXPECT_EQ(info.hasAlpha, picture.hasAlpha);
    ExpectPixels(info, Read(file, info), picture.drawing, picture.tolerance);
  }
}

TEST_F(PictureImportTest, GivesDeepPicturesIn8BitsToWhoAsksForThem) {
  for (const Case& picture : kPictures) {
    SCOPED_TRACE(picture.name);
    FileSpec* file = Picture(picture.name);
    PictureInfo info;
    ASSERT_TRUE(QtutImageInfo(file, info));
    info.depthCode = 32;
    ExpectPixels(info, Read(file, info), picture.drawing, picture.tolerance);
  }
}

TEST_F(PictureImportTest, LeavesUnknownFilesToOthers) {
  using namespace std::string_literals;
  PictureInfo info;
  for (const std::string& bytes :
       {""s, "B"s, "\0\5\0\0\0\1"s, "BM, as a letter may begin"s, "\x89PNG\r\n\x1A\n"s}) {
    EXPECT_FALSE(QtutImageInfo(Stored("unknown", bytes), info));
    EXPECT_EQ(Error(), "");
  }
  uint8_t pixels[4];
  EXPECT_FALSE(QtutReadImage(Stored("unknown", "text"), info, pixels));
  EXPECT_EQ(errors.moduleTag, 0u);
  EXPECT_EQ(errors.number, 4);
}

// Not even where a decoder would show the part that is there.
TEST_F(PictureImportTest, ReportsPicturesCutShort) {
  for (const Case& picture : kPictures) {
    SCOPED_TRACE(picture.name);
    const std::string whole = test_support::FixtureBytes(picture.name);
    PictureInfo info;
    ASSERT_TRUE(QtutImageInfo(Picture(picture.name), info));
    std::vector<uint8_t> pixels(info.Size());
    EXPECT_FALSE(QtutReadImage(Stored("cut", whole.substr(0, whole.size() / 2)), info, pixels.data()));
    EXPECT_EQ(Error(), "QTUT 22");
    ResetErrorState();
  }
}

TEST_F(PictureImportTest, ReportsFilesThatDoNotFitIntoMemory) {
  for (const Case& picture : kPictures) {
    SCOPED_TRACE(picture.name);
    FileSpec* file = Picture(picture.name);
    const auto taken = int64_t(HeapFreeBudget() - 64);  // enough for the file's mark
    HeapReserve(taken);
    PictureInfo info;
    EXPECT_FALSE(QtutImageInfo(file, info));
    EXPECT_EQ(errors.kind, kOutOfMemory);
    HeapReserve(-taken);
    ResetErrorState();
  }
}

enum TiffTag : uint16_t {
  kBits = 258,
  kPacking = 259,
  kColors = 262,
  kBitOrder = 266,
  kStripSizes = 279,
  kPrediction = 317,
  kTilePlaces = 324,
  kTileSizes = 325,
  kVideoParts = 530,  // pixels that share their colours
};

size_t EntryOf(const std::string& file, TiffTag tag) {
  size_t entry = LoadLittleEndian<uint32_t>(&file[4]) + 2;
  while (LoadLittleEndian<uint16_t>(&file[entry]) != tag) entry += 12;
  return entry;
}

// Sets the tag's first number.
std::string WithTag(std::string file, TiffTag tag, uint16_t number) {
  constexpr uint16_t kShort = 3;
  const size_t entry = EntryOf(file, tag);
  const size_t size = LoadLittleEndian<uint16_t>(&file[entry + 2]) == kShort ? 2 : 4;
  const bool isHere = LoadLittleEndian<uint32_t>(&file[entry + 4]) * size <= 4;
  StoreLittleEndian(&file[isHere ? entry + 8 : LoadLittleEndian<uint32_t>(&file[entry + 8])], number);
  return file;
}

TEST_F(PictureImportTest, LeavesTiffFilesOfKindsThatItDoesNotKnow) {
  const std::string tiles = test_support::FixtureBytes("rgba8_tiles.tif");
  PictureInfo info;
  for (const std::string& file : {
           test_support::FixtureBytes("half_floats.tif"),
           WithTag(tiles, kBits, 7),         // of the first sample only
           WithTag(tiles, kPacking, 6),      // JPEG of an older kind
           WithTag(tiles, kPacking, 34661),  // JBIG
           WithTag(tiles, kColors, 8),       // Lab
       }) {
    EXPECT_FALSE(QtutImageInfo(Stored("unknown", file), info));
    EXPECT_EQ(Error(), "");
  }
}

// Such documents have a white area in its place.
TEST_F(PictureImportTest, LeavesPhotoshopDocumentsSavedWithoutTheirPicture) {
  using namespace std::string_literals;
  constexpr size_t kResources = 30;  // their size, then they themselves
  std::string document = test_support::FixtureBytes("rgba8_runs.psd");
  const std::string version = "8BIM\x04\x21\0\0\0\0\0\5\0\0\0\1\0\0"s;
  const auto size = LoadBigEndian<uint32_t>(&document[kResources]);
  StoreBigEndian(&document[kResources], uint32_t(size + version.size()));
  document.insert(kResources + 4 + size, version);
  PictureInfo info;
  EXPECT_FALSE(QtutImageInfo(Stored("layers.psd", document), info));
  document[kResources + 4 + size + version.size() - 2] = 1;
  EXPECT_TRUE(QtutImageInfo(Stored("picture.psd", document), info));
}

// Decoders would fill the rest with black, or with what lies in memory.
TEST_F(PictureImportTest, ReportsStripsAndTilesCutShort) {
  const struct {
    const char* name;
    TiffTag tag;
    uint16_t number;
  } cases[] = {
      {"rgba8_tiles.tif", kTileSizes, 100}, {"rgba8_tiles.tif", kTilePlaces, 0},
      {"rgba8_lzw.tif", kStripSizes, 500},  {"rgb16.tif", kStripSizes, 200},
      {"rgb8_jpeg.tif", kStripSizes, 200},
  };
  for (const auto& [name, tag, number] : cases) {
    SCOPED_TRACE(name);
    ExpectDamage(WithTag(test_support::FixtureBytes(name), tag, number));
  }
}

// The library would ignore them, and show something else.
TEST_F(PictureImportTest, ReportsTiffFilesWithDamagedTags) {
  const struct {
    const char* name;
    TiffTag tag;
  } cases[] = {{"rgba8_lzw.tif", kPrediction}, {"rgb16.tif", kBitOrder}, {"rgb8_video.tif", kVideoParts}};
  for (const auto& [name, tag] : cases) {
    SCOPED_TRACE(name);
    std::string bytes = test_support::FixtureBytes(name);
    StoreLittleEndian(&bytes[EntryOf(bytes, tag) + 4], uint32_t{100});  // numbers
    ExpectDamage(bytes);
  }
}

// The JPEG data tell of them too.
TEST_F(PictureImportTest, ReadsTiffFilesWithoutTheTagOfVideoParts) {
  std::string bytes = test_support::FixtureBytes("rgb8_jpeg.tif");
  StoreLittleEndian(&bytes[EntryOf(bytes, kVideoParts)], uint16_t{65000});  // which nobody knows
  FileSpec* const file = Stored("parts.tif", bytes);
  PictureInfo info;
  ASSERT_TRUE(QtutImageInfo(file, info));
  ExpectPixels(info, Read(file, info), Colors, 4);
}

// The library needs a block for all its pixels.
TEST_F(PictureImportTest, ReadsTiffFilesOfOneLargeStrip) {
  constexpr uint32_t kSide = 1500;
  std::vector<uint8_t> greys(3 * kSide * kSide, 100);
  TIFF* const tiff = TIFFOpen((folder / "strip.tif").c_str(), "w");
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kSide);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kSide);
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kSide);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_YCBCR);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_JPEG);
  TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
  TIFFWriteEncodedStrip(tiff, 0, greys.data(), tmsize_t(greys.size()));
  TIFFClose(tiff);

  PictureInfo info;
  FileSpec* const file = Spec("strip.tif");
  ASSERT_TRUE(QtutImageInfo(file, info));
  const std::vector<uint8_t> pixels = Read(file, info);
  EXPECT_NEAR(pixels[1], 100, 2);
  EXPECT_NEAR(pixels.back(), 100, 2);
}

// Some programs pack as many rows into the last strip as into the others.
TEST_F(PictureImportTest, ReadsTiffFilesWhoseLastStripHasTooManyRows) {
  constexpr uint32_t kSide = 100, kRows = 32;
  const auto greyAt = [](uint32_t x, uint32_t y) { return uint8_t(x % 5 * 50 + y % 3 * 9); };
  TIFF* const tiff = TIFFOpen((folder / "strips.tif").c_str(), "w");
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kSide);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kSide);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_ADOBE_DEFLATE);
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kRows);
  for (uint32_t strip = 0; strip * kRows < kSide; ++strip) {
    uint8_t rows[kRows * kSide], packed[2 * sizeof rows];
    for (uint32_t i = 0; i < sizeof rows; ++i) rows[i] = greyAt(i % kSide, strip * kRows + i / kSide);
    uLongf size = sizeof packed;
    ASSERT_EQ(compress(packed, &size, rows, sizeof rows), Z_OK);
    TIFFWriteRawStrip(tiff, strip, packed, tmsize_t(size));
  }
  TIFFClose(tiff);

  PictureInfo info;
  FileSpec* const file = Spec("strips.tif");
  ASSERT_TRUE(QtutImageInfo(file, info));
  const std::vector<uint8_t> pixels = Read(file, info);
  for (uint32_t i = 0; i < kSide * kSide; ++i)
    ASSERT_EQ(pixels[4 * i + 1], greyAt(i % kSide, i / kSide)) << i;
}

}  // namespace
}  // namespace engine
