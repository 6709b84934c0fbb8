#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "examples/scene_writer/control_file.h"
#include "tests/support/picture.h"
#include "tests/support/sample_jobs.h"
#include "tests/support/temporary_folder.h"

using test_support::TemporaryFolder;

// Runs the program on a job in the folder; what it says is in the folder's "told" and "errors" then.
static int StatusOf(const TemporaryFolder& folder, const std::string& job) {
  const std::string command = std::string(RENDER_CONTROL_FILE) + " --program-folder " + folder.Path() + " " +
                              (folder / job) + " >" + (folder / "told") + " 2>" + (folder / "errors");
  return WEXITSTATUS(std::system(command.c_str()));
}

TEST(RenderControlFile, TellsHowTheRunEnded) {
  TemporaryFolder folder;
  scene_writer::ControlFile empty, tooManyFrames;
  tooManyFrames.Init({.frameCount = 0, .output = "out.png"});
  tooManyFrames.Main("out.png", {});
  folder.Write("good.pxq", empty.Compose());
  folder.Write("bad.pxq", tooManyFrames.Compose());
  folder.Write("old.pxq", empty.Compose().replace(3, 1, "\x17"));

  EXPECT_EQ(StatusOf(folder, "good.pxq"), 0);
  EXPECT_EQ(folder.Read("errors"), "");
  EXPECT_FALSE(folder.Has("good.pxq"));

  EXPECT_EQ(StatusOf(folder, "good.pxq"), 2);

  EXPECT_EQ(StatusOf(folder, "bad.pxq"), 1);
  EXPECT_TRUE(folder.Read("errors").starts_with("Pellix Error: An internal error has been detected."));
  EXPECT_TRUE(folder.Read("errors").ends_with(" [CTRL 41]\n"));

  EXPECT_EQ(StatusOf(folder, "old.pxq"), 1);
  EXPECT_TRUE(folder.Read("errors").ends_with(" [0 1]\n"));
}

TEST(RenderControlFile, TellsWhereThePictureIs) {
  TemporaryFolder folder;
  for (const char* output : {"out.png", "missing/out.png"}) {
    scene_writer::ControlFile job;
    job.pictures = scene_writer::Pictures::png;
    job.Init({.output = folder / output});
    job.Main(folder / output, {});
    folder.Write("job.pxq", job.Compose());
    EXPECT_EQ(StatusOf(folder, "job.pxq"), 0) << folder.Read("errors");
    const std::string place = std::filesystem::canonical(folder / "out.png");
    EXPECT_TRUE(folder.Read("told").ends_with("\nFile: " + place + '\n')) << folder.Read("told");
    std::filesystem::remove(place);
  }
}

// The shader asks the program for the colours of its gradient.
TEST(RenderControlFile, HasTheGradientsOfShaders) {
  ByteWriter green;
  green.Add(FourCC("GRAD"), 1, 1.0f, 1.0f, 24, 0, 0, 0, 0, 0, 0, 0, 0, 2);
  for (const float place : {0.0f, 1.0f}) green.Add(place, 1.0f, 0.0f, 1.0f, 0.0f, 0);
  scene_writer::Frame frame = test_support::SceneFrame();
  frame.groups.pop_back();
  frame.groups[0].shaders = {{.library = TEST_PLUGINS "/test_shader.shd",
                              .parameters = "RAMP....",
                              .objects = {{4, scene_writer::Shader::Object::gradient, green.Content()}}}};
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.output = "out.png"});
  job.Main("out.png", frame);

  TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  folder.Write("job.pxq", job.Compose());
  EXPECT_EQ(StatusOf(folder, "job.pxq"), 0) << folder.Read("errors");
  const engine::ColorARGB middle = test_support::ReadPng(folder / "out.png").At(8, 8);
  EXPECT_GT(middle.green, 4 * middle.red);
}

TEST(RenderControlFile, RunsFromAnyFolderThatHasTheLibrariesToo) {
  namespace fs = std::filesystem;
  TemporaryFolder folder;
  const std::string empty = scene_writer::ControlFile().Compose();
  scene_writer::ControlFile movie;
  movie.pictures = scene_writer::Pictures::movie;
  movie.compression = {.codec = FourCC("jpeg")};
  movie.Init({.output = "movie.mov"});
  movie.Main("movie.mov", {});
  const auto statusOf = [&](const std::string& job) {
    folder.Write("job.pxq", job);
    const std::string program = folder / "render_control_file";
    return WEXITSTATUS(
        std::system((program + " " + (folder / "job.pxq") + " 2>" + (folder / "errors")).c_str()));
  };

  // Without them the copy must not find those that were built.
  constexpr int kNotLoaded = 127;
  fs::copy(RENDER_CONTROL_FILE, folder.Path());
  EXPECT_EQ(statusOf(empty), kNotLoaded);

  const fs::path built = fs::path(RENDER_CONTROL_FILE).parent_path();
  fs::copy(built / "libPellixLib.so", folder.Path());
  EXPECT_EQ(statusOf(empty), 0) << folder.Read("errors");
  EXPECT_EQ(statusOf(movie.Compose()), 1);
  EXPECT_TRUE(folder.Read("errors").ends_with(" [0 8]\n")) << folder.Read("errors");

  fs::copy(built / "libPellixCodecs.so", folder.Path());
  EXPECT_EQ(statusOf(movie.Compose()), 0) << folder.Read("errors");
}
