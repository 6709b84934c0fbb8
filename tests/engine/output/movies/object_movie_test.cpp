#include <sys/resource.h>

#include <csignal>

#include "common/byte_order.h"
#include "engine/output/movies/quicktime_vr.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/fixtures.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::FixtureBytes;
using test_support::ReadMovie;
using test_support::StoredBytes;

constexpr int32_t kFrameDuration = 33;  // in thousandths of a second, the movie's unit

class ObjectMovies : public EngineFiles {
 protected:
  static int32_t NumberAt(const std::string& bytes, size_t position) {
    return LoadBigEndian<int32_t>(bytes.data() + position);
  }

  // Ten frames with one of them on the poster.
  static std::string MovieWithPoster(int32_t posterFrame) {
    std::string movie = FixtureBytes("ten_greys.mov");
    StoreBigEndian(&movie[movie.find("mvhd") + 4 + 80], posterFrame * kFrameDuration);
    return movie;
  }
  std::string MakeObjectMovie(const std::string& movie, const ObjectMovieRec& settings) {
    folder.Write("movie.mov", movie);
    QvrwMakeObjectMovie(Spec("movie.mov"), settings);
    return folder.Read("movie.mov");
  }
};

// What viewers look for: the kind of the movie, and how its frames lie.
TEST_F(ObjectMovies, TellHowTheFramesLie) {
  const std::string movie = MakeObjectMovie(
      MovieWithPoster(3), {3, 5, 2, 1, 10, /*pan*/ -90, 90, /*tilt*/ 30.5, -30.25, /*field of view*/ 45});
  EXPECT_EQ(Error(), "");
  StoredBytes expected;
  expected.Put(56).Raw("NAVG").Put(uint16_t(1), uint16_t(5), uint16_t(2), uint16_t(0), uint16_t(1));
  expected.Put(uint16_t(kFrameDuration), uint16_t(3), uint16_t(10));
  expected.Put(45 << 16, -90 * 65536, 90 << 16, -30 * 65536 - 0x4000, (30 << 16) + 0x8000);
  expected.Put(45 << 16, (30 << 16) + 0x8000, 0);
  expected.Put(12).Raw("ctypstna");
  EXPECT_NE(movie.find(expected.bytes), std::string::npos);
  // The selection is the poster's view.
  const size_t poster = movie.rfind("mvhd") + 4 + 80;
  EXPECT_EQ(
      movie.substr(poster, 16),
      StoredBytes().Put(3 * kFrameDuration, 3 * kFrameDuration, kFrameDuration, 3 * kFrameDuration).bytes);
}

TEST_F(ObjectMovies, BeginWithTheViewOnThePoster) {
  const struct {
    uint32_t columns, rows, loopSize;
    int32_t poster;
    float startPan, endPan, startTilt, endTilt;
    float pan, tilt;
  } cases[] = {
      {8, 1, 1, 3, 0, 360, 10, -10, 135, 10},  // the last column lies before the first
      {8, 1, 1, 3, 0, 350, 10, -10, 150, 10},  // and here at the end
      {1, 1, 1, 9, 20, 380, 10, -10, 20, 10},  // a single view
      {3, 3, 1, 7, -10, 10, 60, -60, 0, -60},  // the middle of the last row
      {2, 2, 2, 7, 0, 90, 45, 0, 90, 0},       // four views of two frames
      {0, 0, 0, 9, 20, 380, 10, -10, 20, 10},  // counts that were left out
      // Far behind the last row.
      {1, 3, 1, 50'000'000, 0, 0, 60, -60, 0, -32768},
  };
  for (const auto& test : cases) {
    const std::string movie = MakeObjectMovie(MovieWithPoster(test.poster),
                                              {1, test.columns, test.rows, test.loopSize, 0, test.startPan,
                                               test.endPan, test.startTilt, test.endTilt, 0});
    EXPECT_EQ(Error(), "");
    const size_t navigation = movie.find("NAVG") + 4;
    EXPECT_EQ(float(NumberAt(movie, navigation + 36)) / 65536, test.pan) << &test - cases;
    EXPECT_EQ(float(NumberAt(movie, navigation + 40)) / 65536, test.tilt) << &test - cases;
  }
}

