#include <gtest/gtest.h>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

using scene_writer::ControlFile;
using test_support::EngineRun;
using test_support::RunEngine;
using test_support::TemporaryFolder;

static std::string EmptyAnimation() {
  ControlFile job;
  job.Init({.output = "out.png"});
  job.Quit();
  return job.Compose();
}

static std::string WithWord(std::string file, size_t offset, uint32_t word) {
  StoreBigEndian(&file[offset], word);
  return file;
}

static void ExpectClean(const EngineRun& run) {
  EXPECT_TRUE(run.found);
  EXPECT_EQ(run.error, "");
  EXPECT_FALSE(run.aborted);
  EXPECT_TRUE(run.deleted);
}

TEST(Run, ClearsTheOldOutputAndDeletesTheFinishedJob) {
  TemporaryFolder folder;
  folder.Write("out.png", "from an earlier run");
  folder.Write("other.png", "kept");
  ExpectClean(RunEngine(folder, EmptyAnimation()));
  EXPECT_FALSE(folder.Has("out.png"));
  EXPECT_EQ(folder.Read("other.png"), "kept");
  EXPECT_EQ(engine::HeapGetStats().blockCount, 0u);
}

TEST(Run, EndsCleanlyWithoutQuit) {
  TemporaryFolder folder;
  ControlFile job;
  job.Init({.output = "out.png"});
  job.Message("");
  job.Message("the end");
  ExpectClean(RunEngine(folder, job.Compose()));
}

TEST(Run, DeletesTheFilesItIsToldTo) {
  TemporaryFolder folder;
  folder.Write("frames/old.png", "x");
  folder.Write("frames/new.png", "x");
  ControlFile job;
  job.Delete(folder / "frames/old.png");
  job.Delete("missing.png");
  ExpectClean(RunEngine(folder, job.Compose()));
  EXPECT_FALSE(folder.Has("frames/old.png"));
  EXPECT_TRUE(folder.Has("frames/new.png"));
}

struct BrokenJob {
  const char* error;
  std::string file;
};

static std::vector<BrokenJob> BrokenJobs() {
  const std::string good = EmptyAnimation();
  const auto size = uint32_t(good.size());
  const size_t init = good.find("INIT");
  ControlFile tooManyFrames, unfinishedMessage;
  tooManyFrames.Init({.frameCount = 0, .output = "out.png"});
  tooManyFrames.Main("out.png", {});
  unfinishedMessage.Message("cut off here");
  return {
      {"0 1", WithWord(good, 0, 23)},
      {"ANIO 18", WithWord(good, 44, FourCC("Zqdc"))},
      {"CTRL 20", WithWord(good, 12, size + 1)},
      {"CTRL 21", WithWord(good, 8, size + 1)},
      {"CTRL 21", WithWord(WithWord(good, 12, 2), 8, 0xFFFFFFFE)},  // would wrap around in 32 bits
      {"CTRL 24", WithWord(good, 28, size + 1)},
      {"CTRL 25", WithWord(good, 24, size + 1)},
      {"CTRL 26", WithWord(good, 36, size + 1)},
      {"CTRL 27", WithWord(good, 32, size + 1)},
      {"CTRL 28", WithWord(good, 40, size + 1)},
      {"CTRL 46", WithWord(good, init, FourCC("init"))},
      {"ANIO 26", WithWord(good, init + 36, 1)},
      {"CTRL 41", tooManyFrames.Compose()},
      {"BFIO 7", unfinishedMessage.Compose().substr(0, unfinishedMessage.Compose().size() - 1)},
  };
}

TEST(Run, StopsOnTheFirstErrorAndKeepsTheJob) {
  TemporaryFolder folder;
  for (const BrokenJob& job : BrokenJobs()) {
    const EngineRun run = RunEngine(folder, job.file);
    EXPECT_TRUE(run.found);
    EXPECT_EQ(run.error, job.error) << run.message;
    EXPECT_FALSE(run.aborted) << job.error;
    EXPECT_EQ(folder.Read("job.pxq"), job.file);
    ExpectClean(RunEngine(folder, EmptyAnimation()));
  }
}

TEST(Run, AcceptsSectionsThatEndWithTheFile) {
  TemporaryFolder folder;
  const std::string good = EmptyAnimation();
  ExpectClean(RunEngine(folder, WithWord(WithWord(good, 12, 6), 8, uint32_t(good.size()) - 6)));
}

TEST(Run, RefusesAnAnimationThatNeedsMoreThanTheBudget) {
  TemporaryFolder folder;
  ControlFile job;
  job.Init({.output = "out.png", .memory = 3'000'000});
  const auto runWithBudget = [&](uint64_t bytes) {
    return RunEngine(folder, job.Compose(), [=](InterfaceRec& record) { record.memoryBudget = bytes; });
  };
  EXPECT_EQ(runWithBudget(3'000'000).error, "CTRL 39");
  ExpectClean(runWithBudget(3'000'001));
  ExpectClean(runWithBudget(uint64_t(1) << 40));
}

static InterfaceRec* hostRecord;

