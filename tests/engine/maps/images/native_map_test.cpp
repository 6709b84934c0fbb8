#include "common/four_char_code.h"
#include "tests/engine/maps/map_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;
using Texels = std::vector<int>;

// A frame as a file stores it, 3 × 2 unless told otherwise.
struct Frame {
  int depth = 24;
  int alphaBits = 0;
  std::string body;
  int codedRuns = 1;
  int kind = depth <= 8;
  std::string palette = depth <= 8 ? std::string((1 << depth) * 3, '\0') : "";
  int backgroundIndex = 0;
  Rect16 rect{0, 0, 2, 3};
  int paletteCount = int(palette.size()) / 3;

  std::string Bytes() const {
    StoredBytes bytes;
    bytes.Put(0.f, uint64_t(0), uint8_t(depth), uint8_t(kind), rect.top, rect.left, rect.bottom, rect.right);
    bytes.Put(uint8_t(codedRuns), uint8_t(alphaBits), uint32_t(body.size()), uint16_t(paletteCount));
    return bytes.Put(uint16_t(backgroundIndex)).Raw(palette + body).bytes;
  }
};

std::string FileOf(const std::vector<Frame>& frames, uint16_t version = 5) {
  StoredBytes file;
  file.Put(version, uint32_t(frames.size()));
  for (const Frame& picture : frames) file.Raw(picture.Bytes());
  return file.bytes;
}

class NativeMap : public MapFiles {
 protected:
  MapImageRec LoadFrames(const std::vector<Frame>& frames, uint32_t faceCount = 1, int32_t frameNumber = 0) {
    folder.Write("map.img", FileOf(frames));
    return Load("map.img", {}, faceCount, frameNumber);
  }
  std::string ErrorOf(const std::string& file, const std::string& matte = {}) {
    ResetErrorState();
    folder.Write("map.img", file);
    if (!matte.empty()) folder.Write("matte.img", matte);
    Load("map.img", matte.empty() ? "" : "matte.img");
    return Error();
  }
};

// Larger than a tile, in both directions.
TEST_F(NativeMap, ShowsWhatTheEngineHasRendered) {
  const auto grey = [](int32_t x, int32_t y) { return uint8_t(x * 7 + y * 3); };
  const auto pixel = [&](int32_t x, int32_t y) {
    return WordOfColor({255, grey(x, y), grey(x, y), grey(x, y)});
  };
  for (const uint32_t depth : {8, 24, 32}) {
    SetPicture(300, 150, depth);
    WritePicture("rendered" + std::to_string(depth) + ".img", pixel);
    const MapImageRec image = Load("rendered" + std::to_string(depth) + ".img");
    ASSERT_EQ(Error(), "");
    EXPECT_EQ(image.imageRect, (Rect{0, 0, 150, 300, 300, 150}));
    EXPECT_EQ(image.depthCode, depth == 8 ? 8u : 32u);
    EXPECT_EQ(image.matted, depth != 32);
    for (const auto& [x, y] : {std::pair(0, 0), {299, 0}, {64, 64}, {257, 70}, {0, 149}, {299, 149}}) {
      const int value = grey(x, y);
      if (depth == 8) {
        const AlphaColor& color = image.palettes[0][Texel(image, x, y)[0]];
        EXPECT_FLOAT_EQ(color.color.green * 255, value);
        EXPECT_FLOAT_EQ(color.alpha * 255, value);
      } else {
        EXPECT_EQ(Texel(image, x, y), (Texels{depth == 32 ? 255 : value, value, value, value}));
      }
    }
  }
}

// Packets repeat a unit up to 128 times, or hold literal ones.
TEST_F(NativeMap, DecodesEveryKindOfPixel) {
  const std::string direct16("\x82\x7F\xFF\0\x1F\0\0\x02\x7C\0", 10);
  const struct {
    Frame frame;
    Texels last;  // of the first row
    Texels below;
  } cases[] = {
      {{1, 0, "\x81\x20\x80"}, {1}, {1}},
      {{2, 0, "\x81\x1B\xC0"}, {2}, {3}},
      {{4, 0, "\x83\x12\x3F\x45\x6F"}, {3}, {4}},
      {{8, 0, "\x02\x07\x02\x09"}, {7}, {9}},
      {{16, 0, direct16}, {0, 0, 0, 0}, {255, 255, 0, 0}},
      {{24, 0, "\x02\x0A\xC8\x1E\x02zzz"}, {200, 10, 200, 30}, {122, 122, 122, 122}},
      {{24, 8, "\x02\x05\x0A\xC8\x1E\x02zzzz"}, {5, 10, 200, 30}, {122, 122, 122, 122}},
      {{8, 0, "abcdef", 0}, {'c'}, {'d'}},
      {{24, 0, "abcabcabzghighighi", 0}, {'z', 'a', 'b', 'z'}, {'i', 'g', 'h', 'i'}},
  };
  for (const auto& c : cases) {
    const MapImageRec image = LoadFrames({c.frame});
    ASSERT_EQ(Error(), "") << c.frame.depth;
    EXPECT_EQ(Texel(image, 2, 0), c.last) << c.frame.depth;
    EXPECT_EQ(Texel(image, 0, 1), c.below) << c.frame.depth;
  }
}

