#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <random>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "engine/media/codecs/ffmpeg_library.h"
#include "engine/output/movies/movie_file.h"
#include "engine/output/movies/quicktime_vr.h"
#include "engine/runtime/heaps.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using namespace std::string_literals;
using test_support::StoredBytes;

// ---- What another program sees in a movie ----

struct DecodedMovie {
  std::string codec;
  double seconds = 0;
  std::vector<std::vector<uint32_t>> frames;  // colour words
};

std::vector<uint32_t> PixelsOf(const AVFrame& picture) {
  std::vector<uint32_t> pixels(size_t(picture.width) * picture.height);
  const Ffmpeg<SwsContext> converter(sws_getContext(
      picture.width, picture.height, AVPixelFormat(picture.format), picture.width, picture.height,
      AV_PIX_FMT_ARGB, SWS_POINT | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
  uint8_t* const to[] = {reinterpret_cast<uint8_t*>(pixels.data())};
  const int toSize[] = {picture.width * 4};
  sws_scale(converter.get(), picture.data, picture.linesize, 0, picture.height, to, toSize);
  return pixels;
}

DecodedMovie Decode(const std::string& path) {
  const FfmpegLog log;
  DecodedMovie movie;
  AVFormatContext* opened = nullptr;
  if (avformat_open_input(&opened, path.c_str(), nullptr, nullptr) < 0) return movie;
  const Ffmpeg<AVFormatContext> container(opened);
  EXPECT_EQ(container->nb_streams, 1u);
  const AVStream& track = *container->streams[0];
  const Ffmpeg<AVCodecContext> decoder(
      avcodec_alloc_context3(avcodec_find_decoder(track.codecpar->codec_id)));
  avcodec_parameters_to_context(decoder.get(), track.codecpar);
  EXPECT_GE(avcodec_open2(decoder.get(), nullptr, nullptr), 0);
  movie.codec.assign(reinterpret_cast<const char*>(&track.codecpar->codec_tag), 4);
  movie.seconds = double(track.duration) * av_q2d(track.time_base);
  const Ffmpeg<AVPacket> packet(av_packet_alloc());
  const Ffmpeg<AVFrame> picture(av_frame_alloc());
  for (bool more = true; more;) {
    more = av_read_frame(container.get(), packet.get()) >= 0;
    EXPECT_GE(avcodec_send_packet(decoder.get(), more ? packet.get() : nullptr), 0);
    while (avcodec_receive_frame(decoder.get(), picture.get()) >= 0) {
      movie.frames.push_back(PixelsOf(*picture));
    }
    av_packet_unref(packet.get());
  }
  EXPECT_FALSE(log.HasErrors());
  return movie;
}

// ---- Frames ----

// Runs of all lengths and pixels alone, in colours that the noise of 16 bits does not change.
uint32_t PixelAt(int32_t x, int32_t y, int32_t frameNumber) {
  const uint32_t depth = frame.settings.bitsPerPixel;
  const int32_t place = x / (y % 7 + 1) * (y % 5 + 1) + y * 3 + frameNumber * 5;
  const auto level = [=](int32_t step) { return uint8_t(place * step % 32 * 8 + 4); };
  if (depth == 1) return WordOfColor(place % 3 == 0 ? kOpaqueBlack : kOpaqueWhite);
  if (depth == 8) return WordOfColor({255, uint8_t(place * 7), uint8_t(place * 7), uint8_t(place * 7)});
  return WordOfColor({uint8_t(depth == 32 ? x * y : 255), level(1), level(5), level(11)});
}

class Movies : public OutputPictures {
 protected:
  Movies() {
    frame.settings.movieOutput = true;
    frame.duration = 1.0 / 30;
    run.animation.startTime = 1'000'000'000;
    SetPicture(64, 24, 24);
  }

  void AddFrame(int32_t number) {
    WritePicture("movie", [=](int32_t x, int32_t y) { return PixelAt(x, y, number); });
  }
  std::string MovieOf(int32_t frameCount) {
    std::filesystem::remove(folder / "movie");
    for (int32_t i = 0; i < frameCount; ++i) AddFrame(i);
    return folder.Read("movie");
  }
};

// Greys come from a palette that others compute in steps of their own; five bits a channel are spread to
// eight.
testing::AssertionResult IsFrame(const std::vector<uint32_t>& pixels, int32_t number) {
  const int32_t width = frame.settings.raster.imageRect.width,
                height = frame.settings.raster.imageRect.height;
  const uint32_t depth = frame.settings.bitsPerPixel;
  if (pixels.size() != size_t(width) * height) return testing::AssertionFailure() << "another size";
  const auto isSame = [=](uint8_t seen, uint8_t wanted) {
    return depth == 16 ? seen >> 3 == wanted >> 3 : std::abs(seen - wanted) <= (depth == 8);
  };
  for (int32_t i = 0; i < width * height; ++i) {
    const ColorARGB seen = ColorOfWord(pixels[i]),
                    wanted = ColorOfWord(PixelAt(i % width, i / width, number));
    if (seen.alpha != wanted.alpha || !isSame(seen.red, wanted.red) || !isSame(seen.green, wanted.green) ||
        !isSame(seen.blue, wanted.blue)) {
      return testing::AssertionFailure() << "column " << i % width << ", row " << i / width << ": "
                                         << std::hex << pixels[i] << ", not " << WordOfColor(wanted);
    }
  }
  return testing::AssertionSuccess();
}

TEST_F(Movies, OthersSeeEveryFrameAsItIsAdded) {
  for (const bool raw : {false, true}) {
    for (const uint32_t depth : {1, 8, 16, 24, 32}) {
      for (const auto& [width, height] : {std::pair(64, 24), {61, 17}}) {
        SCOPED_TRACE(std::to_string(depth) + (raw ? " raw " : " coded ") + std::to_string(width));
        run.choice.rawMovie = raw;
        SetPicture(width, height, depth);
        for (int32_t count = 1; count <= 3; ++count) {
          AddFrame(count - 1);
          ASSERT_EQ(Error(), "");
          const DecodedMovie movie = Decode(folder / "movie");
          EXPECT_EQ(movie.codec, raw ? "raw " : "rle ");
          EXPECT_DOUBLE_EQ(movie.seconds, count / 30.0);
          ASSERT_EQ(movie.frames.size(), size_t(count));
          for (int32_t i = 0; i < count; ++i) EXPECT_TRUE(IsFrame(movie.frames[i], i));
        }
        EXPECT_EQ(run.animation.outputLength, int64_t(folder.Read("movie").size()));
        std::filesystem::remove(folder / "movie");
      }
    }
  }
}

TEST_F(Movies, HaveAPaletteOfTheirOwn) {
  std::vector<ColorARGB> palette(256);
  for (int i = 0; i < 256; ++i) palette[i] = {255, uint8_t(i * 7), uint8_t(255 - i), uint8_t(i ^ 0x55)};
  const auto indexAt = [](size_t i) { return uint32_t(i * i / 50 % 256); };
  const auto addFrame = [&](uint32_t codec) {
    FileSpec* file = Spec("movie");
    MovieTrackRec track = {.codec = codec, .width = 61, .height = 17, .depth = -8, .palette = palette.data()};
    if (!OpenMovie(file, track)) return;
    BeginMovieSample(file, track);
    for (int32_t y = 0; y < track.height; ++y) {
      std::vector<uint32_t> row;
      for (int32_t x = 0; x < track.width; ++x) row.push_back(indexAt(size_t(61 * y + x)));
      PutMovieRow(file, track, row.data());
    }
    EndMovieSample(file, track);
    CloseMovie(file, track);
  };
  for (const uint32_t codec : {FourCC("rle "), FourCC("raw ")}) {
    std::filesystem::remove(folder / "movie");
    addFrame(codec);
    addFrame(codec);
    ASSERT_EQ(Error(), "");
    const DecodedMovie movie = Decode(folder / "movie");
    ASSERT_EQ(movie.frames.size(), 2u);
    for (const std::vector<uint32_t>& pixels : movie.frames) {
      ASSERT_EQ(pixels.size(), 61u * 17);
      for (size_t i = 0; i < pixels.size(); ++i) {
        ASSERT_EQ(pixels[i], WordOfColor(palette[indexAt(i)])) << i;
      }
    }
  }
  palette[255].blue ^= 1;
  addFrame(FourCC("raw "));
  EXPECT_EQ(Error(), "QTIO 5");
}

TEST_F(Movies, TwoFieldsMakeTheSameMovieAsOneRender) {
  for (const uint32_t depth : {1, 8, 16, 24, 32}) {
    SetPicture(61, 12, depth);
    frame.settings.fieldRendering = false;
    const std::string whole = MovieOf(1);
    std::filesystem::remove(folder / "movie");
    frame.settings.fieldRendering = true;
    for (const bool second : {false, true}) {
      frame.settings.secondField = second;
      AddFrame(0);
    }
    EXPECT_TRUE(folder.Read("movie") == whole) << depth;
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(Movies, KeepTheTimeOfTheirFrames) {
  const struct {
    double duration;
    uint32_t timeScale, sampleDuration;
  } cases[] = {{1 / 24.0, 2400, 100}, {1001 / 30000.0, 2997, 100}, {500, 1, 500}};
  for (const auto& test : cases) {
    MovieTrackRec track;
    SetMovieTime(track, test.duration);
    EXPECT_EQ(track.timeScale, test.timeScale);
    EXPECT_EQ(track.sampleDuration, test.sampleDuration);
  }
}

// ---- Stops ----

// Some of the frame is on the disk before the stop, since noise fills the buffer more than once.
TEST_F(Movies, AStopBringsBackWhatWasThere) {
  SetPicture(400, 300, 32);
  std::mt19937 random(1);
  const auto noise = [&](int32_t, int32_t) { return uint32_t(random()); };
  const std::string movie = MovieOf(2);
  std::filesystem::remove(folder / "movie");
  for (const std::string& before : {""s, "\0\0\0\0mdat"s, movie, movie + "free space"}) {
    for (int stop = 0; stop <= 4; ++stop) {
      const uint64_t blocks = HeapGetStats().blockCount;
      if (!before.empty()) folder.Write("movie", before);
      FileSpec* file = Spec("movie");
      for (int step = 0; step <= 4; ++step) {
        if (step == stop) errors.AbortFlag = true;
        if (step == 0) OpenOutputImage(file);
        if (step > 0 && step < 4) WriteBand(file, 100 * (step - 1), 100 * step, noise);
        if (step == 4) CloseOutputImage(file);
      }
      AnioFreeFileSpec(file);
      ResetErrorState();
      EXPECT_EQ(folder.Has("movie"), !before.empty());
      EXPECT_TRUE(before.empty() || folder.Read("movie") == before) << before.size() << ' ' << stop;
      EXPECT_EQ(HeapGetStats().blockCount, blocks);
      std::filesystem::remove(folder / "movie");
    }
  }
}

// Which leaves what the file holds at that moment.
TEST_F(Movies, AKillCostsTheFrameAtWork) {
  SetPicture(400, 300, 32);
  std::mt19937 random(1);
  const std::string whole = MovieOf(3), movie = MovieOf(2);
  FileSpec* file = Spec("movie");
  OpenOutputImage(file);
  WriteBand(file, 0, 200, [&](int32_t, int32_t) { return uint32_t(random()); });
  const std::string whileRendering = folder.Read("movie");
  CloseOutputImage(file);
  // The new frame is on its way over the old 'moov', which counts from behind it.
  const auto moov = LoadBigEndian<uint32_t>(&movie[0]);
  const std::string atTheEnd = StoredBytes().Put(moov + 5000).bytes + movie.substr(4, moov - 4) +
                               std::string(5000, 'x') + movie.substr(moov);
  for (const std::string& left : {whileRendering, atTheEnd}) {
    EXPECT_GT(left.size(), movie.size());
    folder.Write("movie", left);
    EXPECT_EQ(Decode(folder / "movie").frames.size(), 2u);
    AddFrame(2);
    EXPECT_TRUE(folder.Read("movie") == whole);
  }
}

// It would grow with each further one, and keep the movie from its sound. What others have added stays.
TEST_F(Movies, WhatAKillLeavesBehindThemGoes) {
  const std::string movie = MovieOf(2);
  for (const std::string& others : {""s, "\0\0\0\x0Cskipothr"s}) {
    for (const std::string& rest : {"\0\0\0\0free and a part of the next frame"s, "\0\0\0\0moov and more"s}) {
      SCOPED_TRACE(others + rest);
      folder.Write("movie", movie + others + rest);
      FileSpec* file = Spec("movie");
      OpenOutputImage(file);
      errors.AbortFlag = true;
      CloseOutputImage(file);
      ResetErrorState();
      EXPECT_TRUE(folder.Read("movie") == movie + others);

      folder.Write("movie", movie + others + rest);
      QvrwMakeObjectMovie(Spec("movie"), {});
      EXPECT_EQ(Error(), "");
      EXPECT_EQ(Decode(folder / "movie").frames.size(), 2u);
    }
  }
}

// The old 'moov' stands behind the place of the new frame then, and needs no other one.
TEST_F(Movies, KillsOnTheWayOverTheOldMoovTakeRoomOnce) {
  const std::string whole = MovieOf(3), movie = MovieOf(2);
  const auto moov = LoadBigEndian<uint32_t>(&movie[0]);
  const size_t added = whole.size() - moov, moved = movie.size() + 8 + added;
  const std::string left = StoredBytes().Put(uint32_t(moved)).bytes + movie.substr(4, moov - 4) +
                           std::string(moved - moov, 'x') + movie.substr(moov);
  folder.Write("movie", left);
  EXPECT_EQ(Decode(folder / "movie").frames.size(), 2u);
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit room{left.size() + 8 + added, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &room);
  AddFrame(2);
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, oldHandler);
  EXPECT_EQ(Error(), "");
  EXPECT_TRUE(folder.Read("movie") == whole);
}

TEST_F(Movies, ThoseWithoutAFrameGiveWay) {
  const std::string movie = MovieOf(1);
  for (const std::string& left : {""s, "\0\0\0\0mdat"s, "\0\0\0\0mdat"s + std::string(262136, 'x')}) {
    folder.Write("movie", left);
    AddFrame(0);
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(folder.Read("movie") == movie) << left.size();
  }
}

TEST_F(Movies, AFullDiskLeavesTheEarlierFrames) {
  SetPicture(400, 200, 32);
  std::mt19937 random(1);
  const auto noise = [&](int32_t, int32_t) { return uint32_t(random()); };
  const std::string before = MovieOf(1);
  const size_t frameSize = 400 * 200 * 4;
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  for (const size_t room : {before.size(), before.size() + 300'000, before.size() + frameSize}) {
    ResetErrorState();
    const rlimit full{room, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    WritePicture("movie", noise);
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_EQ(Error(), "ANIO 16") << room;
    EXPECT_TRUE(folder.Read("movie") == before) << room;
  }
  std::signal(SIGXFSZ, oldHandler);
}

TEST_F(Movies, LackOfMemoryLeavesTheEarlierFrames) {
  const std::string before = MovieOf(3);
  int failures = 0, frames = 0;
  for (uint64_t left = 262'000; left < 266'000; left += 200) {
    folder.Write("movie", before);
    FileSpec* file = Spec("movie");
    const auto taken = int64_t(HeapFreeBudget() - left);
    HeapReserve(taken);
    OpenOutputImage(file);
    HeapReserve(int64_t(HeapFreeBudget()));  // the bands take what is left
    for (int band = 0; band < 4; ++band) WriteBand(file, 6 * band, 6 * band + 6, nullptr);
    CloseOutputImage(file);
    HeapReserve(-int64_t(HeapReserved()));
    ++(Error().empty() ? frames : failures);
    EXPECT_TRUE(Error().empty() || folder.Read("movie") == before) << left;
    ResetErrorState();
  }
  EXPECT_GT(frames, 1);
  EXPECT_GT(failures, 1);
}

// ---- Files that are no movies of ours ----

TEST_F(Movies, RefusedFilesStayAsTheyAre) {
  const std::string movie = MovieOf(2);
  const size_t moov = LoadBigEndian<uint32_t>(&movie[0]);
  const auto with = [&](size_t position, const std::string& bytes) {
    return std::string(movie).replace(position, bytes.size(), bytes);
  };
  const auto tableOf = [&](const char* type) { return movie.find(type) + 4; };
  const struct {
    const char* error;
    std::string file;
  } cases[] = {
      {"QTIO 23", "\0\0\0\0mda"s},
      {"QTIO 16",
       "\0\0\0\x14"
       "ftypqt  and others"s},
      {"QTIO 17", with(0, "\0\0\0\4"s)},
      {"QTIO 17", movie.substr(0, moov + 4)},
      {"QTIO 18", movie.substr(0, movie.size() - 1)},
      {"QTIO 20", with(moov + 4, "moof")},
      {"QTIO 14", with(moov + 8, "\0\0\0\7"s)},
      {"QTIO 14", with(moov + 8, "\xFF\xFF\xFF\xFF")},
      {"QTIO 25", with(tableOf("stsd") - 4, "free")},
      {"QTIO 25", with(tableOf("stsz") - 4, "free")},
      {"QTIO 25", with(tableOf("stco") - 4, "free")},
      {"QTIO 6", with(tableOf("stsz") + 8, "\xFF\xFF\xFF\xFF")},
      {"QTIO 8", with(tableOf("stco") + 4, "\0\0\0\1"s)},
      {"QTIO 26", with(tableOf("stco") + 8, "\0\0\0\7"s)},
      {"QTIO 26", with(tableOf("stco") + 12, "\x7F\0\0\0"s)},
  };
  for (const auto& test : cases) {
    ResetErrorState();
    folder.Write("movie", test.file);
    AddFrame(2);
    EXPECT_EQ(Error(), test.error) << &test - cases;
    EXPECT_TRUE(folder.Read("movie") == test.file) << &test - cases;
  }
}

TEST_F(Movies, FramesJoinOnlyTheirLike) {
  const std::string movie = MovieOf(1);
  const struct {
    const char* error;
    void (*change)();
  } cases[] = {{"QTIO 8", [] { run.choice.rawMovie = true; }},
               {"QTIO 5", [] { SetPicture(64, 25, 24); }},
               {"QTIO 5", [] { SetPicture(64, 24, 32); }},
               {"QTIO 8", [] { frame.duration = 1 / 25.0; }},
               {"", [] { run.animation.startTime = 1'500'000'000; }}};
  for (const auto& test : cases) {
    ResetErrorState();
    run.choice.rawMovie = false;
    frame.duration = 1 / 30.0;
    SetPicture(64, 24, 24);
    test.change();
    AddFrame(1);
    EXPECT_EQ(Error(), test.error) << &test - cases;
    EXPECT_EQ(folder.Read("movie") == movie, !Error().empty());
  }
}

TEST_F(Movies, AMovieThatSomebodyReadsStaysAsItIs) {
  const std::string movie = MovieOf(1);
  const int reader = open((folder / "movie").c_str(), O_RDONLY);
  ASSERT_EQ(flock(reader, LOCK_SH), 0);
  AddFrame(1);
  close(reader);
  EXPECT_EQ(Error(), "ANIO 9");
  EXPECT_TRUE(folder.Read("movie") == movie);
}

// Whatever is wrong, a frame that stops leaves the file as it was.
TEST_F(Movies, DamagedMoviesDoNoHarm) {
  SetPicture(4, 2, 24);
  const std::string movie = MovieOf(2);
  std::vector<std::string> damaged;
  for (size_t length = 0; length < movie.size(); ++length) damaged.push_back(movie.substr(0, length));
  for (size_t position = 0; position + 4 <= movie.size(); ++position) {
    for (const char* word : {"\0\0\0\0", "\0\0\0\x10", "\xFF\xFF\xFF\xFF"}) {
      damaged.push_back(std::string(movie).replace(position, 4, word, 4));
    }
  }
  int refused = 0;
  for (const std::string& bytes : damaged) {
    folder.Write("movie", bytes);
    FileSpec* file = Spec("movie");
    OpenOutputImage(file);
    refused += !Error().empty();
    errors.AbortFlag = true;
    CloseOutputImage(file);
    AnioFreeFileSpec(file);
    ResetErrorState();
    ASSERT_TRUE(folder.Read("movie") == bytes);
  }
  EXPECT_GT(refused, int(movie.size()));
  EXPECT_LT(refused, int(damaged.size()));
}

// All offsets have 32 bits. Most of this movie is a hole that takes no room on the disk.
TEST_F(Movies, GrowToFourGigabytes) {
  const std::string movie = MovieOf(1);
  const size_t moov = LoadBigEndian<uint32_t>(&movie[0]), frameSize = moov - 8,
               moovSize = movie.size() - moov;
  const auto place = [&](uint64_t end) {
    const std::string path = folder / "movie";
    const uint64_t start = end - frameSize;
    folder.Write("movie", StoredBytes().Put(uint32_t(end)).bytes + "mdat");
    std::filesystem::resize_file(path, start);
    std::ofstream(path, std::ios::binary | std::ios::app)
        << movie.substr(8).replace(movie.find("stco") + 4, 4, StoredBytes().Put(uint32_t(start)).bytes);
  };
  // While a frame is added, the old 'moov' is still there, and behind it the head of an atom.
  const uint64_t limit = 0xFFFFFFFF - moovSize - 8;
  // One more frame adds two numbers to the tables, and one that stood alone.
  const uint64_t last = limit - frameSize - moovSize - 12;
  place(last);
  AddFrame(0);
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(std::filesystem::file_size(folder / "movie"), limit);
  EXPECT_EQ(Decode(folder / "movie").frames.size(), 2u);
  for (const uint64_t end : {last + 1, limit - 100}) {
    place(end);
    AddFrame(0);
    EXPECT_EQ(Error(), "QTIO 24");
    EXPECT_EQ(std::filesystem::file_size(folder / "movie"), end + moovSize);
    EXPECT_EQ(Decode(folder / "movie").frames.size(), 1u);
    ResetErrorState();
  }
}

}  // namespace
}  // namespace engine
