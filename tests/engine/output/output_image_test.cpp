#include "engine/output/output_image.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <bit>
#include <csignal>
#include <limits>
#include <random>

#include "common/byte_order.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/status_panel.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/picture.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using namespace std::string_literals;
using test_support::StoredBytes;

// What a pixel becomes in each kind of file, on a background of green and of grey 200. The noise of 16 bits
// does not change these colours.
struct Sample {
  ColorARGB pixel;
  bool bit;
  std::string grey8, color16, color24, color32;
};
const Sample kSamples[] = {
    {{255, 0, 0, 0}, 1, "\xFF", "\0\0"s, "\0\0\0"s, "\xFF\0\0\0"s},
    {{255, 255, 255, 255}, 0, "\0"s, "\x7F\xFF", "\xFF\xFF\xFF", "\xFF\xFF\xFF\xFF"},
    {{0, 0, 0, 0}, 0, "\x37", "\x03\xE0", "\0\xFF\0"s, "\0\0\0\0"s},
    {{255, 124, 60, 4}, 0, "\xB7", "\x3C\xE0", "\x7C\x3C\4", "\xFF\x7C\x3C\4"},
};

const Sample& SampleAt(int32_t x, int32_t y) { return kSamples[(x / 3 + x * y) % 4]; }
uint32_t PixelAt(int32_t x, int32_t y) { return WordOfColor(SampleAt(x, y).pixel); }

std::string RowAt(int32_t y, int32_t width, uint32_t depth) {
  std::string row;
  for (int32_t x = 0; x < width; ++x) {
    const Sample& sample = SampleAt(x, y);
    if (depth == 1 && x % 8 == 0) row += char(0xFF);  // bits behind the row stay set
    if (depth == 1 && !sample.bit) row.back() = char(row.back() & ~(0x80 >> x % 8));
    if (depth == 8) row += sample.grey8;
    if (depth == 16) row += sample.color16;
    if (depth == 24) row += sample.color24;
    if (depth == 32) row += sample.color32;
  }
  return row;
}

struct StoredFrame {
  std::string header, palette, rows;
};

// Takes a picture file apart without the engine's help.
std::vector<StoredFrame> FramesOf(const std::string& file) {
  constexpr size_t kHeaderSize = 32;
  EXPECT_EQ(LoadBigEndian<uint16_t>(&file[0]), 5);
  std::vector<StoredFrame> frames(LoadBigEndian<uint32_t>(&file[2]));
  size_t at = 6;
  for (StoredFrame& stored : frames) {
    stored.header = file.substr(at, kHeaderSize);
    const char* header = stored.header.data();
    const size_t paletteSize = 3 * LoadBigEndian<uint16_t>(header + 28);
    stored.palette = file.substr(at + kHeaderSize, paletteSize);
    at += kHeaderSize + paletteSize;
    const size_t end = at + LoadBigEndian<uint32_t>(header + 24);
    const size_t unit = header[13] == 2 ? 4 : size_t(std::max(header[12] + header[23], 8)) / 8;
    while (at < end) {
      const auto packet = uint8_t(file.at(at++));
      const size_t size = packet < 128 ? unit : unit * (packet - 127);
      for (int copy = 0; copy <= (packet < 128 ? packet : 0); ++copy) stored.rows += file.substr(at, size);
      at += size;
    }
    EXPECT_EQ(at, end);
  }
  EXPECT_EQ(at, file.size());
  return frames;
}

std::string Bytes(uint32_t width, uint32_t height) {
  return StoredBytes().Put(uint16_t(0), uint16_t(0), uint16_t(height), uint16_t(width)).bytes;
}

// ---- The engine's own files ----

