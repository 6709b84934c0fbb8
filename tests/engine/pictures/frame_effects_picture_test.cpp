#include "common/four_char_code.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/output/movies/movie_tracks.h"
#include "tests/engine/pictures/picture_of.h"

// Commands that make a picture of finished ones.
namespace {

class FrameEffects : public PictureOf {
 protected:
  FrameEffects() { frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(1); }

  void RunJob(ControlFile& job) {
    job.Quit();
    folder.Write("scene.geo", geometry.Content());
    const EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_FALSE(folder.HasTemporaryFiles());
  }

  // Movies know when they were made, and the engine's own format how its rows came.
  bool IsSame(Pictures format, const char* a, const char* b) {
    const auto pixels = [&](const char* name) {
      if (format == Pictures::native) return test_support::ReadNativeImage(folder.Read(name)).pixels;
      return test_support::ReadMovie(folder / name).at(0).pictures.at(0).pixels;
    };
    if (format == Pictures::native || format == Pictures::movie) return pixels(a) == pixels(b);
    return folder.Read(a) == folder.Read(b);
  }

  Picture RenderAlone(const Frame& wanted) {
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.output = "alone"});
    job.Main("alone", wanted);
    RunJob(job);
    return ReadPng(folder / "alone");
  }

  Picture RenderWithGlow(uint32_t lamps) {
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.output = "out"});
    job.Temp("base", frame);
    job.GlowTemp(lamps, "glow", frame);
    job.Glow("glow", "base", "out", {.size = 4});
    RunJob(job);
    return ReadPng(folder / "out");
  }
};

}  // namespace

TEST_F(FrameEffects, BlurShowsAnObjectInAllItsPlaces) {
  constexpr int kPlaces = 4;
  Add(Square(1, 5, kWhite), Surface());
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = "out"});
  std::vector<Picture> places;
  for (int i = 0; i < kPlaces; ++i) {
    frame.groups[0].placement = At({i - 1.5, 0, 0});
    job.BlurTemp("places", frame);
    places.push_back(RenderAlone(frame));
  }
  job.Blur("places", "out", 0);
  RunJob(job);
  EXPECT_FALSE(folder.Has("places"));

  const Picture blurred = ReadPng(folder / "out");
  ASSERT_EQ(blurred.pixels.size(), size_t{kSize * kSize});
  int covered = 0;
  for (size_t i = 0; i < blurred.pixels.size(); ++i) {
    int alpha = 0;
    for (const Picture& place : places) alpha += place.pixels[i].alpha;
    EXPECT_NEAR(blurred.pixels[i].alpha, alpha / kPlaces, 2) << i;
    covered += alpha > 0;
  }
  EXPECT_GT(covered, 4 * 30);
}

// Only the lamp shines, as far as nothing hides it, and it shines over what stands beside it.
TEST_F(FrameEffects, GlowShinesOverTheScene) {
  constexpr uint32_t kLamps = 7;
  Add(Square(20, 9, {60, 60, 60}), Surface());
  Add(Square(1, 5, kWhite), Surface{.glow = {200, 100, 0}});
  Add(Square(1, 4, kWhite), Surface{.glow = {0, 0, 200}});
  frame.groups[1].glowGroup = kLamps;
  frame.groups[2].placement = At({0.4, 0, 0});
  const Picture lit = RenderWithGlow(kLamps), plain = RenderAlone(frame);
  ASSERT_EQ(lit.pixels.size(), size_t{kSize * kSize});
  const auto light = [&](int column, int row) {
    const ColorARGB &before = plain.At(column, row), after = lit.At(column, row);
    return ColorARGB{after.alpha, uint8_t(after.red - before.red), uint8_t(after.green - before.green),
                     uint8_t(after.blue - before.blue)};
  };
  constexpr int kMiddle = kSize / 2, kLampEnd = kMiddle - 4;  // 3.3 pixels from the middle
  const ColorARGB beside = light(kLampEnd - 1, kMiddle), far = light(2, kMiddle);
  EXPECT_GT(beside.red, 15);
  EXPECT_NEAR(beside.green, beside.red / 2, 3);
  EXPECT_EQ(beside.blue, 0);
  EXPECT_EQ(far, (ColorARGB{255, 0, 0, 0}));
}

// Pictures without alpha have a background, which is no light.
TEST_F(FrameEffects, OnlyWhatGlowsShines) {
  constexpr uint32_t kLamps = 7;
  Add(Square(1, 5, kWhite), Surface{.glow = {200, 100, 0}});
  frame.groups[0].glowGroup = kLamps;
  frame.settings.format |= k24Bits;
  frame.environment.background = {40, 80, 160};
  const Picture lit = RenderWithGlow(kLamps);
  EXPECT_EQ(lit.At(2, 2), (ColorARGB{255, 40, 80, 160}));
  EXPECT_GT(lit.At(kSize / 2 - 5, kSize / 2).red, 50);
}

