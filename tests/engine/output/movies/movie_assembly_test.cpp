
#include "engine/output/movies/movies.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/fixtures.h"

namespace engine {
namespace {

using test_support::FixtureBytes;
using test_support::FixturePath;
using test_support::MovieTrack;
using test_support::ReadMovie;

constexpr uint32_t kMoovFirst = 0x100, kMoovLast = 1;  // only the low byte counts

class MovieAssembly : public OutputPictures {
 protected:
  std::string tone = test_support::WriteTone(folder / "tone.mov", FixturePath("ten_greys.mov"));
};

TEST_F(MovieAssembly, AddsTheSoundAndKeepsThePictures) {
  for (const char* name : {"ten_greys_reordered.mov", "rgba8_animation.mov", "rgba8_png.mov"}) {
    folder.Write("movie.mov", FixtureBytes(name));
    const std::vector<MovieTrack> before = ReadMovie(folder / "movie.mov");
    ASSERT_EQ(before.size(), 1u);
    // Each time what the last one wrote is rewritten.
    uint32_t rounds = 0;
    for (const uint32_t options : {kMoovLast, kMoovFirst, kMoovFirst, kMoovLast}) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(++rounds));
      QtutAssembleMovie(Spec("tone.mov"), Spec("movie.mov"), options);
      ASSERT_EQ(Error(), "");
      EXPECT_FALSE(folder.HasTemporaryFiles());
      const std::string bytes = folder.Read("movie.mov");
      EXPECT_EQ(bytes.find("moov") < bytes.find("mdat"), options == kMoovFirst);

      const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
      ASSERT_EQ(tracks.size(), 1 + rounds);
      EXPECT_EQ(tracks[0].samples, before[0].samples);
      EXPECT_EQ(tracks[0].codec, before[0].codec);
      EXPECT_EQ(tracks[0].seconds, before[0].seconds);
      for (uint32_t i = 1; i <= rounds; ++i) {
        EXPECT_TRUE(tracks[i].isSound);
        EXPECT_TRUE(tracks[i].AllSamples() == tone);
        EXPECT_DOUBLE_EQ(tracks[i].seconds, 1);
      }
    }
  }
}

