#include <numeric>

#include "engine/output/commands/frame_effects.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/picture.h"

namespace engine {
namespace {

constexpr ColorARGB kGlass{}, kRed{255, 200, 0, 0};

class FrameBlur : public OutputPictures {
 protected:
  FrameBlur() { run.animation.temporaryRender = true; }

  // Frames of one colour each, in one file.
  void WriteFrames(const std::vector<ColorARGB>& colors) {
    SetPicture(3, 2, 32);
    for (const ColorARGB color : colors) {
      WritePicture("frames", [=](int32_t, int32_t) { return WordOfColor(color); });
    }
  }
  ColorARGB Blur(const std::vector<ColorARGB>& colors, uint32_t ramp = 0) {
    WriteFrames(colors);
    MblrBlurFrames(Spec("frames"), Spec("out"), ramp);
    EXPECT_EQ(Error(), "");
    EXPECT_FALSE(folder.Has("frames"));
    const test_support::Picture picture = test_support::ReadNativeImage(folder.Read("out"));
    std::filesystem::remove(folder / "out");
    EXPECT_EQ(picture.pixels, std::vector(6, picture.pixels.at(0)));
    return picture.pixels[0];
  }
};

ColorARGB Grey(uint8_t value) { return {255, value, value, value}; }

TEST_F(FrameBlur, TakesTheMeanOfAllFrames) {
  EXPECT_EQ(Blur({Grey(0), Grey(100)}), Grey(50));
  EXPECT_EQ(Blur({{99, 1, 2, 3}}, 7), (ColorARGB{99, 1, 2, 3}));
  // What is not there has no colour.
  EXPECT_EQ(Blur({kRed, kGlass}), (ColorARGB{127, 200, 0, 0}));
  EXPECT_EQ(Blur({kGlass, kGlass, kRed, kGlass}), (ColorARGB{63, 200, 0, 0}));
}

// Each frame is bright in a column of its own, so that the columns show what it counts.
TEST_F(FrameBlur, FadesInAndOutOverTheRamp) {
  const struct {
    uint32_t ramp;
    std::vector<int> weights;
  } cases[] = {{0, {1, 1, 1, 1, 1}}, {1, {1, 2, 2, 2, 1}}, {9, {1, 2, 3, 2, 1}}, {9, {1, 2, 3, 3, 2, 1}}};
  for (const auto& [ramp, weights] : cases) {
    const auto count = int32_t(weights.size());
    SetPicture(count, 1, 32);
    for (int32_t i = 0; i < count; ++i) {
      WritePicture("frames", [=](int32_t x, int32_t) { return WordOfColor(Grey(x == i ? 252 : 0)); });
    }
    MblrBlurFrames(Spec("frames"), Spec("out"), ramp);
    const test_support::Picture picture = test_support::ReadNativeImage(folder.Read("out"));
    std::filesystem::remove(folder / "out");
    ASSERT_EQ(picture.width, count);
    const int total = std::accumulate(weights.begin(), weights.end(), 0);
    for (int32_t i = 0; i < count; ++i) {
      // Each later frame may cost a fraction.
      EXPECT_NEAR(picture.pixels[i].red, 252 * weights[i] / total, 2) << ramp << ": " << i;
    }
  }
}

TEST_F(FrameBlur, LeavesFilesThatHoldNoFrames) {
  WriteFrames({kRed});
  const std::string sound = folder.Read("frames");
  constexpr size_t kBottom = 6 + 18, kRight = 6 + 20, kDepth = 6 + 12, kBodyLength = 6 + 24;
  const struct {
    size_t place;
    std::string bytes;
    const char* error;
  } cases[] = {{0, {0, 4}, "MBLR 2"},      {2, {0, 0, 0, 0}, "MBLR 3"},
               {kRight, {0, 0}, "MBLR 4"}, {kBottom, {'\x80', 0}, "MBLR 6"},
               {kDepth, {32}, "MBLR 24"},  {kBodyLength, {0, 0, 0, 0}, "MBLR 8"}};
  for (const auto& [place, bytes, error] : cases) {
    ResetErrorState();
    std::string damaged = sound;
    folder.Write("frames", damaged.replace(place, bytes.size(), bytes));
    MblrBlurFrames(Spec("frames"), Spec("out"), 0);
    EXPECT_EQ(Error(), error);
    EXPECT_TRUE(folder.Has("frames"));
    EXPECT_FALSE(folder.Has("out"));
  }
}

TEST_F(FrameBlur, NeedsFramesOfOneSize) {
  WriteFrames({kRed});
  SetPicture(4, 2, 32);
  WritePicture("frames", [](int32_t, int32_t) { return 0; });
  MblrBlurFrames(Spec("frames"), Spec("out"), 0);
  EXPECT_EQ(Error(), "MBLR 5");
  EXPECT_FALSE(folder.Has("out"));
}

}  // namespace
}  // namespace engine
