#include "engine/frame/frame_loading.h"
#include "engine/frame/frame_settings.h"
#include "engine/runtime/gamma_tables.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

namespace {

struct StoredHeader {
  double perspective = 1, scale = 100, x = 1, y = 1;
  StoredBytes nearPlane = StoredBytes().Put(0.0);
  double motionPerspective = 1, motionScale = 100, motionX = 1, motionY = 1;
  uint32_t cameraPlace = 0;
  float gamma1 = 1, gamma2 = 1;

  StoredBytes Bytes() const {
    StoredBytes bytes;
    bytes.Put(3u).Raw("any").Put(7, 2.5, 0.04, perspective, scale).Raw(nearPlane.bytes);
    bytes.Put(x, y, 3.0, 0.0, 0.5);
    bytes.Put(motionPerspective, motionScale, motionX, motionY, 0.0, 0.0);
    return bytes.Put(0.25, 9u, cameraPlace, gamma1, gamma2);
  }
};

StoredBytes CameraAt(double x, double y, double z) {
  StoredBytes record;
  record.Put(128);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) record.Put(double(row == column));
  }
  return record.Put(x, y, z, 1.0);
}

class FrameHeader : public FrameTest {
 protected:
  const Camera& Read(const StoredHeader& header) {
    Open(header.Bytes(), CameraAt(1, 2, 3));
    CtrlReadFrameHeader();
    return frame.camera;
  }
};

}  // namespace

TEST_F(FrameHeader, SetsTheFrameAndItsCamera) {
  const Camera& camera = Read({.x = 2, .y = 3, .gamma1 = 0, .gamma2 = 1.8f});
  EXPECT_EQ(Error(), "");
  EXPECT_TRUE(AllRead());
  EXPECT_EQ(frame.number, 7);
  EXPECT_EQ(frame.time, 2.5);
  EXPECT_EQ(frame.motionFactor, 0.25);
  EXPECT_EQ(frame.motionSampleLimit, 9u);
  EXPECT_EQ(frame.sceneGamma, 1);
  EXPECT_EQ(frame.pictureGamma, 1.8f);
  EXPECT_EQ(camera.angleFactor, 0.5);
  EXPECT_EQ(camera.nearDistance, double(0.1f));
  EXPECT_EQ(camera.world[3][1], 2);
  EXPECT_EQ(camera.inverseWorld[3][1], -2);
  EXPECT_EQ(camera.motionWorld, camera.world);

  const Projection& projection = camera.projection;
  EXPECT_EQ(projection.scale, 100 * 4 * 2);
  EXPECT_EQ(projection.aspect, 1.5);
  EXPECT_EQ(projection.offsetX, 3 * 4);
  EXPECT_TRUE(projection.hasOffsetOrAspect);
  EXPECT_FALSE(camera.motionProjection.hasOffsetOrAspect);
}

TEST_F(FrameHeader, CutsAlongAPlane) {
  const Camera& camera = Read({.nearPlane = StoredBytes().Put(-2.0, 0.5, 0.25, 0.0)});
  EXPECT_TRUE(camera.hasClipPlane);
  EXPECT_EQ(camera.nearDistance, 2);
  EXPECT_EQ(camera.nearDepthLimit, -0.5);
  EXPECT_DOUBLE_EQ(camera.clipC, -1e-5);
  EXPECT_FALSE(camera.clipSide);
  Read({.nearPlane = StoredBytes().Put(-2.0, 0.0, 0.0, -5.0)});
  EXPECT_DOUBLE_EQ(camera.clipC, -5 + 1e-5);
  EXPECT_TRUE(camera.clipSide);
}

TEST_F(FrameHeader, CutsNothingNearbyWithoutPerspective) {
  const Camera& camera = Read({.perspective = 0});
  EXPECT_FALSE(camera.projection.perspective);
  EXPECT_EQ(camera.nearDistance, -1e99);
  EXPECT_EQ(camera.nearDepthLimit, -1e99);
}

TEST_F(FrameHeader, RefusesImpossibleCameras) {
  for (const auto& [error, header] : {std::pair{"CTRL 31", StoredHeader{.perspective = -1, .scale = -1}},
                                      {"CTRL 32", {.scale = -1}},
                                      {"CTRL 33", {.x = 0}},
                                      {"CTRL 34", {.y = 0}},
                                      {"CTRL 35", {.motionPerspective = -1}},
                                      {"CTRL 36", {.motionScale = -1}},
                                      {"CTRL 37", {.motionX = 0}},
                                      {"CTRL 38", {.motionY = 0}},
                                      {"CTRL 1", {.cameraPlace = 132}}}) {
    Read(header);
    EXPECT_EQ(Error(), error);
    ResetErrorState();
  }
}

// ---- The environment ----

class EnvironmentBlock : public FrameTest {
 protected:
  static StoredBytes Fog(float start, float end) {
    return StoredBytes().Put(0x11FF8000u, 2u, 0x00FF0033u, start, end, 0.25f, 0.75f, 0.5f);
  }
};

TEST_F(EnvironmentBlock, SetsBackgroundAndFog) {
  Open(Fog(30, 10));
  CtrlReadEnvironment();
  EXPECT_TRUE(AllRead());
  const Environment& environment = frame.environment;
  EXPECT_EQ(environment.background, (ColorARGB{255, 255, 128, 0}));
  EXPECT_EQ(environment.backgroundGrey, (255 * 1225 + 128 * 2404) >> 12);
  EXPECT_EQ(environment.fogColor.red, 1);
  EXPECT_FLOAT_EQ(environment.fogColor.blue, 0.2f);
  EXPECT_EQ(environment.fogStart, 10);  // ends that come the wrong way round change places
  EXPECT_EQ(environment.fogStartAmount, 0.75f);
  EXPECT_EQ(environment.fogAmountRange, -0.5f);
  EXPECT_FLOAT_EQ(environment.fogInverseLength, 0.05f);
  EXPECT_EQ(environment.fogExponent, 1);
  EXPECT_FALSE(frame.keepsTransmission);
}

TEST_F(EnvironmentBlock, TakesItsColorsThroughTheGamma) {
  frame.sceneGamma = 2;
  RfrmReadGamma();
  Open(Fog(0, 1));
  CtrlReadEnvironment();
  EXPECT_EQ(frame.environment.background.green, 65);  // 128² / 255, and one
}

TEST_F(EnvironmentBlock, MapsGradientsOnlyInPerspective) {
  constexpr uint32_t kGradient2 = 1 << 13;
  const StoredBytes stored = Fog(0, 1).Put(2.0f, 0x00FF0000u, 0x0033FF00u);
  for (const bool perspective : {true, false}) {
    RfrmSetRenderParams({.quality = kGradient2, .width = 100});
    frame.camera.projection = {.perspective = perspective, .inverseScale = 0.01, .offsetX = 8};
    Open(stored);
    CtrlReadEnvironment();
    EXPECT_TRUE(AllRead());
    EXPECT_EQ(frame.settings.gradient2, perspective);
    EXPECT_EQ(frame.keepsTransmission, perspective);
  }
  const Environment& environment = frame.environment;
  EXPECT_EQ(environment.gradient[1].value, 2);
  EXPECT_FLOAT_EQ(environment.gradient[1].difference.red, 0.8f);
  EXPECT_EQ(environment.gradient[1].difference.green, -1);
  EXPECT_DOUBLE_EQ(environment.gradientCenterX, -2.08);
  EXPECT_DOUBLE_EQ(environment.gradientStepX, 0.04);
  EXPECT_DOUBLE_EQ(environment.gradientUpY, 0.04);
}
