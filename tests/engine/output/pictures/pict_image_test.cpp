#include <gtest/gtest.h>

#include "engine/media/picture_import.h"
#include "engine/output/pictures/pict_file.h"
#include "engine/output/pictures/pixel_kinds.h"
#include "engine/runtime/buffered_file.h"
#include "tests/engine/output/output_pictures.h"

namespace engine {
namespace {

using namespace std::string_literals;

class PictImage : public OutputPictures {
 protected:
  PictImage() { frame.settings.pictOutput = true; }

  // As our importer sees it, which reads the files of other programs too.
  std::vector<uint32_t> Read(const std::string& name, PictureInfo& info) {
    FileSpec* file = Spec(name);
    std::vector<uint32_t> pixels;
    if (!QtutPictInfo(file, info)) return pixels;
    pixels.resize(size_t(info.width) * info.height);
    EXPECT_TRUE(QtutReadPict(file, info, reinterpret_cast<uint8_t*>(pixels.data())));
    return pixels;
  }
};

// Runs, pairs and single colours, some of them transparent.
uint32_t PixelAt(int32_t x, int32_t y) {
  const uint32_t step = uint32_t(x / (1 + y % 4)) * 2654435761u >> 7;
  if (step % 5 == 0) return 0;
  return WordOfColor({255, uint8_t(step), uint8_t(step >> 5), uint8_t(step >> 9)});
}

TEST_F(PictImage, EveryWidthAndDepthIsReadBack) {
  std::vector<int32_t> widths = {101, 125, 126, 199, 250, 251, 640};
  for (int32_t width = 1; width <= 70; ++width) widths.push_back(width);
  for (const uint32_t depth : {1, 8, 16, 24, 32}) {
    for (const int32_t width : widths) {
      SCOPED_TRACE(std::to_string(depth) + " bits, width " + std::to_string(width));
      SetPicture(width, 9, depth);
      const auto pixelAt = [=](int32_t x, int32_t y) {
        if (depth == 1) return WordOfColor(PixelAt(x, y) == 0 ? kOpaqueBlack : kOpaqueWhite);
        return PixelAt(x, y);
      };
      WritePicture("out", pixelAt);
      PictureInfo info;
      const std::vector<uint32_t> pixels = Read("out", info);
      ASSERT_EQ(Error(), "");
      ASSERT_EQ(std::pair(info.width, info.height), std::pair(width, 9));
      ASSERT_EQ(pixels.size(), size_t(width) * 9);
      for (int32_t i = 0; i < width * 9; ++i) {
        uint32_t pixel = pixelAt(i % width, i / width);
        if (depth == 8) GreyOverBackground(&pixel, 1, frame.environment.backgroundGrey);
        const ColorARGB expected = pixel == 0 && depth != 32 ? OpaqueBackground() : ColorOfWord(pixel);
        const ColorARGB found = ColorOfWord(pixels[i]);
        const int tolerance = depth == 16 ? 12 : 0;  // noise and fewer bits
        EXPECT_NEAR(found.red, expected.red, tolerance);
        EXPECT_NEAR(found.green, expected.green, tolerance);
        EXPECT_NEAR(found.blue, expected.blue, tolerance);
        EXPECT_EQ(found.alpha, depth == 32 && info.hasAlpha ? expected.alpha : 255);
        ASSERT_FALSE(HasFailure()) << i;
      }
      std::filesystem::remove(folder / "out");
    }
  }
}

TEST_F(PictImage, RowsArePackedAsTheirLengthAsks) {
  const struct {
    int32_t width;
    uint32_t depth;
    std::vector<uint32_t> units;
    std::string row;
  } cases[] = {
      // Below 8 bytes they are as they are. Rows of indexes fill up to an even length.
      {3, 8, {1, 2, 3}, "\1\2\3\0"s},
      {1, 24, {0x04030201}, "\1\2\3\4"},
      {3, 16, {0x102, 0x304, 0x304}, "\1\2\3\4\3\4"},
      {7, 8, std::vector<uint32_t>(7, 5), "\4\xFA\5\0\0"s},
      {70, 1, std::vector<uint32_t>(9, 255), "\4\xF8\xFF\0\0"s},
      {4, 16, {0x102, 0x304, 0x304, 0x304}, "\6\0\1\2\xFE\3\4"s},
      // Channel by channel, with the alpha only when it counts.
      {2, 24, {0x04030201, 0x08070605}, "\x9\1\2\6\1\3\7\1\4\x8"},
      {2, 32, {0x04030201, 0x04030205}, "\x9\1\1\5\xFF\2\xFF\3\xFF\4"},
      // From 251 bytes on they are counted in 16 bits.
      {250, 8, std::vector<uint32_t>(250, 5), "\4\x81\5\x87\5"},
      {251, 8, std::vector<uint32_t>(251, 5), "\0\6\x81\5\x86\5\0\0"s},
  };
  for (const auto& test : cases) {
    const PictFormat format = {.width = test.width, .height = 1, .depth = test.depth};
    FileSpec* file = Spec("out");
    BeginPictFile(file, format);
    const auto start = size_t(BfioWriteLength(file));
    PutPictRow(file, format, test.units.data());
    EndPictFile(file);
    const std::string end = test.row.size() % 2 == 0 ? "\0\xFF"s : "\0\0\xFF"s;
    EXPECT_EQ(folder.Read("out").substr(start), test.row + end) << &test - cases;
  }
}

TEST_F(PictImage, TheHeaderDescribesThePixels) {
  const std::string bounds = "\0\0\0\0\0\1\0\x65"s, none(12, '\0'), inches = "\0\x48\0\0\0\x48\0\0"s;
  const struct {
    uint32_t depth;
    std::string start, kind;
  } cases[] = {
      {1, "\0\x98\x80\x0E"s, "\0\0\0\1\0\1\0\1"s},
      {8, "\0\x98\x80\x66"s, "\0\0\0\x8\0\1\0\x8"s},
      {16, "\0\x9A\0\0\0\xFF\x80\xCA"s, "\0\x10\0\x10\0\3\0\5"s},
      {24, "\0\x9A\0\0\0\xFF\x81\x94"s, "\0\x10\0\x20\0\3\0\x8"s},
      {32, "\0\x9A\0\0\0\xFF\x81\x94"s, "\0\x10\0\x20\0\4\0\x8"s},
  };
  for (const auto& test : cases) {
    SetPicture(101, 1, test.depth);
    WritePicture("out", PixelAt);
    const std::string file = folder.Read("out");
    const char packing = test.depth <= 8 ? 0 : test.depth == 16 ? 3 : 4;
    EXPECT_EQ(file.substr(564, test.start.size() + 44),
              test.start + bounds + "\0\0\0"s + packing + "\0\0\0\0"s + inches + test.kind + none)
        << test.depth;
    EXPECT_EQ(run.animation.outputLength, int64_t(file.size()));
    EXPECT_EQ(LoadBigEndian<uint32_t>(&file[528]), file.size() - 512);
  }
}

TEST_F(PictImage, PalettesAreStoredWithFullChannels) {
  ColorARGB palette[256] = {};
  palette[2] = {0, 10, 20, 30};
  const PictFormat format = {.width = 2, .height = 1, .depth = 8, .palette = palette};
  const uint32_t units[] = {2, 0};
  FileSpec* file = Spec("out");
  BeginPictFile(file, format);
  PutPictRow(file, format, units);
  EndPictFile(file);
  EXPECT_NE(folder.Read("out").find("\0\2\x0A\x0A\x14\x14\x1E\x1E\0\3"s), std::string::npos);
  PictureInfo info;
  EXPECT_EQ(Read("out", info), (std::vector{WordOfColor({255, 10, 20, 30}), WordOfColor(kOpaqueBlack)}));
}

TEST_F(PictImage, TheShortSizeHoldsTheLowBitsOfTheLongOne) {
  SetPicture(400, 300, 32);
  WritePicture("out", [](int32_t x, int32_t y) { return uint32_t(x * 7919 + y) * 2654435761u; });
  const std::string file = folder.Read("out");
  ASSERT_GT(file.size(), 400'000u);
  EXPECT_EQ(LoadBigEndian<uint32_t>(&file[528]), file.size() - 512);
  EXPECT_EQ(LoadBigEndian<uint16_t>(&file[512]), uint16_t(file.size() - 512));
}

TEST_F(PictImage, TooLargeAPictureIsRefusedBeforeItsFileIsMade) {
  const struct {
    int32_t width, height;
    uint32_t depth;
    bool fits;
  } cases[] = {{8191, 1, 32, true},   {8192, 1, 32, false},  {8192, 1, 24, false}, {16383, 1, 16, true},
               {16384, 1, 16, false}, {32766, 1, 8, true},   {32767, 1, 8, false}, {32767, 1, 1, true},
               {1, 32767, 24, true},  {1, 32768, 24, false}, {32768, 1, 1, false}};
  for (const auto& test : cases) {
    ResetErrorState();
    run.animation.outputs.clear();
    folder.Write("out", "somebody's");
    SetPicture(test.width, test.height, test.depth);
    FileSpec* file = Spec("out");
    OpenOutputImage(file);
    EXPECT_EQ(Error(), test.fits ? "" : "PICT 1") << test.width << ' ' << test.depth;
    CloseOutputImage(file);
    EXPECT_EQ(folder.Read("out") == "somebody's", !test.fits);
  }
}

TEST_F(PictImage, TwoFieldsMakeTheSameFileAsOneRender) {
  for (const uint32_t depth : {1, 8, 24, 32}) {
    frame.settings.fieldRendering = frame.settings.secondField = false;
    frame.settings.pictOutput = true;
    SetPicture(61, 12, depth);
    WritePicture("whole", PixelAt);
    frame.settings.fieldRendering = true;
    for (const bool second : {false, true}) {
      frame.settings.secondField = frame.settings.pictOutput = second;
      // Each render shows another moment: only its own rows count.
      WritePicture("fields", [=](int32_t x, int32_t y) {
        return (y % 2 == 1) == second ? PixelAt(x, y) : WordOfColor({255, 99, 99, 99});
      });
    }
    EXPECT_TRUE(folder.Read("fields") == folder.Read("whole")) << depth;
  }
  EXPECT_EQ(Error(), "");
}

}  // namespace
}  // namespace engine
