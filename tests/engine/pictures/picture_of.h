#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <utility>

#include "examples/scene_writer/control_file.h"
#include "tests/support/engine_run.h"
#include "tests/support/picture.h"

using namespace scene_writer;
using engine::ColorARGB;
using test_support::EngineRun;
using test_support::Picture;
using test_support::ReadPng;
using test_support::TemporaryFolder;

constexpr Color kWhite{255, 255, 255};

// A square across the view at a distance, turned about the vertical axis.
inline Mesh Square(double size, double distance, Color color, double turn = 0) {
  const Placement place = TurnedAboutY(turn) * At({0, 0, distance});
  Mesh mesh;
  for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
    mesh.vertices.push_back(place.Apply({size / 2 * x, size / 2 * y, 0}));
  }
  mesh.facets = {{.color = color, .corners = {1, 2, 3, 4}}};
  return mesh;
}

// With one of the effects of the shader library for tests.
inline Shader ShaderOf(const char* effect, std::optional<Placement> placement = std::nullopt) {
  return {.library = TEST_PLUGINS "/test_shader.shd", .parameters = effect, .placement = placement};
}

// A frame of 33 x 33 pixels and the meshes in it.
class PictureOf : public testing::Test {
 protected:
  PictureOf() {
    frame.settings.width = frame.settings.height = kSize;
    frame.camera.projection.scale = kSize;
    frame.lights = {{}};
  }

  void Add(const Mesh& mesh, std::optional<Surface> surface = std::nullopt) {
    frame.groups.push_back({.geometry = "scene.geo", .box = BoxOf(mesh), .formOffset = geometry.Add(mesh)});
    frame.groups.back().surface = surface;
  }

  EngineRun Run(Pictures format = Pictures::png, const std::function<void(InterfaceRec&)>& prepare = {}) {
    folder.Write("scene.geo", geometry.Content());
    ControlFile job;
    job.pictures = format;
    job.rayRecursion = rayRecursion;
    job.effectSettings = effectSettings;
    job.Init({.effectFrames = 1, .output = "out"});
    job.Main("out", frame);
    job.Quit();
    return RunEngine(folder, job.Compose(), prepare);
  }

  Picture Render() {
    const EngineRun run = Run();
    EXPECT_EQ(run.error, "") << run.message;
    Picture picture = ReadPng(folder / "out");
    EXPECT_EQ(picture.width, int(frame.settings.width));
    return picture;
  }
  ColorARGB Middle() {
    const Picture picture = Render();
    return picture.width ? picture.At(kSize / 2, kSize / 2) : ColorARGB();
  }
  int MiddleGrey() { return Middle().red; }

  static constexpr int kSize = 33;
  TemporaryFolder folder;
  GeometryFile geometry;
  Frame frame;
  std::optional<uint32_t> rayRecursion;
  std::optional<std::string> effectSettings;
};
