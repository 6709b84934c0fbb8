#include "engine/output/movies/movie_compressors.h"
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
constexpr int kRpzaTolerance = LIBAVCODEC_VERSION_MAJOR < 61 ? 7 : 16;  // the newer encoder is less exact
const Movie kMovies[] = {
    {FourCC("rle "), 1, 1, 0, kBits},   {FourCC("rle "), 8, 8, 26},
    {FourCC("rle "), 40, 8, 2, kGreys}, {FourCC("rle "), 16, 16, 7},
    {FourCC("rle "), 24, 24, 0},        {FourCC("rle "), 32, 32, 0, kKept},
    {FourCC("raw "), 16, 16, 7},        {FourCC("raw "), 24, 24, 0},
    {FourCC("raw "), 32, 32, 0, kKept}, {FourCC("jpeg"), 32, 24, 8},
    {FourCC("png "), 24, 24, 0},        {FourCC("png "), 8, 24, 0},
    {FourCC("png "), 32, 32, 0, kKept}, {FourCC("tiff"), 24, 24, 0},
    {FourCC("tiff"), 32, 32, 0, kKept}, {FourCC("tga "), 24, 24, 0},
    {FourCC("tga "), 32, 32, 0, kKept}, {FourCC("rpza"), 24, 16, kRpzaTolerance},
    {FourCC("smc "), 24, 8, 26},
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

// A soft picture with an edge in it. Codecs that leave something out still come near.
TEST_F(MovieCompression, OtherProgramsSeeNearlyWhatWasRendered) {
  const struct {
    uint32_t codec;
    int width, height;
    double distance;  // the root of the mean square
  } cases[] = {
      {FourCC("jpeg"), 101, 75, 1},  {FourCC("mjpa"), 101, 75, 4},  {FourCC("cvid"), 101, 75, 5},
      {FourCC("SVQ1"), 101, 75, 8},  {FourCC("mp4v"), 101, 75, 5},  {FourCC("apcn"), 102, 75, 4},
      {FourCC("h263"), 176, 144, 4}, {FourCC("dvc "), 720, 480, 3}, {FourCC("dvcp"), 720, 576, 3},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(FourCCToPString(test.codec).View());
    const auto colorAt = [&](int x, int y, int number) {
      const double across = double(x) / test.width, down = double(y) / test.height;
      if (across + down < 0.5) return ColorARGB{255, 240, 240, 200};
      return ColorARGB{255, uint8_t(200 * across), uint8_t(60 + 60 * number), uint8_t(250 - 200 * down)};
    };
    AnioDelete(Spec("movie.mov"));
    for (const int number : {0, 1}) {
      AnioDelete(Spec("frames"));
      SetPicture(test.width, test.height, 24);
      WritePicture("frames", [&](int x, int y) { return WordOfColor(colorAt(x, y, number)); });
      EXPECT_TRUE(Compress({test.codec, 24, 0, 0}));
    }
    ASSERT_EQ(Error(), "");
    const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
    ASSERT_EQ(tracks.size(), 1u);
    ASSERT_EQ(tracks[0].pictures.size(), 2u);
    for (const int number : {0, 1}) {
      const Picture& picture = tracks[0].pictures[number];
      ASSERT_EQ(std::pair(picture.width, picture.height), std::pair(test.width, test.height));
      double sum = 0;
      for (int i = 0; i < test.width * test.height; ++i) {
        const ColorARGB wanted = colorAt(i % test.width, i / test.width, number), found = picture.pixels[i];
        sum += std::pow(found.red - wanted.red, 2) + std::pow(found.green - wanted.green, 2) +
               std::pow(found.blue - wanted.blue, 2);
      }
      EXPECT_LT(std::sqrt(sum / 3 / test.width / test.height), test.distance);
    }
  }
}

// Sorenson Video keeps all colours of a size, or refuses it before the first frame.
TEST_F(MovieCompression, NoEdgeTurnsGreen) {
  for (int width = 60; width <= 70; ++width) {
    SCOPED_TRACE(width);
    CheckCodec({.codec = FourCC("SVQ1")}, width, 64, nullptr);
    ASSERT_EQ(errors.AbortFlag, width > 64 && width < 68);
    if (errors.AbortFlag) {
      EXPECT_TRUE(errors.message.View().ends_with("(SVQ1) for " + std::to_string(width) + " x 64"));
      ResetErrorState();
      continue;
    }
    AnioDelete(Spec("movie.mov"));
    AnioDelete(Spec("frames"));
    SetPicture(width, 64, 24);
    WritePicture("frames", [](int, int) { return WordOfColor(kOpaqueWhite); });
    EXPECT_TRUE(Compress({FourCC("SVQ1"), 24, 0, 0}));
    const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
    for (const ColorARGB& pixel : tracks[0].pictures[0].pixels) ASSERT_GT(pixel.red, 240);
  }
}

// Frames of noise, which take much room.
TEST_F(MovieCompression, QualityGivesWayToTheDataRate) {
  const auto sizesOf = [&](MovieSettingsRec settings) {
    settings.frameRate = 10 << 16;
    AnioDelete(Spec("movie.mov"));
    for (int number = 0; number < 6; ++number) {
      AnioDelete(Spec("frames"));
      WritePicture("frames", [&](int x, int y) {
        const uint32_t noise = uint32_t(x * y + number) * 2654435761u >> 8;
        return WordOfColor({255, uint8_t(noise), uint8_t(noise >> 8), uint8_t(x + number * 20)});
      });
      QtutCompressMovieFrame(settings, Spec("frames"), Spec("movie.mov"), [](double) {});
    }
    EXPECT_EQ(Error(), "");
    const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
    std::vector<size_t> sizes;
    for (const std::string& sample : tracks.at(0).samples) sizes.push_back(sample.size());
    return sizes;
  };
  SetPicture(160, 120, 24);
  for (const uint32_t codec : {FourCC("jpeg"), FourCC("mp4v")}) {
    SCOPED_TRACE(FourCCToPString(codec).View());
    const std::vector<size_t> best = sizesOf({.codec = codec});
    const std::vector<size_t> least = sizesOf({.codec = codec, .spatialQuality = 256});
    const size_t limit = (best[0] + least[0]) / 2;
    for (const size_t size : sizesOf({.codec = codec, .dataRate = uint32_t(10 * limit)})) {
      EXPECT_LE(size, limit);
      EXPECT_GT(size, limit / 2);
    }
    EXPECT_EQ(sizesOf({.codec = codec, .dataRate = 10, .minimumSpatialQuality = 256}), least);
    EXPECT_EQ(sizesOf({.codec = codec, .dataRate = uint32_t(20 * best[0])}), best);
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
