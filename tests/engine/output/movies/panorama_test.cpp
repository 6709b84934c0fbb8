#include <array>
#include <cmath>
#include <numbers>

#include "engine/media/picture_import.h"
#include "engine/output/movies/quicktime_vr.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using std::numbers::pi;
using test_support::MovieTrack;
using test_support::Picture;
using test_support::StoredBytes;

constexpr int32_t kWidth = 90, kHeight = 120;  // of a view
constexpr int32_t kRows = 384, kColumns = 88;  // of the panorama: above 4 * 90, and 120 / sqrt(2)

// What lies in a direction: to the right of the first view in radians, and up as a slope. Red and green tell
// the way around, blue the height.
ColorARGB ColorOfDirection(double right, double slope) {
  const auto channel = [](double value) { return uint8_t(std::lround(127 + 120 * value)); };
  return {255, channel(std::sin(right)), channel(std::cos(right)), channel(slope / 1.4)};
}

class Panoramas : public OutputPictures {
 protected:
  // Each view is a quarter turn to the left of the one before.
  void WriteViews(int count, ColorARGB (*colorOf)(double right, double slope) = ColorOfDirection) {
    SetPicture(kWidth, kHeight, 32);
    constexpr double kDistance = kWidth / 2.0;
    for (int i = 0; i < count; ++i) {
      WritePicture("views", [=](int32_t x, int32_t y) {
        const double across = (x + 0.5 - kWidth / 2.0) / kDistance,
                     up = (kHeight / 2.0 - y - 0.5) / kDistance;
        return WordOfColor(colorOf(std::atan(across) - i * pi / 2, up / std::hypot(1, across)));
      });
    }
  }
  Picture Warp(const std::string& name) {
    QvrwWarpPanorama(Spec("views"), Spec(name));
    EXPECT_EQ(Error(), "");
    return test_support::ReadNativeImage(folder.Read(name));
  }
};

int Difference(const ColorARGB& a, const ColorARGB& b) {
  return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue),
                   std::abs(a.alpha - b.alpha)});
}

// A row is a direction, from 45 degrees to the right on to the left, and goes down from the top. The last
// ones go on behind the full turn.
TEST_F(Panoramas, ShowEveryDirectionInItsPlace) {
  WriteViews(4);
  const Picture panorama = Warp("out");
  ASSERT_EQ(panorama.width, kColumns);
  ASSERT_EQ(panorama.height, kRows);
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < kColumns; ++column) {
      const double right = pi / 4 - (row + 0.5) * 2 * pi / (4 * kWidth);
      const double slope = (kColumns / 2.0 - column - 0.5) / (kWidth / 2.0);
      ASSERT_LE(Difference(panorama.At(column, row), ColorOfDirection(right, slope)), 4)
          << row << ' ' << column;
    }
  }
}

// Above 45 degrees of slope there is nothing.
TEST_F(Panoramas, TransparentViewsStayTransparent) {
  WriteViews(
      4, [](double right, double slope) { return slope > 0 ? ColorARGB{} : ColorOfDirection(right, slope); });
  const Picture panorama = Warp("out");
  EXPECT_EQ(panorama.At(10, 100), ColorARGB{});
  EXPECT_EQ(panorama.At(80, 100).alpha, 255);
}

TEST_F(Panoramas, NeedFourViewsOfOneSize) {
  WriteViews(3);
  folder.Write("out", "somebody's");
  QvrwWarpPanorama(Spec("views"), Spec("out"));
  EXPECT_EQ(Error(), "QVRW 46");
  EXPECT_NE(errors.message.View().find("3"), std::string::npos);
  const struct {
    int32_t width, height;
    const char* error;
  } cases[] = {{kWidth + 1, kHeight, "QVRW 49"}, {kWidth, kHeight - 1, "QVRW 50"}};
  const std::string three = folder.Read("views");
  for (const auto& test : cases) {
    ResetErrorState();
    folder.Write("views", three);
    SetPicture(test.width, test.height, 32);
    WritePicture("views", [](int32_t, int32_t) { return 0; });
    QvrwWarpPanorama(Spec("views"), Spec("out"));
    EXPECT_EQ(Error(), test.error);
  }
  EXPECT_EQ(folder.Read("out"), "somebody's");
}

TEST_F(Panoramas, ReplaceAFileOnceTheyAreComplete) {
  WriteViews(4);
  for (const bool movie : {false, true}) {
    run.choice.movie = movie;
    folder.Write("out", "somebody's");
    errors.AbortFlag = true;
    QvrwWarpPanorama(Spec("views"), Spec("out"));
    EXPECT_EQ(folder.Read("out"), "somebody's");
    errors.AbortFlag = false;
    QvrwWarpPanorama(Spec("views"), Spec("out"));
    QvrwWarpPanorama(Spec("views"), Spec("new"));
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(folder.Read("out") == folder.Read("new"));
    EXPECT_FALSE(folder.HasTemporaryFiles());
    std::filesystem::remove(folder / "new");
  }
}

// ---- Movies ----

