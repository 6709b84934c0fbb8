#include "engine/raytracing/ray_tracer.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/band_record.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/frame/scene_fixture.h"
#include "tests/plugins/test_geometry.h"

using namespace engine;

namespace {

class SceneLoading : public SceneTest {
 protected:
  // Where the first vertices of the groups show, in samples from the middle of the picture.
  static std::vector<double> Columns() {
    std::vector<double> columns;
    for (GroupRec* group = groups.first; group; group = group->next) {
      columns.push_back(ClcsVertexAt(group, 0)->position.x);
    }
    return columns;
  }
};

}  // namespace

TEST_F(SceneLoading, FindsEveryGroupInItsFile) {
  const scene_writer::Box box = {{-1, -1, 1}, {1, 1, 20}};
  const uint32_t near = AddTriangle(2), far = AddTriangle(10);
  scene.groups = {{.geometry = "scene.geo", .box = box, .formOffset = far},
                  {.geometry = "scene.geo", .box = box, .formOffset = near},
                  {.geometry = folder / "scene.geo", .box = box, .formOffset = far}};
  for (int round = 0; round < 2; ++round) {
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(AllRead());
    EXPECT_EQ(Columns(), (std::vector<double>{10, 50, 10}));
    EXPECT_DOUBLE_EQ(frame.camera.depthTolerance, 1e-11);
    EXPECT_EQ(tables.EngineRandomState, 1u);
    EXPECT_FALSE(frame.layeredSamples);
    EXPECT_TRUE(lights.first && sampleTables.interpolants);
  }

  RfrmCleanupFrame();
  EXPECT_FALSE(groups.first || lights.first || sampleTables.interpolants || facetTable.blocks);
}

TEST_F(SceneLoading, PutsTransparentGroupsBehindTheOthersAndDropsTheInvisible) {
  scene.settings.quality |= scene_writer::kTransparency;
  const auto add = [&](double z, uint8_t opacity) {
    scene.groups.push_back({.geometry = "scene.geo",
                            .box = {{-1, -1, 1}, {1, 1, 20}},
                            .formOffset = AddTriangle(z),
                            .surface = scene_writer::Surface{.opacity = opacity}});
  };
  add(1, 128);
  add(2, 255);
  add(4, 0);
  add(5, 255);
  add(10, 64);
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(Columns(), (std::vector<double>{50, 20, 100, 10}));
  EXPECT_EQ(groups.last->previous->previous->previous, groups.first);
  EXPECT_TRUE(frame.layeredSamples);
  EXPECT_EQ(frame.counters.activeFacets, 4u);
  EXPECT_EQ(groups.first->settings, nullptr);
}

// They keep their places though they get their surfaces late. One is moved out of the view.
TEST_F(SceneLoading, CountsDisplacedGroupsInTheirNewShape) {
  scene.settings.quality |= scene_writer::kTransparency;
  folder.Write("white.tga", scene_writer::Targa(4, 4, [](int, int) {
                 return scene_writer::Color{255, 255, 255};
               }));
  const auto add = [&](uint8_t opacity, float displacement) {
    scene.groups.push_back({.geometry = "scene.geo",
                            .box = {{-1, -1, 1}, {1, 1, 20}},
                            .formOffset = AddTriangle(10),
                            .surface = scene_writer::Surface{.opacity = opacity}});
    if (displacement == 0) return;
    scene.groups.back().maps = {{.picture = {"white.tga", 4, 4},
                                 .purpose = scene_writer::Map::height,
                                 .placement = scene_writer::At({}),
                                 .displacement = displacement}};
  };
  add(128, 5);
  add(0, 5);
  add(255, 100);
  add(128, 0);
  add(255, 8);
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(Columns(), (std::vector<double>{50, 20, 10}));
  EXPECT_EQ(frame.counters.groups, 3u);
  EXPECT_EQ(frame.counters.activeFacets, 3u);
  EXPECT_EQ(frame.counters.activeCoordinates, 9u);
  EXPECT_EQ(frame.counters.inactiveGroups, 1u);
}

TEST_F(SceneLoading, StopsForAMissingFileAndStartsAnew) {
  scene.groups = {{.geometry = "elsewhere.geo", .box = {}}};
  Load();
  EXPECT_EQ(Error(), "ANIO 9");
  ResetErrorState();
  scene.groups = {};
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_DOUBLE_EQ(frame.camera.depthTolerance, 1e-10);
}

TEST_F(SceneLoading, TracesRaysOnlyForGroupsThatNeedThem) {
  scene.settings.quality = scene_writer::kRayTraced;
  scene.groups = {{.geometry = "scene.geo", .box = {{-1, -1, 1}, {1, 1, 20}}, .formOffset = AddTriangle(2)}};
  Load();
  EXPECT_EQ(rayTracer.contexts, nullptr);
  scene.groups[0].surface = scene_writer::Surface{.tracesReflections = true};
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_NE(rayTracer.contexts, nullptr);
}

TEST_F(SceneLoading, KeepsNothingOfAPluginButItsGeometry) {
  const auto blocksLeftBy = [this](const scene_writer::Group& group) {
    scene.groups = {group};
    const uint64_t before = HeapGetStats().blockCount;
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(groups.first);
    return HeapGetStats().blockCount - before;
  };
  const TestGeometry order = {.offset = {0, 0, 3}, .leavesMemory = true};
  const std::string parameters(reinterpret_cast<const char*>(&order), sizeof order);
  const scene_writer::Group built = {.geometry = TEST_PLUGINS "/test_geometry.plm",
                                     .box = {},
                                     .plugin = scene_writer::GeometryPlugin{parameters}};
  const scene_writer::Group read = {
      .geometry = "scene.geo", .box = {{-1, -1, 1}, {1, 1, 20}}, .formOffset = AddTriangle(3)};
  blocksLeftBy(read);
  EXPECT_EQ(blocksLeftBy(built), blocksLeftBy(read));
}
