#include "engine/frame/frame_settings.h"

#include <cmath>

#include "engine/runtime/gamma_tables.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

static const FrameSettings& Set(const RenderParameters& parameters) {
  RfrmSetRenderParams(parameters);
  return frame.settings;
}

class RenderSettings : public FrameTest {};

TEST_F(RenderSettings, OfAFrameThatSaysNothing) {
  const FrameSettings& settings = frame.settings;
  EXPECT_EQ(settings.raster.imageRect, (Rect{0, 0, 480, 640, 640, 480}));
  EXPECT_EQ(settings.raster.sampleRect, (Rect{-964, -1284, 964, 1284, 2568, 1928}));
  EXPECT_EQ(settings.renderingLevel, 1u);
  EXPECT_EQ(settings.colorType, 3u);
  EXPECT_EQ(settings.bitsPerPixel, 32u);
  EXPECT_EQ(settings.raster.samplesPerSide, 4);
  EXPECT_EQ(settings.minimumShadingResolution, 4);
  EXPECT_EQ(settings.defaultLineWidth, 0.5f);
  EXPECT_FALSE(settings.rayTracing);
}

TEST_F(RenderSettings, AreReadInTheirStoredOrder) {
  Open(StoredBytes().Put(0x40000004u, 7u, 2u, 32u, 33u, 3.0f, 5u, 6u));
  CtrlReadRenderParams();
  EXPECT_TRUE(AllRead());
  const FrameSettings& settings = frame.settings;
  EXPECT_EQ(settings.raster.imageRect, (Rect{0, 0, 33, 32, 32, 33}));
  EXPECT_EQ(settings.raster.sampleRect, (Rect{-16, -16, 17, 16, 32, 33}));
  EXPECT_EQ(settings.defaultLineWidth, 1.5f);
  EXPECT_FALSE(settings.bumpMapsAllowed);
  EXPECT_TRUE(settings.shadersAllowed && settings.clipMapsAllowed);
  EXPECT_TRUE(settings.shadows && settings.textures);
}

TEST_F(RenderSettings, HoldSamplesAndResolutionInBounds) {
  struct Case {
    uint32_t samples, divisor;  // as stored: exponents of 2
    int32_t expectedSamples, expectedResolution;
  };
  for (const Case& test : {Case{0, 0, 4, 4}, {1, 0, 2, 2}, {3, 1, 8, 4}, {7, 0, 64, 64}, {2, 5, 4, 1}}) {
    const FrameSettings& settings = Set({.format = 3 | test.samples << 8 | test.divisor << 11});
    EXPECT_EQ(settings.raster.samplesPerSide, test.expectedSamples);
    EXPECT_EQ(settings.minimumShadingResolution, test.expectedResolution);
    EXPECT_EQ(1 << settings.raster.oversamplingShift, settings.raster.samplesPerSide);
    // The image and a pixel around it.
    EXPECT_EQ(settings.raster.sampleRect.width, 642 * settings.raster.samplesPerSide);
  }
}

TEST_F(RenderSettings, HoldThePictureInBounds) {
  constexpr uint32_t kFields = 1 << 9;
  struct Case {
    uint32_t quality, width, height;
    int32_t expectedWidth, expectedHeight;
  };
  for (const Case& test : {Case{0, 0, 0, 1, 1},
                           {0, 40000, 0xFFFFFFFF, 32767, 32767},
                           {kFields, 1, 481, 1, 482},
                           {kFields, 1, 32767, 1, 32766}}) {
    const Rect& image =
        Set({.quality = test.quality, .width = test.width, .height = test.height}).raster.imageRect;
    EXPECT_EQ(image.width, test.expectedWidth);
    EXPECT_EQ(image.height, test.expectedHeight);
  }
}

TEST_F(RenderSettings, TurnTheFilterIntoAPlainOneAtTheEndsOfItsLevels) {
  constexpr uint32_t kBox = 3 | 1 << 3, kAdaptive = 3 | 3 << 3, kWindow = 3;
  struct Case {
    uint32_t format, low, high;
    uint32_t expectedKind;
    int32_t expectedRange;
  };
  for (const Case& test : {Case{kBox, 1, 2, 1, 0},
                           {kWindow, 1, 2, 0, 255},
                           {kAdaptive, 10, 300, 3, 245},
                           {kAdaptive, 0, 0, 0, 0},
                           {kAdaptive, 300, 300, 1, 0}}) {
    const FrameSettings& settings =
        Set({.format = test.format, .lowLevel = test.low, .highLevel = test.high});
    EXPECT_EQ(settings.raster.antialiasingKind, test.expectedKind);
    EXPECT_EQ(settings.levelRange, test.expectedRange);
  }
}

