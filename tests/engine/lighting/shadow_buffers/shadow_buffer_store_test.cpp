#include <cmath>
#include <limits>
#include <set>

#include "common/four_char_code.h"
#include "engine/lighting/shadow_buffers/shadow_buffers.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/vector_math.h"
#include "tests/engine/maps/cache_run.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/shadow_buffer_file.h"

using namespace engine;
using test_support::ShadowBufferFile;

namespace {

class ShadowBuffers : public CacheRuns {
 protected:
  ~ShadowBuffers() override { frame = FrameState(); }

  ShadowSettingsRec SettingsOf(const char* name) {
    ShadowSettingsRec settings;
    AnioSpecFromPath((folder / name).c_str(), &settings.file);
    return settings;
  }

  // As a light does that names the file.
  ShadowSettingsRec Attached(const char* name, bool isNew = true) {
    ShadowSettingsRec settings = SettingsOf(name);
    EXPECT_EQ(ShdoFindShadowBuffer(settings), isNew);
    EXPECT_EQ(ShdoAttachShadowBuffer(settings), isNew);
    EXPECT_EQ(settings.file, nullptr);
    return settings;
  }

  void DropBuffersOf(const char* name) {
    ShadowSettingsRec settings = SettingsOf(name);
    ShdoDropBuffersOfFile(settings.file);
    ShdoCloseShadowFile(settings);
  }

  const ShadowBufferRec* AddRenderedBuffer(const char* name) {
    ShadowSettingsRec settings = SettingsOf(name);
    ShadowBufferRec* const buffer = NewShadowBuffer(settings.file, 0);
    ShdoCloseShadowFile(settings);
    SetRect(buffer->rect, 0, 0, 1, 1);
    AllocateBufferPages(*buffer, 0, 0);
    CacbPageForWrite(*buffer->pages);
    return buffer;
  }

  void FillDisk() {
    FileSpec* picture;
    AnioSpecFromPath((folder / "picture").c_str(), &picture);
    AnioCreateWrite(picture);
    {
      const test_support::FileSizeLimit full(1);
      AnioWrite(picture, "picture", 7);
    }
    AnioFreeFileSpec(picture);
    ResetErrorState();
  }

  static float DepthAt(const ShadowSettingsRec& settings, int column, int row) {
    float depth;
    PageDesc& page = settings.pages[uint32_t(row / 64) * settings.tilesAcross + uint32_t(column / 64)];
    std::memcpy(&depth, CacbPageBytes(page) + 4 * (row % 64 * 64 + column % 64), sizeof depth);
    return depth;
  }

  static std::string Error() {
    if (!errors.AbortFlag) return {};
    return std::string(FourCCToPString(errors.moduleTag).View()) + ' ' + std::to_string(errors.number);
  }
};

float Pattern(int column, int row) { return -1 / float(1 + column + 1000 * row); }

void ExpectPattern(const ShadowSettingsRec& settings, float (*depthAt)(const ShadowSettingsRec&, int, int)) {
  int wrong = 0;
  for (int row = 0; row < settings.height; ++row) {
    for (int column = 0; column < settings.width; ++column) {
      wrong += depthAt(settings, column, row) != Pattern(column, row);
    }
  }
  EXPECT_EQ(wrong, 0);
}

TEST_F(ShadowBuffers, ComeFromFilesOfBothVersions) {
  BeginRun();
  run.settings.blockSize = 10'000;  // neither a row nor a band
  for (const uint16_t version : {1, 2}) {
    const char* name = version == 1 ? "first" : "second";
    folder.Write(name, ShadowBufferFile{.version = version,
                                        .left = -65,
                                        .top = -30,
                                        .right = 65,
                                        .bottom = 110,
                                        .farthest = -0.5f,
                                        .depthAt = Pattern}
                           .Content());
    const ShadowSettingsRec settings = Attached(name);
    ASSERT_EQ(Error(), "");
    EXPECT_EQ(settings.width, 130);
    EXPECT_EQ(settings.height, 140);
    EXPECT_EQ(settings.nearest, -10);
    EXPECT_EQ(settings.farthest, -0.5f);
    ExpectPattern(settings, DepthAt);
    EXPECT_EQ(DepthAt(settings, 129, 140), 0);  // below the last row, in the same tile
  }
  EndRun();
}

// The file is gone after the first light has read it, and back, with other depths, for the last one.
TEST_F(ShadowBuffers, AreReadOnceUntilTheirFileIsWrittenOrARunDoesWithoutThem) {
  ShadowBufferFile file{.right = 70, .bottom = 70, .depthAt = Pattern};
  folder.Write("shadow", file.Content());
  BeginRun();
  Attached("shadow");
  std::filesystem::remove(folder / "shadow");
  ExpectPattern(Attached("shadow", false), DepthAt);
  ShdoDropUnusedBuffers();
  EndRun();

  BeginRun();
  ExpectPattern(Attached("shadow", false), DepthAt);
  DropBuffersOf("another");
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 1u);
  DropBuffersOf("shadow");
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 0u);
  file.depthAt = [](int, int) { return -3.0f; };
  folder.Write("shadow", file.Content());
  EXPECT_EQ(DepthAt(Attached("shadow"), 69, 69), -3);
  EndRun();

  BeginRun();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 1u);
  ShdoDropUnusedBuffers();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 0u);
  EndRun();
  EXPECT_EQ(Error(), "");
}