TEST_F(NativeMap, TakesItsBackgroundFromThePalette) {
  Frame picture{1, 0, "\x01\xC0"};
  picture.palette = "\x33\xFF\x33xyz";
  EXPECT_FLOAT_EQ(LoadFrames({picture}).background.color.red, 0.2f);
  EXPECT_FLOAT_EQ(LoadFrames({picture}).background.alpha, 1);
  picture.backgroundIndex = 2;
  EXPECT_EQ(LoadFrames({picture}).background.alpha, 0);

  // Direct colours have no use for more than the background; the texels follow behind all entries.
  Frame direct{24, 0, "\x05zzz"};
  direct.palette = std::string(3 * 1000, '\xFF');
  direct.paletteCount = 1000;
  direct.backgroundIndex = 500;
  const MapImageRec image = LoadFrames({direct});
  EXPECT_EQ(image.background.alpha, 0);
  EXPECT_EQ(Texel(image, 2, 1), (Texels{122, 122, 122, 122}));
}

// Frames go round. The others are cut to the size of the first, or leave texels empty.
TEST_F(NativeMap, GivesEachSideOfACubeAFrame) {
  const std::vector<Frame> frames = {{24, 0, "\x05zzz"}, {24, 0, "\x05yyy"}, {24, 0, "\x0Bxxx"}};
  std::vector<Frame> sizes = frames;
  sizes[1].rect = {0, 0, 1, 6};
  sizes[2].rect = {5, 5, 9, 8};
  const struct {
    int32_t frameNumber;
    std::string faces;
  } cases[] = {{0, "zyxzyx"}, {1, "zyxzyx"}, {-1, "zyxzyx"}};
  for (const auto& c : cases) {
    const MapImageRec image = LoadFrames(sizes, 6, c.frameNumber);
    ASSERT_EQ(Error(), "");
    for (int face = 0; face < 6; ++face) {
      const int letter = c.faces[face];
      EXPECT_EQ(Texel(image, 2, 0, face)[3], letter) << face;
      EXPECT_EQ(Texel(image, 0, 1, face)[3], letter == 'y' ? 0 : letter) << face;
    }
  }
  EXPECT_EQ(Texel(LoadFrames(frames, 1, 4), 0, 0)[3], 'y');
  EXPECT_EQ(Texel(LoadFrames(frames, 1, -1), 0, 0)[3], 'x');
}

TEST_F(NativeMap, SamplesAnImageFromItsCornerWhereverThatLies) {
  Frame picture{24, 0, "\x82zzzyyyxxx\x02www"};
  picture.rect = {-7, 100, -5, 103};
  const MapImageRec image = LoadFrames({picture});
  EXPECT_EQ(image.imageRect, (Rect{0, 0, 2, 3, 3, 2}));
  EXPECT_EQ(image.cropRect, image.imageRect);
  EXPECT_EQ(Texel(image, 1, 0)[1], 'y');
}

TEST_F(NativeMap, RefusesHeadersThatMakeNoSense) {
  const auto with = [](auto change) {
    Frame picture{8, 0, "\x05z"};
    change(picture);
    return FileOf({picture});
  };
  EXPECT_EQ(ErrorOf(FileOf({{8, 0, "\x05z"}}, 4)), "TRTN 9");
  EXPECT_EQ(ErrorOf(FileOf({})), "TRTN 10");
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.codedRuns = 2; })), "TRTN 11");
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.alphaBits = 8; })), "TRTN 12");
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.kind = 0; })), "TRTN 13");
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.paletteCount = 255; })), "TRTN 14");
  EXPECT_EQ(ErrorOf(FileOf({{16, 8, "\x05zz"}})), "TRTN 15");
  EXPECT_EQ(ErrorOf(FileOf({{24, 8, "\x05zzzz", 1, 1}})), "TRTN 16");
  EXPECT_EQ(ErrorOf(FileOf({{32, 0, "\x05zzzz", 1, 2}})), "TRTN 17");  // depths are no colours
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.rect = {5, 5, 5, 9}; })), "TRTN 23");
  EXPECT_EQ(ErrorOf(with([](Frame& f) { f.rect = {5, 5, 9, -5}; })), "TRTN 23");
}

// Whatever is left of a file gives the error of its end.
TEST_F(NativeMap, RefusesFilesThatAreCut) {
  const std::string file = FileOf({{8, 0, "\x80x\x80y\x80x\x02z"}});
  for (size_t length = 0; length < file.size(); length += length < 50 ? 1 : 97) {
    EXPECT_EQ(ErrorOf(file.substr(0, length)).substr(0, 4), "BFIO") << length;
  }
}

}  // namespace
}  // namespace engine