TEST_F(RenderSettings, KnowDepthPicturesAndLineDrawings) {
  constexpr uint32_t kTransparencies = 1 << 5, kEverything = 2 | kTransparencies | 1 << 9;
  for (const RenderParameters& depth : {RenderParameters{.flags = 1, .quality = kEverything},
                                        {.quality = kEverything, .lowLevel = 20, .highLevel = 10}}) {
    const FrameSettings& settings = Set(depth);
    EXPECT_TRUE(settings.singleSample);
    EXPECT_EQ(settings.raster.samplesPerSide, 1);
    EXPECT_TRUE(settings.transparencies);
    EXPECT_FALSE(settings.shadows || settings.reflections || settings.fieldRendering);
    EXPECT_EQ(settings.renderingLevel, 3u);
  }
  const FrameSettings& lines = Set({.flags = 0, .format = 2, .quality = kEverything, .lineWidth = 0});
  EXPECT_TRUE(lines.lineMode);
  EXPECT_EQ(lines.formatWord, 2u);
  EXPECT_EQ(lines.bitsPerPixel, 1u);
  EXPECT_EQ(lines.renderingLevel, 1u);
  EXPECT_FALSE(lines.textures || lines.transparencies);
  EXPECT_EQ(lines.raster.sampleRect.width, 641);
  EXPECT_EQ(Set({.flags = 0, .format = 2, .lineWidth = 1}).formatWord, 6u);
  EXPECT_EQ(Set({.quality = 15}).renderingLevel, 0u);
}

TEST_F(RenderSettings, TraceRaysOnlyWhereLevelUserAndFrameAgree) {
  const auto traces = [](uint32_t quality, uint32_t flags) {
    const FrameSettings& settings = Set({.flags = flags, .quality = quality});
    return settings.rayTracing ? int(settings.rayTracedShadows) + 2 * int(settings.rayTracedReflections) : 0;
  };
  EXPECT_EQ(traces(2, 4), 0);
  EXPECT_EQ(traces(3, 4), 3);
  EXPECT_EQ(traces(3, 4 | 1 << 24), 2);
  EXPECT_EQ(traces(3, 4 | 15 << 21), 0);
  run.settings.rayTracedReflection = false;
  EXPECT_EQ(traces(3, 4), 1);
}

TEST_F(RenderSettings, ChooseTheOutputOfFinishedFrames) {
  constexpr uint32_t kFields = 1 << 9;
  run.choice.png = true;
  run.animation.fieldFile = std::make_unique<TemporaryFile>("Field");
  struct Case {
    uint32_t format, quality, frameCounter;
    bool temporary, effects;
    uint32_t expectedBits;
    bool expectedPng;
  };
  for (const Case& test : {Case{3, 0, 0, false, false, 32, true},
                           {3 | 2 << 14, 0, 0, false, false, 16, true},
                           {1, 0, 0, false, false, 8, true},
                           {3 | 1 << 14, 0, 0, false, false, 8, true},
                           {2, 0, 0, false, false, 24, false},
                           {3, 0, 0, true, false, 32, false},
                           {3, kFields, 0, false, false, 32, false},
                           {3, kFields, 1, false, false, 32, true},
                           {3, 0, 0, false, true, 32, false}}) {
    run.animation.frameCounter = test.frameCounter;
    run.animation.temporaryRender = test.temporary;
    run.effects = {.present = test.effects, .active = true, .height = 486, .width = 720};
    const FrameSettings& settings = Set({.format = test.format, .quality = test.quality});
    EXPECT_EQ(settings.bitsPerPixel, test.expectedBits);
    EXPECT_EQ(settings.pngOutput, test.expectedPng);
    EXPECT_EQ(settings.effectOutput, test.effects);
    EXPECT_EQ(settings.raster.imageRect.width, test.effects ? 720 : 640);
  }
}

class Gamma : public FrameTest {
 protected:
  static const GammaTables& Build(float scene, float picture) {
    frame.sceneGamma = scene;
    frame.pictureGamma = picture;
    RfrmReadGamma();
    return gammaTables;
  }
};

TEST_F(Gamma, OfOneLeavesFractions) {
  const GammaTables& gamma = Build(1, 1);
  EXPECT_FALSE(gamma.mapGamma || gamma.outputGamma || gamma.converts);
  EXPECT_FLOAT_EQ(gamma.mapDecode[51], 0.2f);
  EXPECT_FLOAT_EQ(gamma.outputDecode[51], 0.2f);
  EXPECT_EQ(frame.settings.highLevel, 255);
}

TEST_F(Gamma, MakesColorsLinear) {
  const GammaTables& gamma = Build(2, 1);
  EXPECT_TRUE(gamma.mapGamma && gamma.converts);
  EXPECT_FALSE(gamma.outputGamma);
  EXPECT_NEAR(gamma.mapDecode[128], 0.252, 0.0001);
  EXPECT_EQ(gamma.mapExpand[1], 1u);  // dark colours stay apart
  EXPECT_EQ(gamma.mapExpand[255], kLinearOne);
  EXPECT_EQ(gamma.conversion[51], 11);  // 255 / 25, and one
  EXPECT_NEAR(gamma.logarithmScale, 0.8686, 0.0001);
}

// What goes through both tables of a picture comes back: at most one above, where the tables round up.
TEST_F(Gamma, ComesBackFromLinearLight) {
  const GammaTables& gamma = Build(1, 2.2f);
  EXPECT_EQ(frame.settings.highLevel, 16 * 255);
  for (uint32_t byte = 32; byte < 256; ++byte) {
    const uint32_t back = gamma.SampleFromLinear[gamma.SampleToLinear[byte]];
    EXPECT_NEAR(back / 16.0, byte, 0.6) << byte;
  }
  EXPECT_EQ(gamma.SampleFromLinear[0], 0u);
  EXPECT_EQ(gamma.SampleFromLinear[4096], kLinearOne);
}

TEST_F(Gamma, DoesNotConcernLineDrawings) {
  RfrmSetRenderParams({.flags = 0});
  EXPECT_FALSE(Build(2, 3).converts);
}