TEST(Run, StopsWhenTheHostAsksForIt) {
  TemporaryFolder folder;
  folder.Write("out.png", "not begun yet");
  const EngineRun run = RunEngine(folder, EmptyAnimation(), [](InterfaceRec& record) {
    hostRecord = &record;
    record.progressCallback = [] { hostRecord->abort = 1; };
  });
  EXPECT_TRUE(run.aborted);
  EXPECT_EQ(run.error, "");
  EXPECT_FALSE(run.deleted);
  EXPECT_EQ(folder.Read("out.png"), "not begun yet");
  ExpectClean(RunEngine(folder, EmptyAnimation()));
}

// The host has its turn when the last picture is there, and then while maps are kept for later runs.
TEST(Run, IsDoneWhenTheHostStopsItAfterTheLastPicture) {
  static int turns, stopAt;
  for (stopAt = 0; stopAt < 4; ++stopAt) {
    turns = 0;
    TemporaryFolder folder;
    folder.Write("cube.geo", test_support::CubeGeometry());
    folder.Write("picture.tga", test_support::MapPicture());
    ControlFile job;
    job.pictures = scene_writer::Pictures::png;
    job.Init({.output = "out"});
    job.Main("out", test_support::MapFrame());
    job.Quit();
    ExpectClean(RunEngine(folder, job.Compose(), [](InterfaceRec& record) {
      hostRecord = &record;
      record.callbackDue = 0;
      record.progressCallback = [] {
        hostRecord->callbackDue = 1;
        hostRecord->abort = ++turns == stopAt;
      };
    }));
    EXPECT_TRUE(folder.Has("out"));
    const bool isStopped = stopAt > 0 && stopAt <= turns;
    EXPECT_EQ(folder.Has("CachePageFile"), !isStopped);
    EXPECT_GE(turns, isStopped ? stopAt : 2);
  }
}

TEST(Run, LeavesTheNextJobThatSomebodyHasPutInItsPlace) {
  static TemporaryFolder folder;
  const EngineRun run = RunEngine(folder, EmptyAnimation(), [](InterfaceRec& record) {
    hostRecord = &record;
    record.progressCallback = [] {
      folder.Write("next", "the next job");
      std::filesystem::rename(folder / "next", hostRecord->controlFilePath);
    };
  });
  EXPECT_EQ(run.error, "");
  EXPECT_EQ(folder.Read("job.pxq"), "the next job");
}

TEST(Run, AnswersThatThereIsNoJob) {
  TemporaryFolder folder;
  const std::string missing = folder / "missing.pxq";
  const EngineRun run =
      RunEngine(folder, "", [&](InterfaceRec& record) { record.controlFilePath = missing.c_str(); });
  EXPECT_FALSE(run.found);
  EXPECT_FALSE(run.aborted);
  EXPECT_EQ(run.error, "");
}

TEST(Run, TakesTheDefaultJobBesideTheProgram) {
  TemporaryFolder folder;
  folder.Write("Pellix.pxq", EmptyAnimation());
  const EngineRun run = RunEngine(folder, "", [](InterfaceRec& record) { record.controlFilePath = nullptr; });
  EXPECT_TRUE(run.found);
  EXPECT_FALSE(folder.Has("Pellix.pxq"));
}

TEST(Run, LeavesTheRecordOfAnUnknownVersionAlone) {
  TemporaryFolder folder;
  const EngineRun run = RunEngine(folder, EmptyAnimation(), [](InterfaceRec& record) { record.version = 2; });
  EXPECT_FALSE(run.found);
  EXPECT_EQ(run.error, "");
  EXPECT_FALSE(run.deleted);
}

TEST(Run, TakesItsOutputFromTheHeader) {
  TemporaryFolder folder;
  struct Case {
    scene_writer::Pictures pictures;
    bool movie, rawMovie, pict, png;
  };
  using enum scene_writer::Pictures;
  for (const Case& expected : {Case{native, false, false, false, false}, Case{png, false, false, false, true},
                               Case{pict, false, false, true, false}, Case{movie, true, false, false, false},
                               Case{rawMovie, true, true, false, false},
                               Case{scene_writer::Pictures(uint32_t(movie) | uint32_t(pict) | uint32_t(png)),
                                    true, false, false, false}}) {
    ControlFile job = test_support::JobWithEveryBlock();
    job.pictures = expected.pictures;
    ExpectClean(RunEngine(folder, job.Compose()));
    const engine::OutputChoice& choice = engine::run.choice;
    EXPECT_EQ(choice.movie, expected.movie);
    EXPECT_EQ(choice.rawMovie, expected.rawMovie);
    EXPECT_EQ(choice.pict, expected.pict);
    EXPECT_EQ(choice.png, expected.png);
  }
  EXPECT_EQ(engine::run.choice.movieSettings.codec, 1u);
  EXPECT_EQ(engine::run.choice.movieSettings.minimumTemporalQuality, 10u);
  EXPECT_EQ(engine::run.settings.rayRecursion, 5u);
  EXPECT_EQ(engine::run.cacheStamp, -1);

  ExpectClean(RunEngine(folder, EmptyAnimation()));
  EXPECT_EQ(engine::run.choice.movieSettings.codec, FourCC("rle "));
  EXPECT_EQ(engine::run.settings.rayRecursion, 10u);
  EXPECT_EQ(engine::run.cacheStamp, 0);
}
