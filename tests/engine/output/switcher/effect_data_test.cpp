#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cmath>
#include <limits>
#include <random>

#include "engine/output/switcher/effect_sink.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/status_panel.h"
#include "engine/shading/effect_rows.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/effect_file.h"

namespace engine {
namespace {

using namespace std::string_literals;
using test_support::EffectFile;
using test_support::ReadEffectFile;

// Lines that a switcher got. The planes of the live pictures stand under the number of their source.
std::vector<EffectFile::Line> received;

class Recorder : public EffectSink {
 public:
  bool Begin(const EFXSettingsRec& settings) override { return settings.width != 0; }
  bool WriteLine(const EffectLine& line) override {
    EffectFile::Line& copy = received.emplace_back();
    const auto width = size_t(frame.settings.raster.imageRect.width);
    const auto keep = [&](int number, const auto* plane, size_t count) {
      if (plane) copy[number].assign(plane, plane + count);
    };
    keep(1, line.keyA, width);
    keep(2, line.keyB, width);
    keep(3, line.fill, 3 * width);
    for (int i = 0; i < 3; ++i) {
      keep(4 + 3 * i, line.masks[i], width);
      keep(5 + 3 * i, line.v[i], width);
      keep(6 + 3 * i, line.u[i], width);
    }
    return true;
  }
  void Finish() override { ++finished; }
  void Abort() override { ++aborted; }

  static inline int finished = 0, aborted = 0;
};

// A band has surfaces of live pictures beside its colours.
class EffectData : public OutputPictures {
 protected:
  using Curve = std::function<float(int32_t x, int32_t y)>;

  EffectData() {
    BuildByteFractionTable();
    frame.settings.effectOutput = true;
    run.animation.effectFrameTableSize = 4;
    received.clear();
    Recorder::finished = Recorder::aborted = 0;
    makeEffectSink = [] { return std::unique_ptr<EffectSink>(new Recorder); };
  }
  ~EffectData() override {
    makeEffectSink = nullptr;
    effectRows = EffectRows();
  }

  void SetEffect(uint32_t type, int32_t width, int32_t height) {
    run.effects.effectType = type;
    SetPicture(width, height, 32);
    cells.clear();
    keys.clear();
    cellRows.clear();
    keyRows.clear();
    effectRows = EffectRows();
    // All rows lie in one band, with a margin around them.
    const auto rows = size_t(height) + 2, columns = size_t(width) + 2;
    for (int layer = 0; layer < 3; ++layer) {
      for (size_t i = 0; i < rows * columns; ++i) {
        const auto x = int32_t(i % columns) - 1, y = int32_t(i / columns) - 1;
        const float light = CoverAt(layer, x, y) / 255.0f;
        cells.push_back({{light, {light, light, light}}, curve(x, y) + float(layer), curve(y, x)});
      }
    }
    keys.resize(rows * columns, 0.5f);
    for (size_t y = 0; y < 3 * rows; ++y) cellRows.push_back(&cells[y * columns]);
    for (size_t y = 0; y < rows; ++y) keyRows.push_back(&keys[y * columns]);
    for (int layer = 0; layer < EffectWarpCount(type); ++layer)
      effectRows.warps[layer] = &cellRows[size_t(layer) * rows];
    if (type == 0 || type == 2) effectRows.keys = keyRows.data();
    effectRows.margin = 1;
  }

  static int CoverAt(int layer, int32_t x, int32_t y) {
    return x < 3 ? 0 : (x / 7 * 40 + 10 * layer + y) % 256;
  }
  static uint32_t PixelAt(int32_t x, int32_t y) {
    return WordOfColor({uint8_t(x / 5 * 20), uint8_t(10 + x), uint8_t(20 + y), 30});
  }
  void WriteEffect() { WritePicture("out", PixelAt, frame.settings.raster.imageRect.height); }
  EffectFile Written() const { return ReadEffectFile(folder.Read("out")); }

