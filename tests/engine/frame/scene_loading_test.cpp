#include "engine/control/control_header.h"
#include "engine/frame/frame_loading.h"
#include "engine/frame/frame_preparation.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/band_record.h"
#include "examples/scene_writer/control_file.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using scene_writer::Mesh;

namespace {

// Scenes from their stored form, with all files in the program folder.
class SceneLoading : public FrameTest {
 protected:
  SceneLoading() {
    AnioSetEngineFolder((folder / "program").c_str());
    scene.settings.width = scene.settings.height = 100;
    scene.camera.projection.scale = scene.camera.motionProjection.scale = 100;
    scene.lights = {{}};
  }
  ~SceneLoading() override {
    RfrmCleanupFrame();
    AnioResetFolders();
  }

  // A triangle that starts at x = 1 on the axis, at a distance.
  uint32_t AddTriangle(double z) {
    Mesh mesh;
    mesh.vertices = {{1, 0, z}, {0, 1, z}, {0, 0, z}};
    mesh.facets = {{{}, {1, 2, 3}}};
    return geometry.Add(mesh);
  }

  void Load() {
    RfrmCleanupFrame();
    RfrmFrameDefaults();
    folder.Write("scene.geo", geometry.Content());
    scene_writer::ControlFile job;
    job.Main("out.png", scene);
    Open(test_support::StoredBytes().Raw(job.Compose()));
    AnioCheckControlHeader(control.file);
    BfioOpenRead(control.file);
    CtrlReadHeader();
    BfioSkip(control.file, 8);  // the command and its output
    CtrlReadRenderParams();
    CtrlLoadFrame();
  }

  // Where the first vertices of the groups show, in samples from the middle of the picture.
  static std::vector<double> Columns() {
    std::vector<double> columns;
    for (GroupRec* group = groups.first; group; group = group->next) {
      columns.push_back(ClcsVertexAt(group, 0)->position.x);
    }
    return columns;
  }

  scene_writer::Frame scene;
  scene_writer::GeometryFile geometry;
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
  constexpr uint32_t kRayTraced = 3, kReflectsRays = 1 << 7;
  scene.settings.quality = kRayTraced;
  scene.groups = {{.geometry = "scene.geo", .box = {{-1, -1, 1}, {1, 1, 20}}, .formOffset = AddTriangle(2)}};
  Load();
  EXPECT_EQ(Error(), "");
  scene.groups[0].info |= kReflectsRays;
  Load();
  EXPECT_EQ(Error(), "This version of Pellix cannot trace rays yet.");
}
