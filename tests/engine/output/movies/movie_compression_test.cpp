#include "engine/output/movies/movies.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/output/output_pictures.h"

namespace engine {
namespace {

using test_support::MovieTrack;
using test_support::Picture;
using test_support::ReadMovie;

constexpr int kWidth = 37, kHeight = 19;
constexpr ColorARGB kBackground{255, 0, 255, 0};

// Colours that are transparent at the left, and greys below them.
ColorARGB PixelAt(int x, int y, int number) {
  const auto level = [](int value) { return uint8_t(value % 256); };
  const auto alpha = uint8_t(x < 4 ? 0 : x < 8 ? 128 : 255);
  if (y > 12) return {alpha, level(x * 7 + number), level(x * 7 + number), level(x * 7 + number)};
  return {alpha, level(x * 7), level(y * 13), level((x + y) * 4 + number * 40)};
}

ColorARGB OverBackground(ColorARGB pixel) {
  const auto mix = [&](int over, int under) {
    return uint8_t((over * pixel.alpha + under * (256 - pixel.alpha)) >> 8);
  };
  if (pixel.alpha == 255) return pixel;
  if (pixel.alpha == 0) return kBackground;
  return {255, mix(pixel.red, 0), mix(pixel.green, 255), mix(pixel.blue, 0)};
}

uint8_t Brightness(ColorARGB color) {
  return uint8_t(0.299 * color.red + 0.587 * color.green + 0.114 * color.blue + 0.01);
}
ColorARGB Grey(ColorARGB color) {
  const uint8_t grey = Brightness(color);
  return {255, grey, grey, grey};
}

// What a movie shows of a pixel.
struct Movie {
  uint32_t codec, depth;
  int storedDepth;
  int tolerance;
  ColorARGB (*show)(ColorARGB pixel) = OverBackground;
};
constexpr ColorARGB (*kKept)(ColorARGB) = [](ColorARGB pixel) { return pixel; };
constexpr ColorARGB (*kGreys)(ColorARGB) = [](ColorARGB pixel) { return Grey(OverBackground(pixel)); };
constexpr ColorARGB (*kBits)(ColorARGB) = [](ColorARGB pixel) {
  return Brightness(OverBackground(pixel)) < 128 ? kOpaqueBlack : kOpaqueWhite;
};
const Movie kMovies[] = {
    {FourCC("rle "), 1, 1, 0, kBits},   {FourCC("rle "), 8, 8, 26},  {FourCC("rle "), 40, 8, 2, kGreys},
    {FourCC("rle "), 16, 16, 7},        {FourCC("rle "), 24, 24, 0}, {FourCC("rle "), 32, 32, 0, kKept},
    {FourCC("raw "), 16, 16, 7},        {FourCC("raw "), 24, 24, 0}, {FourCC("raw "), 32, 32, 0, kKept},
    {FourCC("jpeg"), 32, 24, 8},        {FourCC("png "), 24, 24, 0}, {FourCC("png "), 8, 24, 0},
    {FourCC("png "), 32, 32, 0, kKept},
};

class MovieCompression : public OutputPictures {
 protected:
  MovieCompression() {
    SetPicture(kWidth, kHeight, 32);
    frame.environment.background = kBackground;
  }

  // All in one file.
  void WriteFrames(int first, int last) {
    AnioDelete(Spec("frames"));
    for (int number = first; number <= last; ++number) {
      WritePicture("frames", [=](int x, int y) { return WordOfColor(PixelAt(x, y, number)); });
    }
  }

  bool Compress(const Movie& movie) {
    MovieSettingsRec settings;
    settings.codec = movie.codec;
    settings.depth = movie.depth;
    settings.frameRate = 25 << 16;
    return QtutCompressMovieFrame(settings, Spec("frames"), Spec("movie.mov"),
                                  [](double share) { shares.push_back(share), CheckHostCallback(); });
  }

  static void ExpectFrame(const Picture& picture, int number, const Movie& movie) {
    ASSERT_EQ(picture.width, kWidth);
    ASSERT_EQ(picture.height, kHeight);
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const ColorARGB expected = movie.show(PixelAt(x, y, number)), found = picture.At(x, y);
        EXPECT_EQ(found.alpha, expected.alpha);
        EXPECT_NEAR(found.red, expected.red, movie.tolerance) << x << ", " << y;
        EXPECT_NEAR(found.green, expected.green, movie.tolerance) << x << ", " << y;
        EXPECT_NEAR(found.blue, expected.blue, movie.tolerance) << x << ", " << y;
        if (HasFailure()) return;
      }
    }
  }