// One that was rendered lies nowhere else.
TEST_F(ShadowBuffers, OfPastFramesLeaveAFullDiskIfTheyHaveAFile) {
  folder.Write("shadow", ShadowBufferFile{.right = 70, .bottom = 70, .depthAt = Pattern}.Content());
  BeginRun();
  Attached("shadow");
  const ShadowBufferRec* const buffer = AddRenderedBuffer("rendered");
  FillDisk();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 2u);  // the frame uses both
  ++run.animation.frameCounter;
  FillDisk();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 1u);
  EXPECT_EQ(pageDirectory.shadowBuffers.head, buffer);
  ExpectPattern(Attached("shadow"), DepthAt);
  EndRun();
}

// They may lie nowhere else, so they don't leave a disk that only has little room.
TEST_F(ShadowBuffers, OfEarlierRunsLeaveAFullDiskToo) {
  folder.Write("shadow", ShadowBufferFile{.right = 70, .bottom = 70, .depthAt = Pattern}.Content());
  BeginRun();
  Attached("shadow");
  AddRenderedBuffer("rendered");
  AddRenderedBuffer("unused");
  EndRun();
  std::filesystem::remove(folder / "shadow");

  BeginRun();
  {
    const Kept end(pageDirectory.end);
    pageDirectory.end = uint64_t{1} << 60;  // more than any disk has left
    CacheFree(CacbAllocRun(1));
  }
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 3u);
  ExpectPattern(Attached("shadow", false), DepthAt);
  Attached("rendered", false);
  FillDisk();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 2u);
  ++run.animation.frameCounter;
  FillDisk();
  EXPECT_EQ(pageDirectory.shadowBuffers.count, 1u);
  Attached("rendered", false);
  EndRun();
}

TEST_F(ShadowBuffers, AreReadAnewWhenSomebodyHasReplacedTheirFile) {
  ShadowBufferFile file{.right = 70, .bottom = 70, .depthAt = Pattern};
  folder.Write("shadow", file.Content());
  BeginRun();
  Attached("shadow");
  file.depthAt = [](int, int) { return -3.0f; };
  folder.Write("new", file.Content());
  std::filesystem::rename(folder / "new", folder / "shadow");
  ExpectPattern(Attached("shadow", false), DepthAt);  // as the frame's other lights have it
  EndRun();
  BeginRun();
  EXPECT_EQ(DepthAt(Attached("shadow"), 69, 69), -3);
  Attached("shadow", false);
  EndRun();
  BeginRun();
  EXPECT_EQ(DepthAt(Attached("shadow", false), 69, 69), -3);
  EndRun();
}

TEST_F(ShadowBuffers, ThatCannotBeReadLeaveNothingBehind) {
  const double infinity = std::numeric_limits<double>::infinity();
  std::string otherSize = ShadowBufferFile{}.Content();
  otherSize[9] = 8;
  const struct {
    std::string file, error;
  } cases[] = {
      {ShadowBufferFile{.version = 3}.Content(), "SHDO 2"},
      {ShadowBufferFile{.format = 2}.Content(), "SHDO 3"},
      {otherSize, "SHDO 4"},
      {ShadowBufferFile{.right = 0}.Content(), "SHDO 4"},
      {ShadowBufferFile{.scale = 0}.Content(), "SHDO 4"},
      {ShadowBufferFile{.scale = -1}.Content(), "SHDO 4"},
      {ShadowBufferFile{.scale = infinity}.Content(), "SHDO 4"},
      {ShadowBufferFile{.right = 100, .bottom = 100, .missingBytes = 1}.Content(), "BFIO 3"},
      {"", "BFIO 6"},
  };
  for (const auto& [file, error] : cases) {
    folder.Write("shadow", file);
    BeginRun();
    EXPECT_EQ(Attached("shadow").buffer, nullptr);
    EXPECT_EQ(Error(), error);
    EXPECT_EQ(pageDirectory.shadowBuffers.count, 0u);
    EndRun();
  }
}

// Each side is negative, and their product right.
TEST_F(ShadowBuffers, NeedARectangleThatIsTheRightWayRound) {
  std::string file = ShadowBufferFile{.right = 3, .bottom = 3}.Content();
  file[10 + 1] = file[10 + 3] = 6;  // top and left
  folder.Write("shadow", file);
  BeginRun();
  Attached("shadow");
  EXPECT_EQ(Error(), "SHDO 4");
  EndRun();
}

