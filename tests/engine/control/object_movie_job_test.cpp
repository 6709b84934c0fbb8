#include <gtest/gtest.h>

#include "examples/scene_writer/control_file.h"
#include "tests/support/engine_run.h"
#include "tests/support/stored_bytes.h"

using scene_writer::ControlFile;

// Four frames around an object, and the numbers of the command in the places where viewers look for them.
TEST(ObjectMovieJob, MakesAnObjectMovieOfItsFrames) {
  const test_support::TemporaryFolder folder;
  scene_writer::Frame frame;
  frame.settings.width = frame.settings.height = 8;
  ControlFile job;
  job.pictures = scene_writer::Pictures::movie;
  job.Init({.frameCount = 4, .output = "object.mov"});
  for (int i = 0; i < 4; ++i) job.Main("object.mov", frame);
  job.MakeObjectMovie("object.mov", {.type = 3,
                                     .columns = 2,
                                     .rows = 2,
                                     .loopTicks = 7,
                                     .startPan = 10,
                                     .endPan = 20,
                                     .startTilt = 30,
                                     .endTilt = 40,
                                     .fieldOfView = 50});
  job.Quit();
  const test_support::EngineRun run = test_support::RunEngine(folder, job.Compose());
  ASSERT_EQ(run.error, "") << run.message;

  constexpr uint16_t kVersion = 1, kFrameDuration = 100, kNone = 0;
  const auto two = uint16_t(2);
  test_support::StoredBytes expected;
  expected.Raw("NAVG").Put(kVersion, two, two, kNone, uint16_t(1), kFrameDuration, uint16_t(3), uint16_t(7));
  for (const int degrees : {50, 10, 20, 40, 30, 10, 30}) expected.Put(degrees << 16);
  EXPECT_NE(folder.Read("object.mov").find(expected.bytes), std::string::npos);
}
