#include <cmath>
#include <filesystem>
#include <set>

#include "engine/maps/images/native_frame.h"
#include "engine/media/picture_import.h"
#include "engine/output/commands/frame_effects.h"
#include "tests/engine/output/output_pictures.h"

namespace engine {
namespace {

using Words = std::vector<uint32_t>;

constexpr int32_t kWidth = 37, kHeight = 22;
constexpr int32_t kFrames = 3;
constexpr double kFrameDuration = 0.1;

class Conversions : public OutputPictures {
 public:
  using Sequence = std::function<ColorARGB(int32_t x, int32_t y, int32_t frameNumber)>;

  Conversions() {
    frame.duration = kFrameDuration;
    AnioSetTempFolder(Spec("temporary"));
    frame.environment.background = {255, 10, 20, 30};
  }

  void Write(const Sequence& colorOf, int32_t width = kWidth, int32_t height = kHeight) {
    AnioDelete(Spec("frames"));
    SetPicture(width, height, 24);
    run.choice = OutputChoice();
    for (int32_t i = 0; i < kFrames; ++i) {
      frame.time = i * kFrameDuration;
      WritePicture("frames", [&](int32_t x, int32_t y) { return WordOfColor(colorOf(x, y, i)); });
    }
    ASSERT_EQ(Error(), "");
  }

  void Convert(const OutputChoice& choice = {}, bool isDithered = false) {
    run.choice = choice;
    frame.settings.colorType = isDithered ? 2 : 0;
    CvtiConvertSequence(Spec("frames"));
  }

  bool LeftNothingElse() const {
    const auto files = std::filesystem::directory_iterator(folder.Path());
    return std::distance(begin(files), end(files)) == 2;  // the frames and the program
  }

  // ---- What is in the file now ----

  std::vector<Words> NativePictures() {
    std::vector<Words> pictures;
    FileSpec* file = Spec("frames");
    BfioOpenRead(file);
    const auto [version, frameCount] = ReadShortLong(file);
    for (uint32_t i = 0; i < frameCount; ++i) {
      const NativeFrame picture = ReadNativeFrame(file);
      EXPECT_EQ(picture.info.depth, 8);
      EXPECT_FLOAT_EQ(picture.info.frameTime, float(i * kFrameDuration));
      EXPECT_EQ(picture.Background(), frame.environment.background);
      Words& words = pictures.emplace_back(size_t(picture.width) * picture.height);
      for (int32_t y = 0; y < picture.height; ++y) {
        ReadNativeRow(file, picture, false, &words[size_t(y) * picture.width]);
      }
      EXPECT_EQ(BfioTell(file), picture.end);
    }
    EXPECT_TRUE(BfioAtEnd(file));
    BfioCloseRead(file);
    return pictures;
  }

  std::vector<Words> MoviePictures() {
    PictureInfo info;
    EXPECT_TRUE(QtutMovieInfo(Spec("frames"), info));
    std::vector<Words> pictures(kFrames, Words(size_t(info.width) * info.height));
    for (int32_t i = 0; i < kFrames; ++i) {
      QtutReadMovieFrame(Spec("frames"), info, (i + 0.5) * kFrameDuration,
                         reinterpret_cast<uint8_t*>(pictures[i].data()));
    }
    return pictures;
  }

