#include "common/four_char_code.h"
#include "engine/media/picture_import.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

using scene_writer::ControlFile;
using scene_writer::Pictures;
using test_support::MovieTrack;
using test_support::RunEngine;
using test_support::TemporaryFolder;

// A cube that moves to the right.
static scene_writer::Frame CubeAt(int number) {
  scene_writer::Frame frame;
  frame.settings.width = 40;
  frame.settings.height = 30;
  frame.settings.format = scene_writer::k24Bits;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 30;
  frame.lights = {{}};
  frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}}};
  frame.groups[0].placement = scene_writer::At({number * 0.5, 0, 0});
  return frame;
}

TEST(MovieJob, RendersCompressesAndAddsTheSound) {
  constexpr uint32_t kInFields = 1 << 9;
  constexpr int kFrames = 3;
  TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  const auto expectClean = [&](const ControlFile& job) {
    const test_support::EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_TRUE(run.deleted);
  };
  for (int i = 0; i < kFrames; ++i) {
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.output = std::to_string(i)});
    job.Main(std::to_string(i), CubeAt(i));
    expectClean(job);
  }
  ControlFile silent;
  silent.pictures = Pictures::movie;
  silent.Init({.output = "silent.mov"});
  silent.Main("silent.mov", CubeAt(0));
  expectClean(silent);
  const std::string tone = test_support::WriteTone(folder / "tone.mov", folder / "silent.mov");

  for (const bool inFields : {false, true}) {
    ControlFile job;
    job.pictures = Pictures::movie;
    job.compression = {.codec = FourCC("png "), .frameRate = 10 << 16};
    job.Init({.frameCount = uint32_t(inFields ? 2 * kFrames : kFrames), .output = "film.mov"});
    for (int i = 0; i < kFrames; ++i) {
      scene_writer::Frame frame = CubeAt(i);
      if (inFields) frame.settings.quality |= kInFields;
      for (int field = 0; field <= inFields; ++field) job.Main("film.mov", frame);
    }
    job.AssembleMovie("tone.mov", "film.mov", 0);
    job.Quit();
    expectClean(job);
    EXPECT_FALSE(folder.HasTemporaryFiles());

    const std::vector<MovieTrack> tracks = test_support::ReadMovie(folder / "film.mov");
    ASSERT_EQ(tracks.size(), 2u);
    EXPECT_EQ(tracks[0].codec, "png ");
    EXPECT_DOUBLE_EQ(tracks[0].seconds, 0.3);
    EXPECT_TRUE(tracks[1].AllSamples() == tone);
    ASSERT_EQ(tracks[0].pictures.size(), size_t(kFrames));
    for (int i = 0; i < kFrames; ++i) {
      EXPECT_EQ(tracks[0].pictures[i].pixels, test_support::ReadPng(folder / std::to_string(i)).pixels) << i;
    }
    EXPECT_NE(tracks[0].pictures[0].pixels, tracks[0].pictures[1].pixels);
  }
}

// The frames lack their geometry, which shows once they are loaded.
TEST(MovieJob, TellsBeforeItRendersWhatCannotBeCompressed) {
  const struct {
    Pictures pictures;
    uint32_t codec;
    bool isTemporary;
    const char *error, *named;
  } cases[] = {
      {Pictures::movie, FourCC("none"), false, "0 5", "none"},
      {Pictures::movie, FourCC("none"), true, "0 5", "none"},
      {Pictures::movie, FourCC("h263"), false, "0 5", "H.263 (h263) for 40 x 30"},  // takes few sizes
      {Pictures::movie, FourCC("h263"), true, "ANIO 9", "cube.geo"},
      {Pictures::movie, FourCC("cvid"), false, "ANIO 9", "cube.geo"},
      {Pictures::pict, FourCC("cvid"), false, "0 6", "Cinepak (cvid)"},
      {Pictures::pict, FourCC("png "), false, "ANIO 9", "cube.geo"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    TemporaryFolder folder;
    ControlFile job;
    job.pictures = test.pictures;
    job.compression = {.codec = test.codec};
    job.Init({.output = "out"});
    if (test.isTemporary) job.Temp("frame", CubeAt(0));
    job.Main("out", CubeAt(0));
    const test_support::EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, test.error);
    EXPECT_NE(run.message.find(test.named), std::string::npos) << run.message;
  }
}

using CompressedPict = EngineFiles;

// JPEG has no alpha: the background is in the pixels, in a picture without a surface too.
TEST_F(CompressedPict, ShowsTheBackground) {
  constexpr uint32_t kInFields = 1 << 9;
  const engine::ColorARGB background{255, 40, 80, 160};
  folder.Write("cube.geo", test_support::CubeGeometry());
  for (const bool isEmpty : {false, true}) {
    for (const bool inFields : {false, true}) {
      scene_writer::Frame frame = CubeAt(0);
      frame.settings.format = scene_writer::k32Bits;
      frame.environment.background = {background.red, background.green, background.blue};
      if (isEmpty) frame.groups.clear();
      if (inFields) frame.settings.quality |= kInFields;
      ControlFile job;
      job.pictures = Pictures::pict;
      job.compression = {.codec = FourCC("jpeg"), .depth = 32};
      job.Init({.frameCount = inFields ? 2u : 1u, .output = "out.pct"});
      for (int field = 0; field <= inFields; ++field) job.Main("out.pct", frame);
      job.Quit();
      const test_support::EngineRun run = RunEngine(folder, job.Compose());
      ASSERT_EQ(run.error, "") << run.message;

      engine::InitHeaps(1 << 24);
      engine::PictureInfo info;
      ASSERT_TRUE(engine::QtutPictInfo(Spec("out.pct"), info));
      std::vector<engine::ColorARGB> pixels(40 * 30);
      ASSERT_EQ(info.Size(), pixels.size() * 4);
      ASSERT_TRUE(engine::QtutReadPict(Spec("out.pct"), info, reinterpret_cast<uint8_t*>(pixels.data())));
      for (const engine::ColorARGB& pixel : {pixels[0], pixels[29 * 40 + 39]}) {
        EXPECT_NEAR(pixel.red, background.red, 4);
        EXPECT_NEAR(pixel.green, background.green, 4);
        EXPECT_NEAR(pixel.blue, background.blue, 4);
      }
      engine::FreeAllHeaps();
      EXPECT_EQ(pixels[15 * 40 + 20].red > 200, !isEmpty);
    }
  }
}