TEST_F(MovieAssembly, ReadsPackedHeaders) {
  const std::string movie = test_support::WithPackedMoov(FixtureBytes("ten_greys.mov"));
  const std::string sound = test_support::WithPackedMoov(folder.Read("tone.mov"));
  folder.Write("movie.mov", movie);
  folder.Write("sound.mov", sound);
  const std::vector<MovieTrack> before = ReadMovie(folder / "movie.mov");
  ASSERT_EQ(before.size(), 1u);
  QtutAssembleMovie(Spec("sound.mov"), Spec("movie.mov"), kMoovFirst);
  EXPECT_EQ(Error(), "");
  const std::vector<MovieTrack> tracks = ReadMovie(folder / "movie.mov");
  ASSERT_EQ(tracks.size(), 2u);
  EXPECT_EQ(tracks[0].samples, before[0].samples);
  EXPECT_TRUE(tracks[1].AllSamples() == tone);

  // Damaged, or of another size than it says.
  for (const uint32_t size : {0u, 1u, 100'000u, 0xFFFFFFFFu}) {
    std::string damaged = movie;
    StoreBigEndian(&damaged[damaged.find("cmvd") + 4], size);
    folder.Write("movie.mov", damaged);
    QtutAssembleMovie(Spec("sound.mov"), Spec("movie.mov"), kMoovFirst);
    EXPECT_EQ(Error(), size == 100'000 ? "" : "QTUT 83");
    ResetErrorState();
  }
}

static InterfaceRec* watched;
static int turnsLeft;

TEST_F(MovieAssembly, AStopAtAnyTimeLeavesTheOldMovie) {
  run.settings.blockSize = 4096;
  const std::string old = FixtureBytes("ten_greys.mov");
  folder.Write("movie.mov", old);
  watched = record.get();
  record->callbackDue = 1;
  record->progressCallback = [] { watched->abort = turnsLeft-- == 0; };
  int stops = 0;
  for (;; ++stops) {
    turnsLeft = stops;
    record->abort = 0;
    QtutAssembleMovie(Spec("tone.mov"), Spec("movie.mov"), kMoovFirst);
    EXPECT_FALSE(folder.HasTemporaryFiles());
    if (!errors.AbortFlag) break;
    ASSERT_EQ(errors.number, 0);
    EXPECT_TRUE(folder.Read("movie.mov") == old);
    ResetErrorState();
  }
  EXPECT_GT(stops, 10);
  EXPECT_EQ(ReadMovie(folder / "movie.mov").size(), 2u);
}

TEST_F(MovieAssembly, RefusesWhatItCannotKeepWhole) {
  const std::string movie = FixtureBytes("ten_greys.mov"), sound = folder.Read("tone.mov");
  const std::string other = FixtureBytes("ten_greys_reordered.mov");  // with its 'moov' last
  const auto with = [](std::string bytes, const char* atom, size_t offset, uint32_t word) {
    StoreBigEndian(&bytes[bytes.rfind(atom) + offset], word);
    return bytes;
  };
  const struct {
    const char* error;
    std::string sound, movie;
  } cases[] = {
      {"QTUT 83", sound, "a letter of somebody"},
      {"QTUT 83", sound, movie.substr(0, movie.size() - 1)},
      {"QTUT 83", sound, other + other},                                   // somebody has joined them,
      {"QTUT 83", sound, other + with(other, "ftyp", 0, FourCC("free"))},  // of an older kind too
      {"QTUT 83", sound, with(movie, "moov", size_t(-4), 0)},              // with the data within
      {"QTUT 83", sound, with(with(movie, "wide", size_t(-4), 0), "wide", 0, FourCC("free"))},  // and there
      {"QTUT 86", "no sound", movie},
      {"QTUT 86", with(sound, "mvhd", 0, FourCC("cmov")), movie},
      {"QTUT 88", with(with(sound, "trak", 0, FourCC("free")), "trak", 0, FourCC("free")), movie},
      {"QTUT 94", with(sound, "dref", 20, 0), movie},  // data in another file
      {"QTUT 95", sound, with(movie, "dref", 20, 0)},
      {"QTUT 95", sound, with(movie, "stco", 12, 0xFFFFFFF0)},  // would pass 32 bits
  };
  for (const auto& job : cases) {
    folder.Write("sound.mov", job.sound);
    folder.Write("movie.mov", job.movie);
    QtutAssembleMovie(Spec("sound.mov"), Spec("movie.mov"), kMoovFirst);
    EXPECT_EQ(Error(), job.error);
    EXPECT_TRUE(folder.Read("movie.mov") == job.movie);
    EXPECT_FALSE(folder.HasTemporaryFiles());
    ResetErrorState();
  }
  QtutAssembleMovie(Spec("tone.mov"), Spec("missing.mov"), kMoovFirst);
  EXPECT_EQ(Error(), "QTUT 82");
}

// Whatever is wrong in either file, the movie gets its sound or stays as it was.
TEST_F(MovieAssembly, DamagedMoviesDoNoHarm) {
  const std::string movie = FixtureBytes("ten_greys.mov"), sound = folder.Read("tone.mov");
  int refused = 0, done = 0;
  for (const bool isSound : {false, true}) {
    const std::string& whole = isSound ? sound : movie;
    const size_t moov = whole.rfind("moov"), end = isSound ? whole.size() : whole.find("wide");
    for (size_t position = moov - 4; position + 4 <= end; position += 4) {
      for (const uint32_t word : {0u, 16u, 0xFFFFFFFF}) {
        std::string damaged = whole;
        StoreBigEndian(&damaged[position], word);
        folder.Write("sound.mov", isSound ? damaged : sound);
        folder.Write("movie.mov", isSound ? movie : damaged);
        QtutAssembleMovie(Spec("sound.mov"), Spec("movie.mov"), kMoovFirst);
        ++(errors.AbortFlag ? refused : done);
        ASSERT_EQ(folder.Read("movie.mov") == (isSound ? movie : damaged), errors.AbortFlag) << position;
        ResetErrorState();
      }
    }
  }
  EXPECT_GT(refused, 100);
  EXPECT_GT(done, 100);
}

}  // namespace
}  // namespace engine