TEST_F(OutputPictures, EveryDepthAndWidthIsStoredPixelByPixel) {
  for (const uint32_t depth : {1, 8, 16, 24, 32}) {
    for (const int32_t width : {1, 7, 8, 9, 61, 300}) {
      SetPicture(width, 10, depth);
      WritePicture("out", PixelAt);
      const std::vector<StoredFrame> frames = FramesOf(folder.Read("out"));
      std::string rows;
      for (int32_t y = 0; y < 10; ++y) rows += RowAt(y, width, depth);
      ASSERT_EQ(frames.size(), 1u);
      EXPECT_TRUE(frames[0].rows == rows) << depth << ' ' << width;
      std::filesystem::remove(folder / "out");
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(OutputPictures, AFrameTellsWhatItHolds) {
  std::string greys;
  for (int i = 255; i >= 0; --i) greys += std::string(3, char(i));
  const struct {
    uint32_t depth;
    uint8_t backgroundGrey;
    std::string depthAndKind, alphaBits, entries, palette, emptyUnit;
  } cases[] = {
      {1, 200, "\1\1", "\0"s, "\0\2\0\1"s, "\xFF\xFF\xFF\0\0\0"s, ""},
      {1, 255, "\1\1", "\0"s, "\0\2\0\0"s, "\xFF\xFF\xFF\0\0\0"s, ""},
      {8, 200, "\x8\1", "\0"s, "\1\0\0\x37"s, greys, "\x37"},
      {16, 200, "\x10\0"s, "\0"s, "\0\1\0\0"s, "\0\xFF\0"s, "\3\xE0"},
      {24, 200, "\x18\0"s, "\0"s, "\0\1\0\0"s, "\0\xFF\0"s, "\0\xFF\0"s},
      {32, 200, "\x18\0"s, "\x8", "\0\1\0\0"s, "\0\xFF\0"s, "\0\0\0\0"s},
  };
  frame.time = 2.5;
  for (const auto& test : cases) {
    SetPicture(5, 4, test.depth);
    frame.environment.backgroundGrey = test.backgroundGrey;
    WritePicture("out", nullptr);
    const std::string file = folder.Read("out");
    EXPECT_EQ(run.animation.outputLength, int64_t(file.size()));
    const StoredFrame stored = FramesOf(file).at(0);
    EXPECT_EQ(stored.header.substr(0, 24), StoredBytes().Put(2.5f).bytes + Bytes(5, 4) + test.depthAndKind +
                                               Bytes(5, 4) + '\1' + test.alphaBits)
        << test.depth;
    EXPECT_EQ(stored.header.substr(28), test.entries) << test.depth;
    EXPECT_EQ(stored.palette, test.palette) << test.depth;
    for (size_t i = 0; i < stored.rows.size() && !test.emptyUnit.empty(); i += test.emptyUnit.size()) {
      ASSERT_EQ(stored.rows.substr(i, test.emptyUnit.size()), test.emptyUnit) << test.depth;
    }
    std::filesystem::remove(folder / "out");
  }
}

TEST_F(OutputPictures, BitsBehindALineDrawingAreWhiteOnWhite) {
  SetPicture(10, 1, 1);
  frame.environment.backgroundGrey = 255;
  WritePicture("out", [](int32_t, int32_t) { return WordOfColor(kOpaqueBlack); });
  EXPECT_EQ(FramesOf(folder.Read("out")).at(0).rows, "\xFF\xC0");
}

TEST_F(OutputPictures, DepthsAreStoredWithTheirRange) {
  SetPicture(2, 3, 0);
  frame.settings.singleSample = true;
  FileSpec* file = Spec("out");
  OpenOutputImage(file);
  EXPECT_EQ(samplingState.minimumDepth, 0);
  EXPECT_EQ(samplingState.maximumDepth, -std::numeric_limits<float>::infinity());
  WriteBand(file, 0, 1, [](int32_t x, int32_t) { return std::bit_cast<uint32_t>(x + 1.5f); });
  WriteBand(file, 1, 3, nullptr);
  samplingState.maximumDepth = 2.5f;
  CloseOutputImage(file);
  const StoredFrame stored = FramesOf(folder.Read("out")).at(0);
  EXPECT_EQ(stored.header.substr(12, 2), "\x20\2");
  EXPECT_EQ(stored.palette, StoredBytes().Put(0.0f, 0.0f, 2.5f).bytes);
  // Rows in which nothing was drawn are as far away as other empty pixels.
  const float far = std::numeric_limits<float>::infinity();
  EXPECT_EQ(stored.rows, StoredBytes().Put(1.5f, 2.5f, far, far, far, far).bytes);
}

TEST_F(OutputPictures, FramesJoinAnAnimationAndReplaceOtherFiles) {
  SetPicture(3, 2, 24);
  WritePicture("one", PixelAt);
  const std::string one = folder.Read("one"), frameBytes = one.substr(6);
  const std::string three = "\0\5\0\0\0\3"s + frameBytes + frameBytes + frameBytes;
  const struct {
    std::string before, after;
  } cases[] = {
      {three, "\0\5\0\0\0\4"s + three.substr(6) + frameBytes},
      {three + frameBytes + "of a run that was killed", "\0\5\0\0\0\4"s + three.substr(6) + frameBytes},
      {"\0\4"s + three.substr(2), one},
      {"\0\5\0\0\0\0"s + three.substr(6), one},
      {three.substr(0, 40), one},
      {three.substr(0, 41), "\0\5\0\0\0\4"s + three.substr(6, 35) + frameBytes},
      {"", one},
  };
  for (const auto& test : cases) {
    run.animation = AnimationState();
    folder.Write("out", test.before);
    WritePicture("out", PixelAt);
    EXPECT_TRUE(folder.Read("out") == test.after) << &test - cases;
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(OutputPictures, FramesJoinWhatOthersHaveMadeOfTheAnimation) {
  SetPicture(3, 2, 24);
  WritePicture("out", PixelAt);
  const std::string one = folder.Read("out"), frameBytes = one.substr(6);
  WritePicture("out", PixelAt);
  const std::string two = "\0\5\0\0\0\2"s + frameBytes + frameBytes;
  ASSERT_TRUE(folder.Read("out") == two);
  // Programs that were killed in their next frame, and right before their second one counted.
  for (const std::string& left : {one + "a part of a frame", one + frameBytes}) {
    folder.Write("out", left);
    WritePicture("out", PixelAt);
    EXPECT_TRUE(folder.Read("out") == two) << left.size();
  }
  // What nobody has changed is not read again, which would take hours in a long animation.
  std::string unread = two;
  unread[6 + 27] = 0;  // the first frame's length
  folder.Write("out", unread);
  WritePicture("out", PixelAt);
  EXPECT_TRUE(folder.Read("out").substr(6) == unread.substr(6) + frameBytes);
  EXPECT_EQ(Error(), "");
}

TEST_F(OutputPictures, FramesLeaveThoseOfAnotherKindThatTheRunHasWritten) {
  enum Kind { native, png, pict, movie };
  const auto write = [&](Kind kind) {
    frame.settings.pngOutput = kind == png;
    frame.settings.pictOutput = kind == pict;
    frame.settings.movieOutput = kind == movie;
    WritePicture("out", PixelAt);
  };
  SetPicture(20, 15, 24);
  for (const Kind first : {native, png, pict, movie}) {
    for (const Kind second : {native, png, pict, movie}) {
      std::filesystem::remove(folder / "out");
      for (int i = 0; i < 3; ++i) write(first);
      ASSERT_EQ(Error(), "");
      const std::string before = folder.Read("out");
      write(second);
      EXPECT_EQ(Error().empty(), first == second) << first << ' ' << second;
      EXPECT_TRUE(first == second || folder.Read("out") == before) << first << ' ' << second;
      ResetErrorState();
    }
  }
}

// ---- PNG ----

// Alpha, red, green, blue.
std::string PngPixels(const std::string& path) {
  const auto pixels = test_support::ReadPng(path).pixels;
  return {reinterpret_cast<const char*>(pixels.data()), pixels.size() * sizeof(ColorARGB)};
}

TEST_F(OutputPictures, OthersReadOurPngFiles) {
  frame.settings.pngOutput = true;
  for (const uint32_t depth : {24, 32}) {
    for (const int32_t width : {1, 7, 61}) {
      SetPicture(width, 5, depth);
      FileSpec* file = Spec("out.png");
      OpenOutputImage(file);
      WriteBand(file, 0, 2, PixelAt);
      WriteBand(file, 2, 3, nullptr);
      WriteBand(file, 3, 5, PixelAt);
      CloseOutputImage(file);
      std::string expected;
      for (int32_t y = 0; y < 5; ++y) {
        for (int32_t x = 0; x < width; ++x) {
          const Sample& sample = y == 2 ? kSamples[2] : SampleAt(x, y);
          expected += depth == 24 ? '\xFF' + sample.color24 : sample.color32;
        }
      }
      EXPECT_TRUE(PngPixels(folder / "out.png") == expected) << depth << ' ' << width;
      const std::string bytes = folder.Read("out.png");
      EXPECT_EQ(bytes.substr(24, 2), depth == 24 ? "\x8\2" : "\x8\6");  // bits, and kind of colour
      EXPECT_NE(bytes.find("pHYs\0\0\x17\x12\0\0\x17\x12\1"s), std::string::npos);
      EXPECT_EQ(run.animation.outputLength, int64_t(bytes.size()));
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(OutputPictures, PngFilesHoldNoOtherDepths) {
  frame.settings.pngOutput = true;
  for (const uint32_t depth : {1, 8, 16}) {
    ResetErrorState();
    SetPicture(4, 4, depth);
    WritePicture("out.png", PixelAt);
    EXPECT_EQ(Error(), "PNG  -1");
    EXPECT_EQ(errors.message.View(), "File write error");
    EXPECT_FALSE(folder.Has("out.png"));
  }
}

// The library may run out of memory in any of its calls.
TEST_F(OutputPictures, PngFilesNeedMemory) {
  frame.settings.pngOutput = true;
  SetPicture(1000, 4, 32);
  const uint64_t blocks = HeapGetStats().blockCount;
  int failures = 0, pictures = 0;
  for (uint64_t left = 262500; left < 800000; left += left < 270000 ? 500 : 20000) {
    ResetErrorState();
    FileSpec* file = Spec("out.png");
    const auto taken = int64_t(HeapFreeBudget() - left);
    ASSERT_TRUE(HeapReserve(taken));
    OpenOutputImage(file);
    WriteBand(file, 0, 4, PixelAt);
    CloseOutputImage(file);
    HeapReserve(-taken);
    AnioFreeFileSpec(file);
    EXPECT_EQ(HeapGetStats().blockCount, blocks);
    EXPECT_EQ(folder.Has("out.png"), Error().empty());
    ++(Error().empty() ? pictures : failures);
    std::filesystem::remove(folder / "out.png");
  }
  EXPECT_GT(failures, 10);
  EXPECT_GT(pictures, 1);
}

// The bands of a frame take what is left once its file is open.
TEST_F(OutputPictures, AnOpenPngFileNeedsNoMoreMemory) {
  frame.settings.pngOutput = true;
  SetPicture(5000, 4, 32);
  FileSpec* file = Spec("out.png");
  OpenOutputImage(file);
  HeapReserve(int64_t(HeapFreeBudget()));
  WriteBand(file, 0, 4, PixelAt);
  CloseOutputImage(file);
  EXPECT_EQ(Error(), "");
}

// ---- Fields ----

TEST_F(OutputPictures, TwoFieldsMakeTheSamePictureAsOneRender) {
  const struct {
    uint32_t depth;
    bool png;
  } formats[] = {{1, false}, {8, false}, {16, false}, {24, false}, {32, false}, {24, true}, {32, true}};
  for (const auto& format : formats) {
    for (const bool oddField : {false, true}) {
      FrameSettings& settings = frame.settings = FrameSettings();
      SetPicture(61, 12, format.depth);
      settings.pngOutput = format.png;
      WritePicture("whole", PixelAt, 12);

      settings.fieldRendering = true;
      settings.oddField = oddField;
      for (const bool second : {false, true}) {
        settings.secondField = second;
        settings.pngOutput = format.png && second;
        // Each render shows another moment: only its own rows count.
        WritePicture("fields", [=](int32_t x, int32_t y) {
          return (y % 2 == 1) == (oddField != second) ? PixelAt(x, y) : WordOfColor({255, 99, 99, 99});
        });
        EXPECT_EQ(folder.HasTemporaryFiles(), !second);
        EXPECT_EQ(folder.Has("fields"), second);
      }
      EXPECT_TRUE(format.png ? PngPixels(folder / "fields") == PngPixels(folder / "whole")
                             : FramesOf(folder.Read("fields")).at(0).rows ==
                                   FramesOf(folder.Read("whole")).at(0).rows)
          << format.depth << format.png << oddField;
      std::filesystem::remove(folder / "whole");
      std::filesystem::remove(folder / "fields");
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(OutputPictures, TemporaryPicturesHaveNoFields) {
  SetPicture(9, 4, 24);
  frame.settings.fieldRendering = frame.settings.secondField = true;
  run.animation.temporaryRender = true;
  WritePicture("out", PixelAt);
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(FramesOf(folder.Read("out")).at(0).rows.size(), 9u * 4 * 3);
  EXPECT_EQ(run.animation.outputLength, 0);
}

// A run that was killed has left some of them, and this one makes all again.
TEST_F(OutputPictures, TemporaryPicturesBeginAnewWithEachRun) {
  SetPicture(9, 4, 24);
  for (int i = 0; i < 2; ++i) {
    run.animation = AnimationState();
    run.animation.temporaryRender = true;
    for (int frameCount = 0; frameCount < 3; ++frameCount) WritePicture("out", PixelAt);
    EXPECT_EQ(FramesOf(folder.Read("out")).size(), 3u);
  }
}

// ---- Stops and failures ----

TEST_F(OutputPictures, AStoppedFrameLeavesNoTrace) {
  SetPicture(100, 6, 32);
  WritePicture("animation", PixelAt);
  WritePicture("animation", PixelAt);
  const std::string animation = folder.Read("animation");
  enum Kind { native, png, pict, movie, temporary, firstField, secondField };
  const struct {
    Kind kind;
    std::string old;
  } cases[] = {
      {native, ""},
      {native, animation},
      {native, "a letter"},
      {png, ""},
      {png, "yesterday's"},
      {pict, ""},
      {pict, "yesterday's"},
      {movie, ""},
      {temporary, ""},
      {firstField, "yesterday's"},
      {secondField, "yesterday's"},
  };
  for (const auto& [kind, old] : cases) {
    for (int stop = 0; stop <= 3; ++stop) {
      ResetErrorState();
      run.animation.outputs.clear();
      std::filesystem::remove(folder / "out");
      if (!old.empty()) folder.Write("out", old);
      frame.settings.pngOutput = kind == png;
      frame.settings.pictOutput = kind == pict;
      frame.settings.movieOutput = kind == movie;
      frame.settings.fieldRendering = kind == firstField || kind == secondField;
      run.animation.temporaryRender = kind == temporary;
      frame.settings.secondField = false;
      if (kind == secondField) WritePicture("out", PixelAt);
      frame.settings.secondField = kind == secondField;
      const uint64_t blocks = HeapGetStats().blockCount;
      FileSpec* file = Spec("out");
      for (int step = 0; step <= 3; ++step) {
        if (step == stop) errors.AbortFlag = true;
        if (step == 0) OpenOutputImage(file);
        if (step == 1 || step == 2) WriteBand(file, 3 * (step - 1), 3 * step, PixelAt);
        if (step == 3) CloseOutputImage(file);
      }
      AnioFreeFileSpec(file);
      EXPECT_EQ(HeapGetStats().blockCount, blocks);
      EXPECT_EQ(folder.Has("out"), !old.empty()) << kind << stop;
      EXPECT_TRUE(folder.Read("out") == old) << kind << stop;
      EXPECT_FALSE(folder.HasTemporaryFiles()) << kind << stop;
    }
  }
}

TEST_F(OutputPictures, AFullDiskLeavesTheEarlierFrames) {
  SetPicture(400, 200, 32);
  std::mt19937 random(1);
  const auto noise = [&](int32_t, int32_t) { return uint32_t(random()); };
  WritePicture("out", noise);
  const std::string before = folder.Read("out");
  const struct {
    const char* name;
    size_t room;
  } cases[] = {
      {"out", before.size() + 10}, {"out", 2 * before.size() - 100}, {"out.png", 10}, {"out.png", 50000}};
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  for (const auto& test : cases) {
    ResetErrorState();
    frame.settings.pngOutput = test.name == "out.png"s;
    const rlimit full{test.room, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    WritePicture(test.name, noise);
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_EQ(Error(), "ANIO 16") << test.room;
    EXPECT_FALSE(folder.Has("out.png"));
    EXPECT_TRUE(folder.Read("out") == before);
  }
  std::signal(SIGXFSZ, oldHandler);
}

// ---- Pictures that are too large ----

// The files tell sizes in 32 bits, and those of packed samples in 30. Holes stand for most of the pixels.
TEST_F(OutputPictures, LeaveTheEarlierFramesWhereASizeDoesNotFit) {
  SetPicture(64, 4, 24);
  const auto noise = [](int32_t x, int32_t y) { return WordOfColor({255, uint8_t(x * 77), uint8_t(y), 1}); };
  const struct {
    const char* error;
    bool movie, raw;
    int64_t bytesBefore;
  } cases[] = {{"QTIO 27", true, false, 0x40000000},
               {"QTIO 24", true, true, 0x100000000},
               {"ZqDI 1", false, false, 0x100000000}};
  for (const auto& test : cases) {
    frame.settings.movieOutput = test.movie;
    run.choice.rawMovie = test.raw;
    WritePicture("out", noise);
    const std::string before = folder.Read("out");
    FileSpec* file = Spec("out");
    OpenOutputImage(file);
    BfioSeekWrite(file, test.bytesBefore + int64_t(before.size()));
    WriteBand(file, 0, 1, noise);
    EXPECT_EQ(errors.AbortFlag, test.movie) << "goes on for nothing";
    CloseOutputImage(file);
    EXPECT_EQ(Error(), test.error);
    EXPECT_TRUE(folder.Read("out") == before) << test.error;
    ResetErrorState();
    std::filesystem::remove(folder / "out");
  }
}

// ---- The preview ----

class Preview : public OutputPictures {
 protected:
  // Room for 160 x 120 pixels within a margin of 6.
  Preview() : pixels(172 * 132, 0xDDDDDDDD) {
    record->previewBounds = {10, 20, 182, 152};
    record->previewPixels = reinterpret_cast<uint8_t*>(pixels.data());
    record->previewRowBytes = 172 * 4;
    run.animation.showRender = true;
  }
  void Place() {
    PostStatusEvent(kStatusReset);
    PostStatusEvent(kStatusPreviewFrame);
    record->previewChanged = {};
  }
  // Blue, green, red, alpha.
  std::string At(int32_t x, int32_t y) const {
    return {reinterpret_cast<const char*>(&pixels[172 * (y + 6) + x + 6]), 4};
  }
  std::vector<uint32_t> pixels;
};

TEST_F(Preview, ABandFillsItsPartOfThePreview) {
  SetPicture(640, 480, 32);
  Place();
  FileSpec* file = Spec("out");
  OpenOutputImage(file);
  const std::string untouched = At(0, 8);
  WriteBand(file, 0, 32, [](int32_t x, int32_t y) { return WordOfColor({255, uint8_t(x), uint8_t(y), 7}); });
  EXPECT_EQ(At(1, 0), "\7\0\4\xFF"s);
  EXPECT_EQ(At(2, 7), "\7\x1C\x8\xFF");
  EXPECT_EQ(At(0, 8), untouched);
  const InterfaceRect& changed = record->previewChanged;
  EXPECT_EQ(std::vector({changed.left, changed.top, changed.right, changed.bottom}),
            std::vector({16, 26, 176, 34}));
  WriteBand(file, 32, 480, nullptr);
  EXPECT_EQ(At(159, 119), "\0\xFF\0\xFF"s);
  EXPECT_EQ(changed.bottom, 146);
  CloseOutputImage(file);
}

TEST_F(Preview, EveryKindOfPictureShowsItsColors) {
  const std::string black = "\0\0\0\xFF"s, green = "\0\xFF\0\xFF"s, grey = "\xC8\xC8\xC8\xFF";
  const struct {
    uint32_t depth;
    bool png;
    std::string empty;
  } cases[] = {{8, false, grey},  {16, false, green}, {24, false, green}, {32, false, green},
               {24, true, green}, {32, true, green},  {0, false, black}};
  for (const auto& test : cases) {
    frame.settings = FrameSettings();
    SetPicture(160, 120, test.depth);
    frame.settings.singleSample = test.depth == 0;
    frame.settings.pngOutput = test.png;
    Place();
    const std::string name = std::to_string(test.depth) + (test.png ? ".png" : "");
    WritePicture(name, nullptr);
    EXPECT_EQ(At(80, 60), test.empty) << test.depth;
    if (test.depth == 0) continue;
    WritePicture(name, [](int32_t, int32_t) { return 0; });
    EXPECT_EQ(At(80, 60), test.empty) << test.depth;
  }
}

}  // namespace
}  // namespace engine