  std::vector<Words> PictPicture() {
    PictureInfo info;
    EXPECT_TRUE(QtutPictInfo(Spec("frames"), info));
    Words words(size_t(info.width) * info.height);
    QtutReadPict(Spec("frames"), info, reinterpret_cast<uint8_t*>(words.data()));
    return {words};
  }
};

// 249 colours, of which 64 at a time share a cell, and the three that have their own entries.
ColorARGB FewColors(int32_t x, int32_t y, int32_t frameNumber) {
  const int32_t i = (x / 2 + y * 19 + frameNumber * 100) % 252;
  if (i == 249) return kOpaqueBlack;
  if (i == 250) return kOpaqueWhite;
  if (i == 251) return frame.environment.background;
  return {255, uint8_t(i / 64 * 80), uint8_t(96 + i % 8), uint8_t(200 + i / 8 % 8)};
}

TEST_F(Conversions, KeepFewColorsInEveryFormat) {
  struct Format {
    const char* name;
    std::vector<Words> (Conversions::*read)();
    bool movie, raw, pict, compressed;
    uint32_t compressedDepth = 24;
    uint32_t codec = FourCC("rle ");
  };
  const Format formats[] = {
      {"native", &Conversions::NativePictures, false, false, false, false},
      {"movie", &Conversions::MoviePictures, true, false, false, false},
      {"raw movie", &Conversions::MoviePictures, true, true, false, false},
      {"compressed movie", &Conversions::MoviePictures, true, false, false, true},
      {"compressed movie of 256 colors", &Conversions::MoviePictures, true, false, false, true, 8},
      {"movie of blocks", &Conversions::MoviePictures, true, false, false, true, 8, FourCC("smc ")},
      {"PICT", &Conversions::PictPicture, false, false, true, false},
  };
  for (const auto& format : formats) {
    SCOPED_TRACE(format.name);
    Write(FewColors);
    OutputChoice choice;
    choice.movie = format.movie;
    choice.rawMovie = format.raw;
    choice.pict = format.pict;
    choice.hasMovieSettings = format.compressed;
    choice.movieSettings.frameRate = 10 << 16;
    choice.movieSettings.depth = format.compressedDepth;
    choice.movieSettings.codec = format.codec;
    Convert(choice);
    ASSERT_EQ(Error(), "");
    EXPECT_TRUE(LeftNothingElse());
    const std::vector<Words> pictures = (this->*format.read)();
    ASSERT_EQ(pictures.size(), format.pict ? 1u : size_t{kFrames});
    for (size_t i = 0; i < pictures.size(); ++i) {
      ASSERT_EQ(pictures[i].size(), size_t(kWidth) * kHeight);
      for (int32_t place = 0; place < kWidth * kHeight; ++place) {
        ASSERT_EQ(ColorOfWord(pictures[i][place]), FewColors(place % kWidth, place / kWidth, int32_t(i)))
            << i << ' ' << place;
      }
    }
  }
}

// Each cell in turn gives its most frequent colour.
TEST_F(Conversions, SortThePaletteByCellAndFrequency) {
  constexpr ColorARGB kRare{255, 80, 80, 80}, kFrequent{255, 81, 82, 83}, kOther{255, 200, 0, 0};
  Write([=](int32_t x, int32_t, int32_t) { return x < 5 ? kRare : x < 30 ? kFrequent : kOther; });
  Convert();
  FileSpec* file = Spec("frames");
  BfioOpenRead(file);
  BfioSkip(file, 6);
  const NativeFrame picture = ReadNativeFrame(file);
  BfioCloseRead(file);
  constexpr ColorARGB kGrey{255, 128, 128, 128};
  const std::pair<int, ColorARGB> entries[] = {{0, kOpaqueWhite},  {1, kFrequent}, {2, kOther},
                                               {3, kRare},         {4, kGrey},     {253, kGrey},
                                               {255, kOpaqueBlack}};
  for (const auto& [entry, color] : entries) EXPECT_EQ(picture.palette[entry], color) << entry;
  EXPECT_EQ(picture.info.backgroundIndex, 254);
}

// A colour that is seen often gives way to 254 rare ones when its neighbour has an entry.
TEST_F(Conversions, SpreadThePaletteOverManyColors) {
  constexpr ColorARGB kFirst{255, 129, 129, 129}, kBeside{255, 129, 129, 137};
  const auto colorOf = [=](int32_t x, int32_t y, int32_t) {
    const int32_t i = y * kWidth + x;
    if (i >= 300) return i % 2 ? kFirst : kBeside;
    return ColorARGB{255, uint8_t(i % 7 * 32), uint8_t(i / 7 % 7 * 32), uint8_t(16 + i / 49 * 32)};
  };
  Write(colorOf);
  Convert();
  const Words picture = NativePictures()[0];
  constexpr ColorARGB kCell{255, 131, 131, 131};
  EXPECT_EQ(ColorOfWord(picture[301]), kCell);
  EXPECT_EQ(ColorOfWord(picture[302]), kCell);
  EXPECT_EQ(std::set(picture.begin(), picture.end()).size(), 253u);
}

ColorARGB Landscape(int32_t x, int32_t y, int32_t frameNumber) {
  const double light = 0.6 + 0.4 * std::sin(x / 17.0 + frameNumber);
  return {255, uint8_t(light * y * 2), uint8_t(light * (255 - y)), uint8_t(40 + x * light)};
}

int Difference(ColorARGB a, ColorARGB b) {
  return std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue);
}

// Of the web's 216 colours, which no picture chooses.
ColorARGB NearestOfCube(ColorARGB color) {
  const auto nearest = [](uint8_t channel) { return uint8_t((channel + 25) / 51 * 51); };
  return {255, nearest(color.red), nearest(color.green), nearest(color.blue)};
}

TEST_F(Conversions, ComeCloserToManyColorsThanAFixedPalette) {
  constexpr int32_t kSide = 120;
  Write(Landscape, kSide, kSide);
  Convert();
  const std::vector<Words> pictures = NativePictures();
  for (int32_t i = 0; i < kFrames; ++i) {
    int64_t difference = 0, differenceOfCube = 0;
    for (int32_t place = 0; place < kSide * kSide; ++place) {
      const ColorARGB color = Landscape(place % kSide, place / kSide, i);
      difference += Difference(ColorOfWord(pictures[i][place]), color);
      differenceOfCube += Difference(NearestOfCube(color), color);
    }
    EXPECT_LT(difference, differenceOfCube * 3 / 4) << i;
  }
}

TEST_F(Conversions, CompressPictFiles) {
  constexpr int32_t kSide = 120;
  std::vector<Words> pictures;
  for (const bool compresses : {false, true}) {
    Write(Landscape, kSide, kSide);
    OutputChoice choice;
    choice.pict = true;
    choice.hasMovieSettings = compresses;
    choice.movieSettings.codec = FourCC("jpeg");
    Convert(choice);
    ASSERT_EQ(Error(), "");
    EXPECT_TRUE(LeftNothingElse());
    pictures.push_back(PictPicture()[0]);
  }
  int64_t difference = 0;
  for (size_t i = 0; i < pictures[0].size(); ++i) {
    difference += Difference(ColorOfWord(pictures[0][i]), ColorOfWord(pictures[1][i]));
  }
  EXPECT_GT(difference, 0);
  EXPECT_LT(difference, 12 * kSide * kSide);
}

// Squares of one grey each, and a last column and row alone.
TEST_F(Conversions, DitherAnAreaToItsColor) {
  constexpr int32_t kSide = 33;
  const auto grey = [](int32_t x, int32_t y) { return (y / 2 * 16 + x / 2) % 256; };
  Write(
      [=](int32_t x, int32_t y, int32_t) {
        const auto value = uint8_t(grey(x, y));
        return ColorARGB{255, value, value, value};
      },
      kSide, kSide);
  Convert({}, true);
  const Words picture = NativePictures()[0];
  for (int32_t y = 0; y + 1 < kSide; y += 2) {
    for (int32_t x = 0; x + 1 < 32; x += 2) {
      int32_t sum = 0;
      for (const int32_t place :
           {y * kSide + x, y * kSide + x + 1, (y + 1) * kSide + x, (y + 1) * kSide + x + 1}) {
        sum += ColorOfWord(picture[place]).green;
      }
      EXPECT_NEAR(sum / 4.0, grey(x, y), 2) << x << ' ' << y;
    }
  }
}

// ---- Files that are refused ----

TEST_F(Conversions, LeaveWhatTheyCannotConvert) {
  Write(FewColors);
  const std::string sound = folder.Read("frames");
  const size_t second = 6 + 32 + 3 + LoadBigEndian<uint32_t>(&sound[6 + 24]);
  const struct {
    size_t position;
    std::string bytes;
    std::string error;
  } cases[] = {
      {1, "\4", "CVTI 1"},
      {2, std::string(4, '\0'), "CVTI 2"},
      {6 + 12, "\x10", "CVTI 3"},
      {6 + 23, "\x08", "CVTI 4"},
      {6 + 22, std::string(1, '\0'), "CVTI 5"},
      {6 + 13, "\1", "CVTI 6"},
      {6 + 29, "\2", "CVTI 7"},
      {6 + 31, "\1", "CVTI 8"},
      {6 + 18, std::string(2, '\0'), "CVTI 14"},
      {6 + 20, std::string(2, '\0'), "CVTI 14"},
      {6 + 18, "\1", "CVTI 15"},  // more rows than the frame has
      {second + 21, std::string(1, kWidth + 1), "CVTI 16"},
      {second + 21, std::string(1, kWidth - 1), "CVTI 16"},
      {second + 19, std::string(1, kHeight + 1), "CVTI 17"},
  };
  for (const auto& [position, bytes, error] : cases) {
    ResetErrorState();
    const std::string changed = std::string(sound).replace(position, bytes.size(), bytes);
    folder.Write("frames", changed);
    Convert();
    EXPECT_EQ(Error(), error);
    EXPECT_EQ(folder.Read("frames"), changed) << error;
    EXPECT_TRUE(LeftNothingElse()) << error;
  }
}

TEST_F(Conversions, SurviveDamagedFrames) {
  Write(FewColors);
  const std::string sound = folder.Read("frames");
  int refused = 0;
  for (size_t i = 0; i < sound.size(); i += i < 60 ? 1 : 97) {
    std::string flipped = sound;
    flipped[i] = char(~flipped[i]);
    for (const std::string& damaged : {sound.substr(0, i), flipped}) {
      ResetErrorState();
      folder.Write("frames", damaged);
      Convert({}, i % 2);
      EXPECT_TRUE(LeftNothingElse()) << i;
      if (Error().empty()) continue;
      EXPECT_EQ(folder.Read("frames"), damaged) << i;
      ++refused;
    }
  }
  EXPECT_GT(refused, int(sound.size() / 97));
}

}  // namespace
}  // namespace engine