// Wherever the 'moov' was, and also when it is done again.
TEST_F(ObjectMovies, StillPlay) {
  const struct {
    const char* name;
    std::string bytes;
  } cases[] = {
      {"ten_greys.mov", FixtureBytes("ten_greys.mov")},
      {"ten_greys_reordered.mov", FixtureBytes("ten_greys_reordered.mov")},
      {"rgba8_animation.mov", FixtureBytes("rgba8_animation.mov")},
      {"packed", test_support::WithPackedMoov(FixtureBytes("ten_greys.mov"))},
  };
  for (const auto& [name, bytes] : cases) {
    folder.Write("before.mov", bytes);
    const auto before = ReadMovie(folder / "before.mov");
    const std::string once = MakeObjectMovie(bytes, {.columns = 10});
    const std::string twice = MakeObjectMovie(once, {.columns = 5});
    EXPECT_EQ(Error(), "");
    const auto after = ReadMovie(folder / "movie.mov");
    ASSERT_EQ(after.size(), 1u);
    EXPECT_EQ(after[0].samples, before[0].samples) << name;
    EXPECT_EQ(after[0].seconds, before[0].seconds) << name;
    const std::string moov = twice.substr(twice.rfind("moov"));
    EXPECT_EQ(moov.find("NAVG"), moov.rfind("NAVG"));
    EXPECT_EQ(moov[moov.find("NAVG") + 7], 5);
  }
}

// The new 'moov', or a part of it, lies behind the one that still counts.
TEST_F(ObjectMovies, AreMadeAgainAfterAKill) {
  const ObjectMovieRec settings = {.columns = 10};
  for (const char* name : {"ten_greys.mov", "ten_greys_reordered.mov"}) {
    const std::string before = FixtureBytes(name), after = MakeObjectMovie(before, settings);
    const std::string moov = after.substr(before.size());
    for (const std::string& left : {moov, moov.substr(0, 100), std::string(4, 0) + moov.substr(4, 100)}) {
      EXPECT_TRUE(MakeObjectMovie(before + left, settings) == after) << name << ' ' << left.size();
    }
  }
}

TEST_F(ObjectMovies, AFullDiskLeavesTheMovieAsItWas) {
  const std::string movie = FixtureBytes("rgba8_raw.mov");
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{movie.size() + 100, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  const std::string after = MakeObjectMovie(movie, {});
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, oldHandler);
  EXPECT_EQ(Error(), "ANIO 16");
  EXPECT_TRUE(after == movie);
}

// A movie that is refused stays as it is.
TEST_F(ObjectMovies, DamagedMoviesDoNoHarm) {
  const std::string movie = FixtureBytes("ten_greys.mov");
  const auto check = [&](const std::string& damaged) {
    ResetErrorState();
    const std::string after = MakeObjectMovie(damaged, {});
    EXPECT_TRUE(Error().empty() ? after.find("NAVG") != std::string::npos : after == damaged);
    EXPECT_TRUE(Error().empty() || Error() == "QVRW 45") << Error();
  };
  for (size_t length = 0; length < movie.size(); length += 7) check(movie.substr(0, length));
  // The sizes of atoms, and what follows their types.
  for (const char* type : {"moov", "mvhd", "trak", "mdia", "mdhd", "minf", "stbl", "stts", "udta"}) {
    for (const int offset : {-4, 4}) {
      for (const uint32_t word : {0u, 1u, 9u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
        std::string damaged = movie;
        StoreBigEndian(&damaged[movie.find(type) + offset], word);
        check(damaged);
      }
    }
  }
  ResetErrorState();
  QvrwMakeObjectMovie(Spec("missing.mov"), {});
  EXPECT_EQ(Error(), "QVRW 44");
}

}  // namespace
}  // namespace engine