  Curve curve = [](int32_t x, int32_t y) { return float(std::sin(x * 0.01) * 300 + y); };
  std::vector<WarpCell> cells;
  std::vector<float> keys;
  std::vector<WarpCell*> cellRows;
  std::vector<float*> keyRows;
};

void ExpectNear(const std::vector<double>& values, const std::vector<double>& expected, double tolerance) {
  ASSERT_EQ(values.size(), expected.size());
  for (size_t i = 0; i < values.size(); ++i) ASSERT_NEAR(values[i], expected[i], tolerance) << i;
}

// ---- Planes ----

TEST_F(EffectData, AnEffectHasItsPlanes) {
  struct Case {
    uint32_t type;
    bool colored;
    std::vector<int> planes;
  };
  const std::vector<int> warp1 = {4, 5, 6}, fillAndWarp = {2, 3, 4, 5, 6};
  const Case cases[] = {{0, false, {1}},
                        {1, false, {2, 3}},
                        {1, true, {2, 3}},
                        {2, false, {1, 2, 3}},
                        {3, false, warp1},
                        {3, true, warp1},
                        {4, false, {4, 5, 6, 7, 8, 9}},
                        {5, false, {4, 5, 6, 7, 8, 9, 10, 11, 12}},
                        {6, true, fillAndWarp},
                        {7, true, {2, 3, 4, 5, 6, 7, 8, 9}},
                        {8, true, fillAndWarp},
                        {9, false, warp1},
                        {10, false, warp1},
                        {11, true, fillAndWarp},
                        {11, false, fillAndWarp}};
  for (const Case& test : cases) {
    SCOPED_TRACE(testing::Message() << test.type << test.colored);
    run.effects.coloredMasks = test.colored;
    SetEffect(test.type, 61, 5);
    WriteEffect();
    const EffectFile file = Written();
    ASSERT_EQ(file.frames.size(), 1u);
    ASSERT_EQ(file.frames[0].lines.size(), 5u);
    for (const EffectFile::Line& line : file.frames[0].lines) {
      std::vector<int> planes;
      for (int number = 1; number < 13; ++number) {
        if (!line[number].empty()) planes.push_back(number);
      }
      EXPECT_EQ(planes, test.planes);
    }
    std::filesystem::remove(folder / "out");
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(EffectData, TheFileHoldsWhatASinkGets) {
  for (const uint32_t type : {0, 3}) {
    for (const int32_t width : {1, 2, 3, 720, 721}) {
      SCOPED_TRACE(testing::Message() << type << ", " << width);
      run.effects = {.channelSource = {0, 1, 2}};
      SetEffect(type, width, 4);
      WriteEffect();
      received.clear();
      EFXSettingsRec settings;
      settings.width = 1;
      ASSERT_TRUE(EFXSinkBegin(settings));
      run.effects.active = true;
      WriteEffect();
      EFXSinkFinish();

      const EffectFile file = Written();
      EXPECT_EQ(file.width, uint32_t(width) & ~1u);
      ASSERT_EQ(file.frames.size(), 1u);
      ASSERT_EQ(received.size(), 4u);
      for (size_t y = 0; y < 4; ++y) {
        for (int number = 1; number < 13; ++number) {
          std::vector<double> expected = received[y][number];
          if (!expected.empty()) expected.resize(file.width);
          ExpectNear(file.frames[0].lines[y][number], expected, 1.0 / 2560);
        }
      }
      if (type == 3 && width > 50) {
        EXPECT_EQ(received[2][4][50], CoverAt(0, 50, 2));
        EXPECT_EQ(received[2][6][50], curve(50, 2));
        EXPECT_EQ(received[2][5][50], curve(2, 50));
        EXPECT_EQ(received[2][6][1], 0);
      }
      std::filesystem::remove(folder / "out");
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(EffectData, FillsAreVideoOrColors) {
  SetEffect(1, 4, 1);
  const ColorARGB colors[] = {{255, 0, 0, 0}, {255, 0, 0, 0}, {255, 255, 255, 255}, {0, 10, 20, 30}};
  const auto pixels = [&](int32_t x, int32_t) { return WordOfColor(colors[x]); };
  WritePicture("out", pixels);
  EXPECT_EQ(Written().frames.at(0).lines[0][3], (std::vector<double>{16, 128, 16, 128, 235, 130, 34, 126}));
  std::filesystem::remove(folder / "out");
  run.effects.coloredMasks = true;
  WritePicture("out", pixels);
  EXPECT_EQ(Written().frames.at(0).lines[0][3],
            (std::vector<double>{0, 0, 0, 0, 0, 0, 255, 255, 255, 30, 20, 10}));
}

TEST_F(EffectData, LivePicturesStandUnderTheirSource) {
  const struct {
    std::array<int32_t, 3> given, sources;
  } cases[] = {{{0, 1, 2}, {0, 1, 2}}, {{2, 0, 1}, {2, 0, 1}}, {{3, 3, 3}, {1, 0, 2}},
               {{9, 1, 2}, {0, 1, 2}}, {{0, 1, 7}, {0, 1, 2}}, {{-1, 2, 0}, {-1, 2, 0}}};
  EFXSettingsRec settings;
  settings.width = 1;
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    ASSERT_TRUE(EFXSinkBegin(settings));
    SetEffect(5, 90, 1);
    run.effects.active = true;
    std::ranges::copy(test.given, run.effects.channelSource);
    received.clear();
    WriteEffect();
    ASSERT_EQ(received.size(), 1u);
    std::array<bool, 3> isUsed = {};
    for (int layer = 0; layer < 3; ++layer) {
      if (test.sources[layer] < 0) continue;
      isUsed[test.sources[layer]] = true;
      EXPECT_EQ(received[0][6 + 3 * test.sources[layer]].at(80), curve(80, 0) + float(layer));
    }
    for (int source = 0; source < 3; ++source)
      EXPECT_EQ(!received[0][4 + 3 * source].empty(), isUsed[source]);
  }
  EFXSinkAbort();
}

TEST_F(EffectData, ASinkIsReadyOrNotThere) {
  EFXSettingsRec settings;
  EXPECT_FALSE(EFXSinkBegin(settings));  // refused
  EFXSinkFinish();
  settings.width = 1;
  EXPECT_TRUE(EFXSinkBegin(settings));
  EFXSinkFinish();
  EFXSinkFinish();
  EXPECT_EQ(Recorder::finished, 1);
  EXPECT_TRUE(EFXSinkBegin(settings));
  EFXSinkAbort();
  EXPECT_EQ(Recorder::aborted, 1);
  EXPECT_FALSE(EFXSinkWriteLine({}));
  makeEffectSink = nullptr;
  EXPECT_FALSE(EFXSinkBegin(settings));
}

// ---- Curves ----

TEST_F(EffectData, CurvesStayCloseToTheirPoints) {
  std::mt19937 random(1);
  constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kHuge = std::numeric_limits<float>::max();
  const struct {
    Curve curve;
    size_t size;  // of a line's two curves at most
  } cases[] = {
      {[](int32_t x, int32_t) { return float(x); }, 2 * (4 + 3 * 5)},
      {[](int32_t x, int32_t) { return 700 - 0.7f * float(x); }, 400},
      {[&](int32_t, int32_t) { return float(random() % 720); }, 2 * 720 * 5},
      {[](int32_t x, int32_t) { return x % 100 == 50 ? 720.0f : 0.25f; }, 2 * 720 * 5},
      {[](int32_t x, int32_t) { return x % 3 == 0   ? kNaN
                                       : x % 3 == 1 ? kHuge
                                                    : -kHuge; }, 2 * 720 * 5},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    curve = test.curve;
    SetEffect(3, 720, 1);
    for (WarpCell& cell : cells) {
      cell.light.alpha = 1;
      cell.v = cell.u;
    }
    WriteEffect();
    const EffectFile::Line line = Written().frames.at(0).lines.at(0);
    std::vector<double> expected;
    for (int32_t x = 0; x < 720; ++x) {
      const float u = cellRows[1][x + 1].u;
      expected.push_back(std::abs(u) < 1e30f ? u : 0);
    }
    constexpr double kAtEnds = 0.0001;  // rounded sums may miss a piece's end by a little more
    ExpectNear(line[6], expected, 1.0 / 2560 + kAtEnds);
    ExpectNear(line[5], expected, 1.0 / 2560 + kAtEnds);
    constexpr size_t kHeaders = 64 + 4 * 16 + 24 + 8 + 56, kMask = 12, kPadding = 3;
    EXPECT_LE(folder.Read("out").size(), kHeaders + kMask + test.size + kPadding);
    std::filesystem::remove(folder / "out");
  }
}

// ---- Files ----

TEST_F(EffectData, NumbersAreLittleEndianInTheirPlaces) {
  run.effects.keyOutput = run.effects.channel1Used = true;
  frame.duration = 1 / 25.0;
  frame.camera.projection.aspect = 0.5;
  run.animation.effectFrameTableSize = 2;
  SetEffect(3, 3, 1);  // an even part of two pixels without live pictures
  WriteEffect();
  const std::string zero4(4, '\0'), zero8(8, '\0');
  const std::string width = "\2\0\0\0"s, one = "\1\0\0\0"s, type = "\x63\0\0\0"s;
  const std::string header = one + one + "\x40\0\0\0"s + zero4 + "\x30\0\0\0"s + width + one + type + zero8 +
                             zero8 + "\0\0\0\0\0\0\x39\x40"s + "\0\0\0\0\0\0\xE0\x3F"s;
  const std::string table = "\x60\0\0\0\0\0\0\0"s + "\x6C\0\0\0\0\0\0\0"s + zero8 + zero8;
  const std::string frameHeader = width + one + zero8 + width + one + "\x20\0\0\0\0\0\0\0"s;
  const std::string format =
      type + "\x0C\0\0\0"s + zero4 + zero4 + zero4 + "\4\0\0\0\5\0\0\0\6\0\0\0"s + std::string(6 * 4, '\0');
  const std::string line = "\1\0"s + zero4 + "\0"s + zero4 + zero4 + "\0"s + zero4;
  EXPECT_EQ(folder.Read("out"), header + table + frameHeader + format + line);
}

TEST_F(EffectData, FramesFollowEachOtherUntilTheTableIsFull) {
  run.animation.effectFrameTableSize = 3;
  SetEffect(3, 20, 2);
  std::string before;
  for (size_t count = 1; count <= 3; ++count) {
    run.animation.effectFrameTableSize = count == 1 ? 3 : 100;  // the file's own size counts
    frame.settings.raster.imageRect.height = count == 2 ? 1 : 2;
    WriteEffect();
    before = folder.Read("out");
    const EffectFile file = ReadEffectFile(before);
    EXPECT_EQ(file.tableSize, 3u);
    ASSERT_EQ(file.frames.size(), count);
    EXPECT_EQ(file.frames[0].lines, file.frames[count == 2 ? 0 : count - 1].lines);
    EXPECT_EQ(run.animation.outputLength, int64_t(before.size()));
  }
  EXPECT_EQ(Error(), "");
  WriteEffect();
  EXPECT_EQ(Error(), "WRTI 6");
  EXPECT_TRUE(folder.Read("out") == before);

  ResetErrorState();
  run.animation.effectFrameTableSize = 0;
  WritePicture("other", PixelAt, 2);
  EXPECT_EQ(Error(), "WRTI 6");
  EXPECT_FALSE(folder.Has("other"));
}

// Its size may come from a damaged job.
TEST_F(EffectData, AnEmptyTableTakesNoRoom) {
  run.animation.effectFrameTableSize = 1u << 30;
  SetEffect(3, 20, 2);
  WriteEffect();
  EXPECT_EQ(Error(), "");
  EXPECT_GT(std::filesystem::file_size(folder / "out"), uintmax_t{16} << 30);
  struct stat status;
  ASSERT_EQ(stat((folder / "out").c_str(), &status), 0);
  EXPECT_LT(status.st_blocks * 512, 1 << 20);
}

TEST_F(EffectData, FilesOfOthersStayAsTheyAre) {
  SetEffect(3, 20, 2);
  WriteEffect();
  const std::string ours = folder.Read("out");
  std::string otherVersion = ours, farFrame = ours, manyFrames = ours, noFrames = ours;
  otherVersion[0] = 2;
  farFrame[68] = 1;
  manyFrames[4] = 5;
  noFrames[4] = 0;
  const struct {
    std::string content, error;
  } cases[] = {{"somebody's", "WRTI 7"},
               {std::string(1000, 'x'), "WRTI 7"},
               {otherVersion, "WRTI 7"},
               {farFrame, "WRTI 7"},
               {manyFrames, "WRTI 7"},
               {ours.substr(0, 70), "WRTI 7"},
               {"", ""},
               {noFrames, ""},
               {noFrames.substr(0, 64), ""}};
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    ResetErrorState();
    folder.Write("out", test.content);
    WriteEffect();
    EXPECT_EQ(Error(), test.error);
    EXPECT_TRUE(folder.Read("out") == (test.error.empty() ? ours : test.content));
  }
}

TEST_F(EffectData, AStoppedFrameLeavesTheEarlierOnes) {
  SetEffect(5, 200, 6);
  WriteEffect();
  const std::string before = folder.Read("out");
  const uint64_t blocks = HeapGetStats().blockCount;
  for (const char* name : {"out", "new"}) {
    for (int stop = 0; stop <= 2; ++stop) {
      ResetErrorState();
      FileSpec* file = Spec(name);
      for (int step = 0; step <= 2; ++step) {
        if (step == stop) errors.AbortFlag = true;
        if (step == 0) OpenOutputImage(file);
        if (step == 1) WriteBand(file, 0, 3, PixelAt);
        if (step == 2) CloseOutputImage(file);
      }
      AnioFreeFileSpec(file);
      EXPECT_TRUE(folder.Read("out") == before) << stop;
      EXPECT_FALSE(folder.Has("new")) << stop;
      EXPECT_EQ(HeapGetStats().blockCount, blocks);
    }
  }
}

// ---- The preview ----

TEST_F(EffectData, ThePreviewShowsThePicture) {
  std::vector<uint32_t> pixels(160 * 120, 0xDDDDDDDD);
  record->previewBounds = {0, 0, 160, 120};
  record->previewPixels = reinterpret_cast<uint8_t*>(pixels.data());
  record->previewRowBytes = 160 * 4;
  run.animation.showRender = true;
  SetEffect(1, 160, 120);
  PostStatusEvent(kStatusReset);
  PostStatusEvent(kStatusPreviewFrame);
  const auto middle = [&] { return std::string(reinterpret_cast<const char*>(&pixels[160 * 60 + 80]), 4); };
  WritePicture(
      "out",
      [](int32_t, int32_t) {
        return WordOfColor({255, 1, 2, 3});
      },
      120);
  EXPECT_EQ(middle(), "\3\2\1\xFF");
  WritePicture(
      "out", [](int32_t, int32_t) { return 0; }, 120);
  EXPECT_EQ(middle(), "\0\xFF\0\xFF"s);  // the background
  WritePicture("out", nullptr, 120);
  EXPECT_EQ(middle(), "\0\0\0\xFF"s);
  EXPECT_EQ(Written().frames.at(2).lines.at(60)[2].at(80), 0);
}

}  // namespace
}  // namespace engine
