#pragma once

#include "engine/control/control_header.h"
#include "engine/frame/frame_loading.h"
#include "engine/frame/frame_preparation.h"
#include "engine/frame/lifetimes.h"
#include "engine/frame/scene_connections.h"
#include "engine/scene/scene_services.h"
#include "examples/scene_writer/control_file.h"
#include "tests/engine/frame/frame_fixture.h"

// Scenes from their stored form, with all files in the program folder.
class SceneTest : public FrameTest {
 protected:
  SceneTest() {
    engine::ConnectScene();
    engine::AnioSetEngineFolder((folder / "program").c_str());
    scene.settings.width = scene.settings.height = 100;
    scene.camera.projection.scale = scene.camera.motionProjection.scale = 100;
    scene.lights = {{}};
  }
  ~SceneTest() override {
    engine::RfrmCleanupFrame();
    engine::AnioResetFolders();
    engine::sceneServices = {};
  }

  // A triangle that starts at x = 1 on the axis, at a distance.
  uint32_t AddTriangle(double z) {
    scene_writer::Mesh mesh;
    mesh.vertices = {{1, 0, z}, {0, 1, z}, {0, 0, z}};
    mesh.facets = {{{}, {1, 2, 3}}};
    return geometry.Add(mesh);
  }

  void Load() {
    engine::RfrmCleanupFrame();
    engine::RfrmFrameDefaults();
    folder.Write("scene.geo", geometry.Content());
    scene_writer::ControlFile job;
    job.Main("out.png", scene);
    Open(test_support::StoredBytes().Raw(job.Compose()));
    engine::AnioCheckControlHeader(engine::control.file);
    engine::BfioOpenRead(engine::control.file);
    engine::CtrlReadHeader();
    engine::BfioSkip(engine::control.file, 8);  // the command and its output
    engine::CtrlReadRenderParams();
    engine::CtrlLoadFrame();
  }

  scene_writer::Frame scene;
  scene_writer::GeometryFile geometry;
};
