#include <gtest/gtest.h>

#include <signal.h>
#include <unistd.h>

#include <filesystem>

#include "common/byte_order.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

using scene_writer::ControlFile;
using test_support::EngineRun;
using test_support::TemporaryFolder;

// A host with little memory, which loses patience with damage that asks for a giant picture. It stops the run
// at its turn, so that a run that has just ended is not taken for a stopped one.
static InterfaceRec* watched;
static volatile sig_atomic_t isImpatient;
static void WatchRun(InterfaceRec& record) {
  constexpr useconds_t kPatience = 100'000;
  record.memoryBudget = 32 << 20;
  record.callbackDue = 0;
  record.progressCallback = [] { watched->abort = isImpatient; };
  watched = &record;
  isImpatient = 0;
  signal(SIGALRM, [](int) {
    isImpatient = 1;
    watched->callbackDue = 1;
  });
  ualarm(kPatience, 0);
}

// Runs damaged jobs in a folder inside a guarded one, from which relative names start. Whatever a job says,
// nothing of the guarded folder may change.
class DamagedFiles : public testing::Test {
 protected:
  static constexpr size_t kAll = std::string::npos;

  void SetUp() override {
    guarded.Write("out.png", "kept");
    std::filesystem::current_path(guarded.Path());
  }

  void TearDown() override {
    std::filesystem::current_path(startFolder);
    EXPECT_EQ(guarded.Read("out.png"), "kept");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(guarded.Path()), {}), 2);
  }

  void RunOnce(const std::string& file, const std::string& damage) {
    const EngineRun run = test_support::RunEngine(scratch, file, WatchRun);
    ualarm(0, 0);
    EXPECT_EQ(run.deleted, run.error.empty() && !run.aborted) << damage << ": " << run.error;
  }

  // Calls run(damaged, damage) for the file cut at every length, and with odd words at every place, as far as
  // that lies in a part of it.
  template <class Run>
  static void Damage(const std::string& file, size_t from, size_t end, Run run) {
    for (size_t size = from; size < std::min(file.size(), end); ++size) {
      run(file.substr(0, size), "cut at " + std::to_string(size));
    }
    for (size_t offset = from; offset < end && offset + 4 <= file.size(); ++offset) {
      for (const uint32_t word : {0u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu}) {
        std::string damaged = file;
        StoreBigEndian(&damaged[offset], word);
        run(damaged, "word " + std::to_string(word) + " at " + std::to_string(offset));
      }
    }
  }

  void RunDamaged(const std::string& file, size_t from = 0, size_t end = kAll) {
    Damage(file, from, end,
           [this](const std::string& damaged, const std::string& damage) { RunOnce(damaged, damage); });
  }

  // A job that is sound before, with all that sample scenes need.
  void RunDamagedScene(const std::string& job, size_t from = 0, size_t end = kAll) {
    scratch.Write("cube.geo", test_support::CubeGeometry());
    scratch.Write("picture.tga", test_support::MapPicture());
    const EngineRun run = test_support::RunEngine(scratch, job);
    ASSERT_EQ(run.error, "") << run.message;
    RunDamaged(job, from, end);
  }

  TemporaryFolder guarded;
  TemporaryFolder scratch{guarded.Path()};

 private:
  const std::filesystem::path startFolder = std::filesystem::current_path();
};

TEST_F(DamagedFiles, OfTheCube) {
  scratch.Write("cube.geo", test_support::CubeGeometry());
  RunDamaged(test_support::CubeJob());
}

TEST_F(DamagedFiles, OfGeometry) {
  const std::string job = test_support::CubeJob();
  Damage(test_support::CubeGeometry(), 0, kAll, [&](const std::string& damaged, const std::string& damage) {
    scratch.Write("cube.geo", damaged);
    RunOnce(job, damage);
  });
}

TEST_F(DamagedFiles, OfAScene) { RunDamagedScene(test_support::SceneJob()); }
TEST_F(DamagedFiles, OfMaps) { RunDamagedScene(test_support::MapJob()); }
TEST_F(DamagedFiles, OfSkies) { RunDamagedScene(test_support::SkyJob()); }

// In two parts, which run side by side.
TEST_F(DamagedFiles, OfShapesAndPlugins) {
  const std::string job = test_support::ShapedJob();
  RunDamagedScene(job, 0, job.size() / 2);
}
TEST_F(DamagedFiles, OfShapesAndPluginsFurtherOn) {
  const std::string job = test_support::ShapedJob();
  RunDamagedScene(job, job.size() / 2);
}

// From the settings of global illumination on, with light from a picture all around.
TEST_F(DamagedFiles, OfIndirectLight) {
  const std::string job = test_support::IndirectLightJob();
  RunDamagedScene(job, job.find("cgil"));
}

// From the settings of the first lamp's photons on. Their files stay good for some of the damage.
TEST_F(DamagedFiles, OfPhotons) {
  const std::string job = test_support::PhotonJob();
  RunDamagedScene(job, job.find("PHMP"));
}

// Pictures that wait for a later command, and the commands that use them.
TEST_F(DamagedFiles, OfFinishedFrames) {
  scratch.Write("cube.geo", test_support::CubeGeometry());
  scratch.Write("picture.tga", test_support::MapPicture());
  ControlFile first, second;
  first.Init({.output = "out"});
  first.Temp("frame", test_support::MapFrame());
  second.Init({.output = "out"});
  second.Glow("frame", "frame", "glow", {.size = 3}, ControlFile::Result::temporary);
  second.Blur("frame", "blur", 1, ControlFile::Result::temporary);
  ASSERT_EQ(test_support::RunEngine(scratch, first.Compose()).error, "");
  const std::string frame = scratch.Read("frame"), job = second.Compose();
  ASSERT_EQ(test_support::RunEngine(scratch, job).error, "");

  const auto run = [&](const std::string& frameNow, const std::string& jobNow, const std::string& damage) {
    scratch.Write("frame", frameNow);
    RunOnce(jobNow, damage);
  };
  Damage(frame, 0, kAll,
         [&](const std::string& damaged, const std::string& damage) { run(damaged, job, damage); });
  Damage(job, 0, kAll,
         [&](const std::string& damaged, const std::string& damage) { run(frame, damaged, damage); });
}

// From the block of the frame's layers on.
TEST_F(DamagedFiles, OfRenderLayers) {
  const std::string job = test_support::LayerJob();
  RunDamagedScene(job, job.find("layr"));
}

TEST_F(DamagedFiles, WithEveryBlockAndCommand) {
  ControlFile job = test_support::JobWithEveryBlock();
  for (const auto& command : test_support::EveryCommand()) command(job);
  RunDamaged(job.Compose());
}

// A command's arguments are read even where another one would stop the run before it.
TEST_F(DamagedFiles, WithOneCommand) {
  const size_t headerSize = ControlFile().Compose().size();
  for (const auto& command : test_support::EveryCommand()) {
    ControlFile job;
    command(job);
    RunDamaged(job.Compose(), headerSize);
  }
}