  static inline std::vector<double> shares;
};

TEST_F(MovieCompression, ShowsEveryFrameInTheChosenCodecAndDepth) {
  for (const Movie& movie : kMovies) {
    SCOPED_TRACE(std::string(FourCCToPString(movie.codec).View()) + std::to_string(movie.depth));
    AnioDelete(Spec("movie.mov"));
    shares.clear();
    WriteFrames(0, 1);
    EXPECT_TRUE(Compress(movie));
    EXPECT_TRUE(std::ranges::is_sorted(shares));
    EXPECT_EQ(shares.back(), 1);
    WriteFrames(2, 2);
    EXPECT_TRUE(Compress(movie));
    ASSERT_EQ(Error(), "");

    const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
    ASSERT_EQ(tracks.size(), 1u);
    EXPECT_EQ(tracks[0].codec, FourCCToPString(movie.codec).View());
    EXPECT_EQ(tracks[0].depth, movie.storedDepth);
    EXPECT_DOUBLE_EQ(tracks[0].seconds, 3 / 25.0);
    ASSERT_EQ(tracks[0].pictures.size(), 3u);
    for (int i = 0; i < 3; ++i) ExpectFrame(tracks[0].pictures[i], i, movie);
  }
}

TEST_F(MovieCompression, APictFileIsOneFrame) {
  const Movie movie = {FourCC("png "), 24, 24, 0};
  frame.settings.bitsPerPixel = 24;
  frame.settings.pictOutput = true;
  WritePicture("frame.pct", [](int x, int y) { return WordOfColor(PixelAt(x, y, 0)); });
  EXPECT_TRUE(
      QtutCompressMovieFrame({.codec = movie.codec}, Spec("frame.pct"), Spec("movie.mov"), [](double) {}));
  const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
  ASSERT_EQ(tracks.size(), 1u);
  ASSERT_EQ(tracks[0].pictures.size(), 1u);
  ExpectFrame(tracks[0].pictures[0], 0, movie);
}

TEST_F(MovieCompression, AStopPutsBackWhatTheMovieHeld) {
  const Movie movie = {FourCC("png "), 32, 32, 0};
  static int turnsLeft;
  static InterfaceRec* watched;
  watched = record.get();
  record->callbackDue = 1;
  record->progressCallback = [] { watched->abort = turnsLeft-- == 0; };
  for (const int framesBefore : {0, 2}) {
    turnsLeft = -1;
    WriteFrames(0, 1);
    if (framesBefore > 0) Compress(movie);
    const std::string old = folder.Read("movie.mov");
    for (const int turn : {0, kHeight - 1, kHeight, 2 * kHeight - 1}) {
      turnsLeft = turn;
      EXPECT_FALSE(Compress(movie));
      EXPECT_EQ(errors.number, 0);
      EXPECT_EQ(folder.Has("movie.mov"), framesBefore > 0);
      EXPECT_TRUE(folder.Read("movie.mov") == old);
      record->abort = 0;
      ResetErrorState();
    }
  }
}

TEST_F(MovieCompression, RefusesWithoutTouchingTheMovie) {
  WriteFrames(0, 0);
  EXPECT_FALSE(Compress({FourCC("none"), 24, 0, 0}));
  EXPECT_EQ(Error(), std::string(4, 0) + " 5");
  EXPECT_FALSE(folder.Has("movie.mov"));
  ResetErrorState();

  EXPECT_TRUE(Compress(kMovies[4]));
  const std::string written = folder.Read("movie.mov");
  EXPECT_FALSE(Compress(kMovies[5]));  // another depth
  EXPECT_TRUE(folder.Read("movie.mov") == written);
  ResetErrorState();

  const std::string frames = folder.Read("frames");
  folder.Write("frames", std::string(frames).replace(2, 4, 4, '\0'));  // none is complete
  EXPECT_FALSE(Compress(kMovies[4]));
  EXPECT_EQ(Error(), "QTUT 44");
  folder.Write("frames", frames);
  ResetErrorState();

  folder.Write("movie.mov", "somebody's diary of many years");
  EXPECT_FALSE(Compress(kMovies[4]));
  EXPECT_EQ(Error(), "QTIO 16");
  EXPECT_EQ(folder.Read("movie.mov"), "somebody's diary of many years");
}

}  // namespace
}  // namespace engine