TEST_F(ShadowBuffers, NeedMemory) {
  folder.Write("shadow", ShadowBufferFile{.right = 2000, .bottom = 70}.Content());
  std::set<std::string> seen;
  for (uint64_t left = 0; left < 1'000'000; left += left < 270'000 ? 500 : 100'000) {
    BeginRun(4 << 20);
    CacbSetPurgeLock(true);
    ShadowSettingsRec settings = SettingsOf("shadow");
    const auto taken = int64_t(HeapFreeBudget() - left);
    HeapReserve(taken);
    if (ShdoFindShadowBuffer(settings)) ShdoAttachShadowBuffer(settings);
    ShdoCloseShadowFile(settings);
    HeapReserve(-taken);
    seen.insert(Error());
    EXPECT_EQ(pageDirectory.shadowBuffers.count, Error().empty());
    EndRun();
  }
  for (const char* outcome : {"SHDO 1", "SHDO 5", "SHDO 6", ""})
    EXPECT_TRUE(seen.contains(outcome)) << outcome;
}

int turnsLeft;

TEST_F(ShadowBuffers, AreForgottenWhenTheHostStopsTheirReading) {
  folder.Write("shadow", ShadowBufferFile{.right = 70, .bottom = 200}.Content());
  const auto record = std::make_unique<InterfaceRec>();
  static InterfaceRec* stopped = record.get();
  record->progressCallback = [] {
    if (turnsLeft-- == 0) stopped->abort = 1;
  };
  int stops = 0;
  for (int turns = 0; stops == turns; ++turns) {
    turnsLeft = turns;
    record->abort = 0;
    BeginRun();
    SetHost(record.get());
    record->callbackDue = 1;
    Attached("shadow");
    SetHost(nullptr);
    EXPECT_EQ(pageDirectory.shadowBuffers.count, !errors.AbortFlag);
    stops += errors.AbortFlag;
    EndRun();
  }
  EXPECT_GT(stops, 4);
}

// A camera looks at a point that a light beside it sees too.
TEST_F(ShadowBuffers, SeeWhatTheLightSees) {
  MatrixTranslate4d(frame.camera.world, 1, 2, 3);
  frame.camera.inverseWorld = MatrixInvert4d(frame.camera.world);
  ShadowBufferFile file{.left = -50, .top = -40, .right = 50, .bottom = 40};
  // The light stands at x = 20 and looks along -x, with z to the right.
  const double matrix[16] = {0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 20, 1};
  std::copy_n(matrix, 16, file.matrix);
  file.nearDistance = 2;
  file.scale = 30;
  file.centerX = 5;
  file.centerY = -7;
  file.xFactor = 2;
  file.yFactor = -1;

  const Point inWorld{10, 4, 3};  // 10 from the light, 3 to the right, 4 along y
  const Point inView{inWorld.x + 1, inWorld.y + 2, inWorld.z + 3};
  BeginRun();
  for (const bool isPerspective : {true, false}) {
    const char* name = isPerspective ? "point" : "parallel";
    file.perspective = isPerspective ? 0.5 : 0;
    folder.Write(name, file.Content());
    const ShadowSettingsRec settings = Attached(name);
    const double size = isPerspective ? 30.0 / 10 : 30;
    BufferPoint point;
    ASSERT_TRUE(ProjectToBuffer(settings, inView, point));
    EXPECT_FLOAT_EQ(point.x, float(50 + 5 + 3 * 2 * size));
    EXPECT_FLOAT_EQ(point.y, float(40 - 7 - 4 * size));
    EXPECT_FLOAT_EQ(point.depth, isPerspective ? -0.1f : 10);
    EXPECT_EQ(ProjectToBuffer(settings, {19 + 1, 2, 3}, point), !isPerspective);  // 1 from the light
  }
  EndRun();
}

TEST_F(ShadowBuffers, SetTheToleranceInTexels) {
  folder.Write("shadow", ShadowBufferFile{.scale = 300}.Content());
  BeginRun();
  const struct {
    float bias, softness, expectedBias, expectedSoftness;
  } cases[] = {{0.5f, 2, 0.005f, 4}, {0, 1e-5f, 5e-8f, 2}, {1e-9f, 0, 5e-8f, 0}};
  for (const auto& test : cases) {
    ShadowSettingsRec settings = SettingsOf("shadow");
    settings.bias = test.bias;
    settings.softness = test.softness;
    ShdoFindShadowBuffer(settings);
    ShdoAttachShadowBuffer(settings);
    EXPECT_FLOAT_EQ(settings.bias, test.expectedBias);
    EXPECT_FLOAT_EQ(settings.softness, test.expectedSoftness);
  }
  EndRun();
}

}  // namespace
