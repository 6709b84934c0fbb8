#include "engine/shading/background_colors.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/runtime/gamma_tables.h"
#include "engine/shading/pixel_fragment.h"

namespace engine {
namespace {

class BackgroundColors : public testing::Test {
 protected:
  BackgroundColors() { frame = FrameState(), gammaTables = GammaTables(); }
  ~BackgroundColors() override { frame = FrameState(), gammaTables = GammaTables(); }

  // Blue at the zenith, white at the horizon.
  void SetSky(float value = 1) {
    frame.settings.gradient1 = true;
    frame.environment.gradient[0] = {value, {0, 0, 1}, {1, 1, 0}};
  }
  // Black straight down, red at the horizon.
  void SetGround(float value = 1) {
    frame.settings.gradient2 = true;
    frame.environment.gradient[1] = {value, {0, 0, 0}, {1, 0, 0}};
  }
};

TEST_F(BackgroundColors, GradientsRunFromTheHorizon) {
  SetSky(2);
  SetGround(0.5f);
  const auto redAt = [](double y) { return BackgroundForRay({0, float(y), 3}).red; };
  const auto heightOf = [](double sine) { return 3 * sine / std::sqrt(1 - sine * sine); };
  EXPECT_NEAR(redAt(0), 1, 1e-6);
  EXPECT_NEAR(redAt(heightOf(0.5)), 0.25, 1e-6);
  EXPECT_NEAR(redAt(heightOf(-0.75)), 0.5, 1e-6);
  EXPECT_EQ(BackgroundForRay({0, 9, 0}).red, 0);
  EXPECT_EQ(BackgroundForRay({0, -9, 0}).red, 0);
  frame.environment.gradient[0].value = frame.environment.gradient[1].value = -1;
  EXPECT_EQ(BackgroundForRay({0, 9, 0}).red, 1);
  EXPECT_EQ(BackgroundForRay({0, 0, 0}).red, 1);
}

TEST_F(BackgroundColors, RaysSeeTheWorldThroughTheCamera) {
  frame.environment.background = {0, 255, 51, 0};
  EXPECT_FLOAT_EQ(BackgroundForRay({0, 0, 1}).green, 0.2f);
  SetSky();
  // The camera looks straight up.
  frame.camera.world.m[1][1] = 0, frame.camera.world.m[1][2] = 1;
  frame.camera.world.m[2][1] = -1, frame.camera.world.m[2][2] = 0;
  EXPECT_FLOAT_EQ(BackgroundForRay({0, 0, 1}).red, 0);
  EXPECT_FLOAT_EQ(BackgroundForRay({0, 1, 0}).red, 1);
}

TEST_F(BackgroundColors, AMirrorShowsThemAsThePictureDoes) {
  frame.environment.background = {255, 100, 100, 100};
  frame.pictureGamma = 2.2f;
  gammaTables.outputGamma = true;
  for (uint32_t i = 0; i <= kLinearOne; ++i) {
    gammaTables.SampleFromLinear[i] = uint32_t(std::lround(std::pow(i / 4080.0, 1 / 2.2) * 4080));
  }
  EXPECT_EQ(RoundedByte(CodedValue(BackgroundForRay({0, 0, 1}).red), 8), 100);
}

}  // namespace
}  // namespace engine
