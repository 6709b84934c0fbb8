#include <numeric>

#include "engine/output/blur/glow_spread.h"
#include "engine/output/commands/frame_effects.h"
#include "engine/output/pixels/added_light.h"
#include "tests/engine/output/output_pictures.h"
#include "tests/support/picture.h"

namespace engine {
namespace {

using test_support::Picture;

TEST(GlowKernel, FallsToOneAtItsEnd) {
  for (const float size : {0.f, 1.f, -1.f}) {
    EXPECT_EQ(MakeGlowKernel(size, 100), (std::vector<uint8_t>{255, 63, 1})) << size;
  }
  EXPECT_EQ(MakeGlowKernel(25, 100).size(), 1u + 27);
  EXPECT_EQ(MakeGlowKernel(3e38f, 100), std::vector<uint8_t>(101, 255));
}

TEST(AddedLight, ShinesOverWhatCoversTheRest) {
  const struct {
    ColorARGB pixel, light, expected;
  } cases[] = {{{255, 10, 20, 250}, {0, 5, 0, 10}, {255, 15, 20, 255}},
               {{0, 9, 9, 9}, {0, 50, 100, 0}, {100, 127, 255, 0}},
               {{128, 200, 0, 0}, {99, 0, 0, 0}, {128, 200, 0, 0}},
               {{128, 100, 0, 0}, {0, 50, 0, 0}, {128, 199, 0, 0}},    // 100 of 128, and 50
               {{128, 200, 0, 0}, {0, 100, 0, 0}, {200, 255, 0, 0}}};  // needs more than the pixel covers
  for (const auto& [pixel, light, expected] : cases) {
    ColorARGB result = pixel;
    AddLightToPixel(result, light);
    EXPECT_EQ(result, expected);
  }
}

class FrameGlow : public OutputPictures {
 protected:
  static constexpr int32_t kWidth = 41, kHeight = 31;

  FrameGlow() {
    run.animation.temporaryRender = true;
    SetPicture(kWidth, kHeight, 32);
  }

  Picture Glow(float size, float intensity, const char* base = nullptr) {
    MblrGlowFrame(Spec("glow"), base ? Spec(base) : nullptr, Spec("out"), size, intensity);
    EXPECT_EQ(Error(), "");
    const Picture picture = test_support::ReadNativeImage(folder.Read("out"));
    std::filesystem::remove(folder / "out");
    EXPECT_EQ(picture.pixels.size(), size_t{kWidth * kHeight});
    return picture;
  }
  void WritePoint(uint8_t light) {
    WritePicture("glow", [=](int32_t x, int32_t y) {
      return x == kWidth / 2 && y == kHeight / 2 ? WordOfColor({255, light, 0, 0}) : 0;
    });
  }
};

// Without a base the light's alpha is its brightness.
int Energy(const Picture& picture) {
  return std::accumulate(picture.pixels.begin(), picture.pixels.end(), 0,
                         [](int sum, ColorARGB pixel) { return sum + pixel.alpha; });
}

TEST_F(FrameGlow, KeepsTheLightOfAPoint) {
  WritePoint(200);
  for (const float size : {0.f, 2.f, 5.f}) {
    const Picture once = Glow(size, 1);
    EXPECT_NEAR(Energy(once), 200, 25) << size;  // fractions are left to chance
    EXPECT_EQ(once.At(kWidth / 2, kHeight / 2).red, 255);
    EXPECT_EQ(once.At(kWidth / 2 + int(size) + 4, kHeight / 2), ColorARGB());
  }
  // Each of the two directions doubles it.
  EXPECT_NEAR(Energy(Glow(5, 4)), 800, 50);
  EXPECT_EQ(Energy(Glow(5, 0)), 0);
  EXPECT_EQ(Energy(Glow(5, -1)), 0);
}

// Up to the edges and corners, however far it reaches.
TEST_F(FrameGlow, OfAnEvenPictureIsEven) {
  constexpr ColorARGB kBase{255, 10, 200, 30}, kLight{255, 100, 100, 1};
  WritePicture("glow", [=](int32_t, int32_t) { return WordOfColor(kLight); });
  WritePicture("base", [=](int32_t, int32_t) { return WordOfColor(kBase); });
  for (const float size : {0.f, 7.f, 1000.f, 3e38f}) {
    EXPECT_EQ(Glow(size, 1, "base").pixels, std::vector(kWidth * kHeight, ColorARGB{255, 110, 255, 31}));
  }
  EXPECT_EQ(Glow(7, 1e30f, "base").At(0, 0), (ColorARGB{255, 255, 255, 255}));
}

TEST_F(FrameGlow, NeedsOnePictureOfEach) {
  const auto black = [](int32_t, int32_t) { return 0; };
  WritePicture("glow", black);
  WritePicture("two", black);
  WritePicture("two", black);
  SetPicture(kWidth + 1, kHeight, 32);
  WritePicture("wide", black);
  const struct {
    const char *glow, *base, *error;
  } cases[] = {{"two", "glow", "MBLR 27"}, {"glow", "two", "MBLR 28"}, {"glow", "wide", "MBLR 5"}};
  for (const auto& [glow, base, error] : cases) {
    ResetErrorState();
    MblrGlowFrame(Spec(glow), Spec(base), Spec("out"), 5, 1);
    EXPECT_EQ(Error(), error);
    EXPECT_TRUE(folder.Has(glow) && folder.Has(base) && !folder.Has("out"));
  }
}

}  // namespace
}  // namespace engine
