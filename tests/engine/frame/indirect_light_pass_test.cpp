#include "engine/frame/indirect_light_pass.h"

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "tests/engine/frame/scene_fixture.h"

namespace {

using namespace scene_writer;
using engine::gi;
using engine::GiCell;
using engine::GiSample;

class IndirectLightPass : public SceneTest {
 protected:
  IndirectLightPass() {
    scene.settings.quality = kRayTraced | kTransparency;
    scene.lights = {{.isGlobal = true}};
    scene.globalIllumination = GlobalIllumination{.gridLevel = 2};
  }

  // A square across the view, whose sides are twice its distance.
  void AddSquare(double distance, uint8_t opacity = 255) {
    Mesh mesh;
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
      mesh.vertices.push_back({x * distance, y * distance, distance});
    }
    mesh.facets = {{{}, {1, 2, 3, 4}}};
    scene.groups.push_back({.geometry = "scene.geo", .box = BoxOf(mesh), .formOffset = geometry.Add(mesh)});
    scene.groups.back().surface = Surface{.opacity = opacity};
  }

  // The cell of a pixel of the picture.
  static GiCell& CellAt(int32_t column, int32_t row) {
    const int32_t margin = engine::frame.settings.raster.antialiasing ? 1 : 0;
    return gi.grid.At(column + margin + int32_t(gi.grid.offsetX), row + margin + int32_t(gi.grid.offsetY));
  }
  static std::vector<double> Depths(const GiCell& cell) {
    std::vector<double> depths;
    for (uint32_t number = cell.first; number != 0; number = gi.samples[number].next) {
      depths.push_back(std::round(gi.samples[number].position.z * 1000) / 1000);
    }
    return depths;
  }
};

TEST_F(IndirectLightPass, NotesWhatEachPixelShows) {
  AddSquare(5);
  for (const uint32_t format : {uint32_t(kNoAntialiasing), SamplesOnASide(1), SamplesOnASide(2)}) {
    for (const uint32_t size : {20, 21}) {
      SCOPED_TRACE(testing::Message() << size << " pixels in format " << format);
      scene.settings.format = k32Bits | format;
      scene.settings.width = scene.settings.height = size;
      scene.camera.projection.scale = size * 0.25;  // the square covers the middle half
      scene.camera.projection.offsetX = 2;
      Load();
      ASSERT_EQ(Error(), "");
      for (int32_t row = 0; row < int32_t(size); ++row) {
        for (int32_t column = 0; column < int32_t(size); ++column) {
          // The first sample of a pixel lies in its corner; without others it stands for the whole pixel.
          const double half = format == kNoAntialiasing ? size / 2 : size / 2.0;
          const double x = (column - half - 2) / scene.camera.projection.scale;
          const double y = (row - half) / scene.camera.projection.scale;
          const double edge = std::max(std::abs(x), std::abs(y));
          if (std::abs(edge - 1) < 0.01) continue;
          const GiCell& cell = CellAt(column, row);
          ASSERT_EQ(Depths(cell), edge < 1 ? std::vector{5.0} : std::vector<double>())
              << column << ", " << row;
          if (edge > 1) continue;
          const GiSample& sample = gi.samples[cell.first];
          ASSERT_NEAR(sample.position.x, x * 5, 1e-6);
          ASSERT_NEAR(sample.position.y, y * 5, 1e-6);
          ASSERT_NEAR(sample.normal.z, -1, 1e-6);
        }
      }
    }
  }
}

TEST_F(IndirectLightPass, NotesEachLayerAndBringsItToTheFront) {
  for (const double distance : {7, 5, 6}) AddSquare(distance, distance == 7 ? 255 : 0x80);
  Load();
  ASSERT_EQ(Error(), "");
  GiCell &corner = CellAt(50, 50), &cell = CellAt(51, 52);
  const auto expect = [&](int32_t layer, const std::vector<double>& depths, bool isNew) {
    corner.isRefined = corner.isFinished = true;
    engine::GillBeginBand(engine::frame.settings.raster.sampleRect, layer);
    EXPECT_EQ(Depths(cell), depths) << layer;
    EXPECT_EQ(corner.isRefined && corner.isFinished, !isNew) << layer;
  };
  expect(0, {5, 6, 7}, false);
  expect(1, {6, 5, 7}, true);
  expect(2, {7, 6, 5}, true);
  expect(3, {7, 6, 5}, false);  // the last surface stays where there are no more
  expect(0, {5, 7, 6}, true);
}

// Few of its pixels ever have light.
TEST_F(IndirectLightPass, TakesLittleMemory) {
  AddSquare(5);
  scene.settings.width = scene.settings.height = 1000;
  scene.camera.projection.scale = 500;
  const auto usedBytes = [&] {
    Load();
    EXPECT_EQ(Error(), "");
    return double(engine::HeapGetStats().requestedBytes);
  };
  const double with = usedBytes();
  scene.globalIllumination.reset();
  EXPECT_LT((with - usedBytes()) / 1000 / 1000, 64);
}

TEST_F(IndirectLightPass, NeedsGroups) {
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_FALSE(engine::frame.globalIllumination);
}

}  // namespace
