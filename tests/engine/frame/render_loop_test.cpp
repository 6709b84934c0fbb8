#include "engine/frame/render_loop.h"

#include <gtest/gtest.h>

#include <memory>

#include "engine/runtime/run_state.h"
#include "examples/scene_writer/control_file.h"
#include "tests/support/engine_run.h"
#include "tests/support/facet_scene.h"
#include "tests/support/picture.h"

namespace {

// ---- Bands ----

struct Sampling {
  const char* name;
  int32_t samples;
  bool isLineDrawing;
  int32_t fewestRows;
};

class Bands : public testing::TestWithParam<Sampling> {
 protected:
  // A picture of 10 x 10 pixels.
  Bands() {
    engine::FrameSettings& settings = engine::frame.settings;
    settings.raster.samplesPerSide = GetParam().samples;
    settings.raster.antialiasing = GetParam().samples > 1;
    settings.raster.oversamplingShift = settings.raster.antialiasing ? 2 : 0;
    settings.lineMode = GetParam().isLineDrawing;
    engine::SetRect(settings.raster.imageRect, 0, 0, 10, 10);
    const int32_t side = settings.raster.antialiasing ? 48 : settings.lineMode ? 11 : 10;
    engine::SetRect(settings.raster.sampleRect, -side / 2, -side / 2, side - side / 2, side - side / 2);
  }

  // Where each band's pixels lie among its samples, and that they make up the picture.
  void ExpectWholePicture(engine::BandRec& band) {
    const engine::FrameSettings& settings = engine::frame.settings;
    int32_t sampleRow = settings.raster.sampleRect.top, pixelRow = 0, finished = 0;
    while (finished < 10) {
      engine::RlopRenderNextBand(band, sampleRow, pixelRow);
      ASSERT_EQ(band.pixelRect.top, finished);
      ASSERT_GT(band.pixelRect.height, 0);
      ASSERT_LE(band.sampleRect.height, band.capacity);
      ASSERT_EQ(band.sampleRect.top - settings.raster.sampleRect.top,
                finished * settings.raster.samplesPerSide);
      const int32_t margin = settings.raster.antialiasing ? 2 : settings.lineMode ? 1 : 0;
      ASSERT_EQ(band.sampleRect.height, (band.pixelRect.height + margin) * settings.raster.samplesPerSide);
      finished = band.pixelRect.bottom;
    }
    EXPECT_EQ(band.sampleRect.bottom, settings.raster.sampleRect.bottom);
  }

  test_support::FacetScene scene{8};
};

TEST_P(Bands, FollowTheMemory) {
  for (const bool isLayered : {false, true}) {
    engine::frame.layeredSamples = engine::frame.settings.effectOutput = isLayered;
    engine::run.effects.effectType = 5;
    int32_t fewestRows = INT32_MAX, mostRows = 0;
    for (uint64_t budget = 50; budget < 100000; budget += budget / 10) {
      engine::ResetErrorState();
      engine::InitHeaps(budget);
      const auto band = std::make_unique<engine::BandRec>();
      engine::RlopAllocBandBuffers(*band);
      if (engine::errors.AbortFlag) {
        EXPECT_EQ(engine::errors.moduleTag, FourCC("RLOP"));
        EXPECT_EQ(mostRows, 0) << "failed with more memory than before";
      } else {
        fewestRows = std::min(fewestRows, band->capacity);
        mostRows = std::max(mostRows, band->capacity);
        ExpectWholePicture(*band);
      }
      engine::RlopFreeBandBuffers(*band);
      EXPECT_EQ(engine::HeapGetStats().usedBytes, 0u);
      if (HasFatalFailure()) FAIL() << "budget " << budget;
    }
    EXPECT_EQ(fewestRows, GetParam().fewestRows);
    EXPECT_EQ(mostRows, engine::frame.settings.raster.sampleRect.height);
  }
}

// The system clears memory as it is touched, which takes as long as the picture is large.
TEST_P(Bands, GiveTheHostItsTurnWhileTheyTouchTheirMemory) {
  static InterfaceRec record;
  static int turns;
  turns = 0;
  record.callbackDue = 1;
  record.progressCallback = [] { ++turns; };
  engine::InitHeaps(1 << 20);
  const auto band = std::make_unique<engine::BandRec>();
  engine::SetHost(&record);
  engine::RlopAllocBandBuffers(*band);
  engine::SetHost(nullptr);
  EXPECT_GE(turns, band->capacity);
  engine::RlopFreeBandBuffers(*band);
}

INSTANTIATE_TEST_SUITE_P(, Bands,
                         testing::Values(Sampling{"Filtered", 4, false, 12}, Sampling{"Plain", 1, false, 1},
                                         Sampling{"LineDrawing", 1, true, 2}),
                         [](const auto& info) { return info.param.name; });

// ---- Layers ----

// Three panes, one behind the other, that each let half of the light through.
test_support::EngineRun RenderPanes(const test_support::TemporaryFolder& folder, uint32_t quality) {
  using namespace scene_writer;
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kSmooth | kTransparency | quality;
  frame.lights = {{.intensity = 0}};
  frame.ambient = {255, 255, 255};
  frame.settings.format = k24Bits | kNoAntialiasing;
  frame.camera.projection.scale = 8;
  GeometryFile geometry;
  for (const auto& [distance, color] :
       {std::pair{6.0, Color{0, 0, 255}}, {4.0, {255, 0, 0}}, {5.0, {0, 255, 0}}}) {
    Mesh pane;
    for (const auto& [x, y] : {std::pair{-9, -9}, {9, -9}, {9, 9}, {-9, 9}})
      pane.vertices.push_back({double(x), double(y), distance});
    pane.facets = {{.color = color, .corners = {1, 2, 3, 4}}};
    frame.groups.push_back({.geometry = "panes.geo", .box = BoxOf(pane), .formOffset = geometry.Add(pane)});
    frame.groups.back().surface = Surface{.opacity = 128};
  }
  folder.Write("panes.geo", geometry.Content());
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = "out"});
  job.Main("out", frame);
  job.Quit();
  return RunEngine(folder, job.Compose());
}

TEST(Layers, EndAtTheFramesLimit) {
  for (const uint32_t limit : {1, 2, 0}) {
    const test_support::TemporaryFolder folder;
    const test_support::EngineRun run = RenderPanes(folder, limit << 24);
    ASSERT_EQ(run.error, "") << run.message;
    const engine::ColorARGB color = test_support::ReadPng(folder / "out").At(4, 4);
    EXPECT_NEAR(color.red, 128, 2) << limit;
    EXPECT_NEAR(color.green, limit == 1 ? 0 : 64, 2) << limit;
    EXPECT_NEAR(color.blue, limit == 0 ? 32 : 0, 2) << limit;
  }
}

}  // namespace
