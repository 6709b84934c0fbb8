#include "tests/engine/media/import_files.h"

namespace engine {
namespace {

class MovieFramesTest : public ImportFiles {
 protected:
  // Of the first pixel of a picture that has only one grey.
  int GreyAt(FileSpec* file, const PictureInfo& info, double seconds) {
    std::vector<uint8_t> pixels(info.Size());
    if (!QtutReadMovieFrame(file, info, seconds, pixels.data())) return -1;
    EXPECT_EQ(pixels[0], 255);
    return pixels[1];
  }

  static constexpr double kFrame = 1001.0 / 30000;
};

TEST_F(MovieFramesTest, ShowsThePictureOfATimeAndGoesRound) {
  // In the second movie pictures are stored in another order than they are shown.
  for (const char* name : {"ten_greys.mov", "ten_greys_reordered.mov"}) {
    SCOPED_TRACE(name);
    FileSpec* file = Picture(name);
    PictureInfo info;
    ASSERT_TRUE(QtutMovieInfo(file, info));
    EXPECT_EQ(info.width, 32);
    EXPECT_EQ(info.height, 16);
    EXPECT_TRUE(info.isMovie);
    EXPECT_FALSE(info.hasAlpha);
    for (const int number : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 27, 100004}) {
      EXPECT_NEAR(GreyAt(file, info, number * kFrame), number % 10 * 25, 1) << number;
    }
    EXPECT_NEAR(GreyAt(file, info, 3.9 * kFrame), 3 * 25, 1);
    EXPECT_NEAR(GreyAt(file, info, -kFrame), 9 * 25, 1);
    EXPECT_NEAR(GreyAt(file, info, -20 * kFrame), 0, 1);
  }
}

TEST_F(MovieFramesTest, KeepsEveryBitAndTheAlpha) {
  struct Case {
    const char* name;
    uint32_t depthCode;
  };
  for (const Case& movie : {Case{"rgba8_animation.mov", 32}, Case{"rgba8_png.mov", 32},
                            Case{"rgba8_raw.mov", 32}, Case{"rgba16_raw.mov", 64}}) {
    SCOPED_TRACE(movie.name);
    FileSpec* file = Picture(movie.name);
    PictureInfo info;
    ASSERT_TRUE(QtutMovieInfo(file, info));
    EXPECT_EQ(info.depthCode, movie.depthCode);
    EXPECT_TRUE(info.hasAlpha);
    std::vector<uint8_t> pixels(info.Size());
    EXPECT_TRUE(QtutReadMovieFrame(file, info, 0, pixels.data()));
    ExpectPixels(info, pixels, Colors);
  }
}

TEST_F(MovieFramesTest, ReportsWhatIsNoMovieOrHasNoPictures) {
  PictureInfo info;
  EXPECT_FALSE(QtutMovieInfo(Picture("rgb8.png"), info));
  EXPECT_EQ(Error(), "QTUT 12");
  ResetErrorState();
  EXPECT_FALSE(QtutMovieInfo(Picture("only_sound.mov"), info));
  EXPECT_EQ(Error(), "QTUT 13");
}

TEST_F(MovieFramesTest, AMovieCutShortShowsOnlyWhatItStillHas) {
  const std::string whole = test_support::FixtureBytes("ten_greys.mov");
  FileSpec* file = Stored("cut.mov", whole.substr(0, whole.size() - 10));
  PictureInfo info;
  ASSERT_TRUE(QtutMovieInfo(file, info));
  EXPECT_EQ(GreyAt(file, info, 5 * kFrame), 5 * 25);
  EXPECT_EQ(GreyAt(file, info, 9 * kFrame), -1);
  EXPECT_EQ(Error(), "QTUT 40");
}

// So far that the distance to the file's end does not fit into 32 bits.
TEST_F(MovieFramesTest, FramesSaidToLieFarBehindTheEndAreNotRead) {
  std::string bytes = test_support::FixtureBytes("rgba8_raw.mov");
  const size_t table = bytes.find("stco");
  ASSERT_LT(table, bytes.size());
  bytes.replace(table + 12, 4, "\xE0\x96\x96\x96");
  PictureInfo info;
  EXPECT_FALSE(QtutMovieInfo(Stored("far.mov", bytes), info));
  EXPECT_EQ(Error(), "QTUT 13");
}

}  // namespace
}  // namespace engine
