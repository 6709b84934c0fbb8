#include "engine/shading/sample_result.h"

#include <cmath>

#include "engine/shading/sample_defaults.h"
#include "tests/engine/shading/one_facet.h"

using namespace engine;

namespace {

// An unlit facet, whose samples take the working material as it stands.
class SampleResult : public OneFacet {
 protected:
  void Prepare() {
    group.renderingLevel = 1;
    PrepareFacetShading(band);
  }

  ColorARGB Finish(float alpha, const Color3& surface) {
    band.material.alpha = alpha;
    band.material.surface = surface;
    FinishSample(band, {}, band.switches.lit);
    return ColorOfWord(band.colorWord);
  }
};

TEST_F(SampleResult, WhatIsOutOfRangeEndsAtItsLimit) {
  Prepare();
  EXPECT_EQ(Finish(1, {0, 0.5f, 1}), (ColorARGB{255, 0, 128, 255}));
  EXPECT_EQ(Finish(7, {-3, 1e30f, NAN}), (ColorARGB{255, 0, 255, 0}));
  EXPECT_EQ(Finish(0, {1, 1, 1}), ColorARGB());
  EXPECT_EQ(Finish(-1, {1, 1, 1}), ColorARGB());
  EXPECT_EQ(Finish(NAN, {1, 1, 1}), ColorARGB());
  EXPECT_EQ(band.transmissionWord, kNoTransmission);
}

TEST_F(SampleResult, GammaLeavesAlphaAlone) {
  gammaTables.outputGamma = true;
  for (uint32_t i = 0; i <= kLinearOne; ++i) {
    gammaTables.SampleFromLinear[i] = uint32_t(std::lround(std::sqrt(i / 4080.0) * 4080));
  }
  Prepare();
  EXPECT_EQ(Finish(0.25f, {0.25f, 0.04f, 9}), (ColorARGB{64, 128, 51, 255}));
}

TEST_F(SampleResult, DitheringKeepsTheMeanAndGreysGrey) {
  frame.settings.dithering = true;
  Prepare();
  const float grey = 100.25f / 255;
  double sum = 0;
  constexpr int kSamples = 4000;
  for (int i = 0; i < kSamples; ++i) {
    const ColorARGB color = Finish(1, {grey, grey, grey});
    ASSERT_TRUE(color.red == color.green && color.green == color.blue);
    sum += color.red;
  }
  EXPECT_NEAR(sum / kSamples, 100.25, 0.05);
}

TEST_F(SampleResult, TransparentSurfacesShowWhatLiesBehind) {
  struct Case {
    const char* name;
    float opacity;
    Color3 transparency;
    uint32_t features;
    ColorARGB color, transmission;
  } cases[] = {
      {"opaque", 1, {}, 0, {255, 255, 128, 0}, {255, 0, 0, 0}},
      {"coloured glass", 1, {0.25f, 0, 0}, 0, {255, 255, 128, 0}, {255, 64, 0, 0}},
      {"boosted glass", 1, {0.25f, 0, 0}, kFeatureBoostTransmission, {255, 255, 128, 0}, {255, 128, 0, 0}},
      {"half there", 0.5f, {}, 0, {255, 128, 64, 128}, {255, 128, 128, 128}},
      {"not there", 0, {1, 1, 1}, 0, {255, 0, 0, 0}, {255, 255, 255, 255}},
      {"out of range", 1, {-5, 0.5f, NAN}, 0, {255, 255, 128, 0}, {255, 0, 128, 0}},
      {"refracting", 0.5f, {}, kFeatureRefractsRays, {255, 128, 64, 128}, {255, 0, 0, 0}},
  };
  group.flags |= kGroupTransparent | kGroupTransparencyPass;
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    group.featureFlags = test.features;
    Prepare();
    band.material.transparency = test.transparency;
    band.material.opacity = test.opacity;
    band.sample.transmissionScale = 0.1f;  // left by a lit sample
    ResetSample(band.sample);
    band.sample.behind = {0, 0, 1};
    EXPECT_EQ(Finish(1, {1, 0.5f, 0}), test.color);
    EXPECT_EQ(ColorOfWord(band.transmissionWord), test.transmission);
  }
}

// In a parallel view of scale 1, the vector is how far the point has come since the previous frame.
class SampleMotion : public OneFacet {
 protected:
  SampleMotion() {
    frame.settings.raster.oversamplingShift = 2;
    group.flags |= kGroupVectorBlur;
    group.renderingLevel = 1;
  }

  void MoveFrom(float x, float y, float z) {
    for (TestVertex& vertex : vertices) {
      const Point& now = vertex.record.position;
      vertex.motion = {float(now.x) + x, float(now.y) + y, float(now.z) + z};
    }
    PrepareFacetShading(band);
    band.motionRow = row;
  }

  MotionVector row[16] = {};
};

TEST_F(SampleMotion, APixelKeepsItsFirstMovingSample) {
  MoveFrom(0.05f, 0.05f, 0);
  Shade(8, 8);
  EXPECT_EQ(row[2].dx, 0);
  MoveFrom(-3, 0.05f, 0);
  Shade(9, 8);
  MoveFrom(5, 5, 0);
  Shade(10, 8);
  EXPECT_NEAR(row[2].dx, -3, 1e-5);
  EXPECT_NEAR(row[2].dy, 0.05, 1e-5);
  EXPECT_EQ(row[1].dx, 0);
  EXPECT_EQ(row[3].dx, 0);
}

TEST_F(SampleMotion, APointThatWasBehindTheCameraCameThroughTheNearPlane) {
  frame.camera.nearDistance = kDepth / 2;
  MoveFrom(8, 4, -kDepth);
  Shade(8, 8);
  EXPECT_NEAR(row[2].dx, 4, 1e-5);
  EXPECT_NEAR(row[2].dy, 2, 1e-5);
}

}  // namespace
