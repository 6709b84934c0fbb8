#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "tests/support/engine_run.h"
#include "tests/support/fixtures.h"
#include "tests/support/picture.h"
#include "tests/support/sample_jobs.h"

// For machines without the libraries that foreign pictures and movies need: none lies beside this program.
using scene_writer::ControlFile;
using scene_writer::Pictures;
using test_support::EngineRun;
using test_support::RunEngine;
using test_support::TemporaryFolder;

static ControlFile CubeWithMap(const char* map, Pictures pictures, bool isCompressed) {
  scene_writer::Frame frame;
  frame.settings.width = frame.settings.height = 16;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 15;
  frame.lights = {{}};
  frame.groups = {
      {.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}, .maps = {{.picture = {map, 8, 8}}}}};
  ControlFile job;
  job.pictures = pictures;
  job.importersFirst = true;
  job.cacheStamp = -1;
  if (isCompressed) job.compression = {.codec = FourCC("rle ")};
  job.Init({.output = "out"});
  job.Main("out", frame);
  return job;
}

static void ExpectMissing(const EngineRun& run) {
  EXPECT_EQ(run.error, "0 8");
  EXPECT_TRUE(run.message.starts_with("QuickTime is not installed on this computer.") &&
              run.message.ends_with("Error value: libPellixCodecs.so"))
      << run.message;
}

TEST(MissingQuickTime, StopsOnlyTheJobsThatNeedIt) {
  TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  for (const char* name : {"map.tga", "map.mov", "map.pct"}) {
    folder.Write(name, test_support::MapPicture());
  }
  for (const char* name : {"rgb8_progressive.jpg", "rgb8_video.tif", "palette.gif"}) {
    folder.Write(name, test_support::FixtureBytes(name));
  }
  const struct {
    const char* map;
    Pictures pictures;
    bool isCompressed, isDone;
  } cases[] = {
      {"map.tga", Pictures::native, false, true},     {"map.tga", Pictures::png, false, true},
      {"map.tga", Pictures::pict, false, true},       {"map.tga", Pictures::movie, false, true},
      {"map.tga", Pictures::movie, true, false},      {"map.tga", Pictures::pict, true, false},
      {"map.mov", Pictures::png, false, false},       {"map.pct", Pictures::png, false, false},
      {"palette.gif", Pictures::png, false, false},   {"rgb8_progressive.jpg", Pictures::png, false, true},
      {"rgb8_video.tif", Pictures::png, false, true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    const EngineRun run =
        RunEngine(folder, CubeWithMap(test.map, test.pictures, test.isCompressed).Compose());
    if (!test.isDone) {
      ExpectMissing(run);
      continue;
    }
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_TRUE(folder.Has("out"));
    if (test.pictures != Pictures::png) continue;
    const test_support::Picture picture = test_support::ReadPng(folder / "out");
    ASSERT_EQ(picture.width, 16);
    EXPECT_NE(picture.At(8, 8), picture.At(0, 0));
  }
}

TEST(MissingQuickTime, KeepsTheMovieWithoutItsSound) {
  TemporaryFolder folder;
  folder.Write("movie", "as it was");
  ControlFile job;
  job.AssembleMovie("sound", "movie", 0);
  ExpectMissing(RunEngine(folder, job.Compose()));
  EXPECT_EQ(folder.Read("movie"), "as it was");
}