// Another program finds the panorama in the frames.
TEST_F(Panoramas, MoviesHoldThemInTiles) {
  WriteViews(4);
  const Picture panorama = Warp("out");
  run.choice.movie = true;
  for (const uint32_t codec : {FourCC("rle "), FourCC("raw "), FourCC("png "), FourCC("jpeg")}) {
    run.choice.movieSettings.codec = codec;
    const std::string name = "movie" + std::to_string(codec);
    QvrwWarpPanorama(Spec("views"), Spec(name));
    ASSERT_EQ(Error(), "");
    const std::vector<MovieTrack> tracks = test_support::ReadMovie(folder / name);
    ASSERT_EQ(tracks.size(), 2u);
    ASSERT_EQ(tracks[0].pictures.size(), 24u);
    EXPECT_DOUBLE_EQ(tracks[0].seconds, 2.4);
    for (int i = 0; i < kRows * kColumns; ++i) {
      const int tile = i / (kRows / 24 * kColumns), pixel = i % (kRows / 24 * kColumns);
      ASSERT_LE(Difference(tracks[0].pictures[tile].pixels[pixel], panorama.pixels[i]),
                codec == FourCC("jpeg") ? 12 : 0)
          << i;
    }
  }
}

// Viewers know it by its kind, and find in a second track what the disabled first one shows.
TEST_F(Panoramas, MoviesTellViewersHowTheyLie) {
  WriteViews(4);
  run.choice.movie = true;
  QvrwWarpPanorama(Spec("views"), Spec("out"));
  const std::string movie = folder.Read("out");
  const auto topTilt = int32_t(std::lround(std::atan(4.0 * kColumns / kRows) * 180 / pi * 65535));

  StoredBytes description, header, kind, tiles;
  description.Put(152).Raw("pano").Repeat(3, 0).Put(1).Repeat(17, 0);
  description.Put(0, 360 << 16, topTilt, -topTilt, 0, 0, kColumns, kRows, 24);
  description.Put(1, 24 << 16 | 32).Repeat(3, 0).Put(8);
  header.Put(64).Raw("pHdr").Put(0, 0, 0, int32_t(std::lround(topTilt * 1.5))).Repeat(10, 0);
  kind.Put(20).Raw("udta").Put(12).Raw("ctypSTpn");
  tiles.Raw("tkhd").Put(14);
  for (const StoredBytes& part : {description, header, kind, tiles}) {
    EXPECT_NE(movie.find(part.bytes), std::string::npos) << &part.bytes[4];
  }
}

// The importer of PICT files, which reads those of other programs too, finds the same colours.
TEST_F(Panoramas, PictFilesHoldThemWhole) {
  WriteViews(4);
  const Picture panorama = Warp("out");
  run.choice.pict = true;
  for (const bool compressed : {false, true}) {
    run.choice.hasMovieSettings = compressed;
    run.choice.movieSettings.codec = FourCC("jpeg");
    QvrwWarpPanorama(Spec("views"), Spec("out.pct"));
    PictureInfo info;
    ASSERT_TRUE(QtutPictInfo(Spec("out.pct"), info));
    ASSERT_EQ(std::pair(info.width, info.height), std::pair(kColumns, kRows));
    std::vector<ColorARGB> pixels(kRows * kColumns);
    ASSERT_TRUE(QtutReadPict(Spec("out.pct"), info, reinterpret_cast<uint8_t*>(pixels.data())));
    EXPECT_EQ(Error(), "");
    for (int i = 0; i < kRows * kColumns; ++i) {
      ASSERT_LE(Difference(pixels[i], panorama.pixels[i]), compressed ? 12 : 0) << i;
    }
  }
}

// Whatever depth the settings name: JPEG has no alpha, and a PICT file of a panorama neither.
TEST_F(Panoramas, FormatsWithoutAlphaShowTheBackground) {
  WriteViews(
      4, [](double right, double slope) { return slope > 0 ? ColorARGB{} : ColorOfDirection(right, slope); });
  constexpr ColorARGB kBackground{255, 0, 255, 0};
  constexpr int32_t kPlace = 100 * kColumns + 10, kTilePixels = kRows / 24 * kColumns;
  run.choice.movieSettings.depth = 32;
  run.choice.movieSettings.codec = FourCC("jpeg");
  run.choice.movie = true;
  QvrwWarpPanorama(Spec("views"), Spec("movie"));
  const std::vector<MovieTrack> tracks = test_support::ReadMovie(folder / "movie");
  ASSERT_EQ(tracks.size(), 2u);
  EXPECT_LE(Difference(tracks[0].pictures[kPlace / kTilePixels].pixels[kPlace % kTilePixels], kBackground),
            6);

  run.choice.movie = false;
  run.choice.pict = true;
  QvrwWarpPanorama(Spec("views"), Spec("out.pct"));
  PictureInfo info;
  ASSERT_TRUE(QtutPictInfo(Spec("out.pct"), info));
  std::vector<ColorARGB> pixels(kRows * kColumns);
  ASSERT_TRUE(QtutReadPict(Spec("out.pct"), info, reinterpret_cast<uint8_t*>(pixels.data())));
  EXPECT_EQ(pixels[kPlace], kBackground);
}

}  // namespace
}  // namespace engine