TEST_F(FrameEffects, APictureOnALampGlows) {
  constexpr uint32_t kLamps = 7;
  Add(Square(1, 5, kWhite), Surface());
  folder.Write("glow.tga", Targa(4, 4, [](int, int) { return Color{120, 60, 0}; }));
  frame.groups[0].glowGroup = kLamps;
  frame.groups[0].maps = {{.picture = {"glow.tga", 4, 4}, .purpose = Map::glow}};
  const ColorARGB beside = RenderWithGlow(kLamps).At(kSize / 2 - 5, kSize / 2);
  EXPECT_GT(beside.red, 50);
  EXPECT_NEAR(beside.green, beside.red / 2, 3);
  EXPECT_EQ(beside.blue, 0);
}

// As over a picture in which there is nothing.
TEST_F(FrameEffects, GlowNeedsNoBase) {
  constexpr uint32_t kLamps = 7;
  Add(Square(1, 5, kWhite), Surface{.glow = {200, 100, 0}});
  frame.groups[0].glowGroup = kLamps;
  Frame empty = frame;
  empty.groups.clear();
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.frameCount = 2, .output = "alone"});
  job.GlowTemp(kLamps, "glow", frame);
  job.Glow("glow", "", "alone", {.size = 4});
  job.Temp("base", empty);
  job.Glow("glow", "base", "over nothing", {.size = 4});
  RunJob(job);
  const Picture alone = ReadPng(folder / "alone");
  EXPECT_EQ(alone.At(kSize / 2, kSize / 2).red, 255);
  EXPECT_GT(alone.At(kSize / 2 - 5, kSize / 2).alpha, 15);
  EXPECT_TRUE(alone.pixels == ReadPng(folder / "over nothing").pixels);

  std::string damaged = job.Compose();
  damaged.replace(damaged.find("GLOW") + 8, 4, "\0\0\0\x63", 4);  // no entry of the table
  EXPECT_EQ(RunEngine(folder, damaged).error, "ANIO 26");
}

// In whatever format, and in fields, a picture made of one frame is that frame.
TEST_F(FrameEffects, ComeOutLikeRenderedFrames) {
  constexpr uint32_t kInFields = 1 << 9;
  frame.settings.height = 20;
  frame.environment.background = {40, 80, 160};
  Add(Square(1.5, 5, kWhite, 20), Surface());
  const struct {
    Pictures format;
    uint32_t codec;
  } cases[] = {{Pictures::native, 0}, {Pictures::png, 0},
               {Pictures::pict, 0},   {Pictures::pict, FourCC("jpeg")},
               {Pictures::movie, 0},  {Pictures::movie, FourCC("png ")}};
  for (const auto& [format, codec] : cases) {
    for (const uint32_t fields : {0u, kInFields}) {
      SCOPED_TRACE(testing::Message() << uint32_t(format) << ' ' << codec << ' ' << fields);
      frame.settings.quality = kSmooth | fields;
      const auto run = [&](const FileName& output, auto addFrame) {
        ControlFile job;
        job.pictures = format;
        if (codec) job.compression = {.codec = codec, .depth = 32};
        job.Init({.frameCount = fields ? 2u : 1u, .output = output});
        for (int field = 0; field <= (fields != 0); ++field) addFrame(job, output);
        RunJob(job);
      };
      run("rendered", [&](ControlFile& job, const FileName& output) { job.Main(output, frame); });
      run("blurred", [&](ControlFile& job, const FileName& output) {
        job.BlurTemp("frames", frame);
        job.Blur("frames", output, 0);
      });
      run("glowing", [&](ControlFile& job, const FileName& output) {
        job.Temp("base", frame);
        job.GlowTemp(7, "glow", frame);
        job.Glow("glow", "base", output, {.size = 4});
        job.Delete("base");
        job.Delete("glow");
      });
      for (const char* made : {"blurred", "glowing"}) EXPECT_TRUE(IsSame(format, made, "rendered")) << made;
    }
  }
}

// Only an animation has a place where first fields wait.
TEST_F(FrameEffects, WorkOnFieldsWithoutAnAnimation) {
  constexpr uint32_t kInFields = 1 << 9;
  frame.settings.height = 34;  // fields have as many rows each
  Add(Square(9, 5, kWhite));
  const Picture whole = RenderAlone(frame);
  frame.settings.quality |= kInFields;
  for (const bool blurs : {false, true}) {
    ControlFile job;
    job.pictures = Pictures::png;
    if (blurs) {
      job.BlurTemp("base", frame);
      job.Blur("base", "out", 0);
    } else {
      job.Temp("base", frame);
      job.GlowTemp(1, "glow", frame);
      job.Glow("glow", "base", "out", {.size = 4});
    }
    RunJob(job);
    EXPECT_TRUE(ReadPng(folder / "out").pixels == whole.pixels) << blurs;
  }
}
