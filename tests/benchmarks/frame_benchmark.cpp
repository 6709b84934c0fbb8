#include <benchmark/benchmark.h>

#include <cmath>

#include "examples/scene_writer/control_file.h"
#include "tests/support/engine_run.h"

using namespace scene_writer;

// Hills of two triangles a cell, with smooth normals.
static Mesh Hills(int columns, int rows) {
  Mesh mesh;
  for (int row = 0; row <= rows; ++row) {
    for (int column = 0; column <= columns; ++column) {
      const double x = 20.0 * column / columns - 10, z = 20.0 * row / rows + 3;
      const double slopeX = std::cos(x) * std::cos(z), slopeZ = -std::sin(x) * std::sin(z);
      mesh.vertices.push_back({x, 0.4 * std::sin(x) * std::cos(z) - 3, z});
      mesh.normals.push_back(Unit({-0.4 * slopeX, 1, -0.4 * slopeZ}));
    }
  }
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const uint32_t corner = uint32_t(row * (columns + 1) + column + 1),
                     next = corner + uint32_t(columns) + 1;
      mesh.facets.push_back({{90, 160, 70}, {corner, corner + 1, next + 1}});
      mesh.facets.push_back({{90, 160, 70}, {corner, next + 1, next}});
    }
  }
  return mesh;
}

// A full HD frame with 4 x 4 samples a pixel and a million facets, from the control file to the picture.
static void RenderFrame(benchmark::State& state) {
  constexpr uint32_t kWidth = 1920, kHeight = 1080;
  const test_support::TemporaryFolder folder;
  GeometryFile geometry;
  const Mesh hills = Hills(1000, 500);

  Frame frame;
  frame.settings = {.format = k32Bits | kAdaptiveFilter, .width = kWidth, .height = kHeight};
  frame.camera.projection = {.scale = 1400, .y = -1};
  frame.camera.placement = Facing({0, 6, 11}, {0, -3, 13});  // the hills fill the picture
  frame.lights = {{.intensity = 0.5f}, {.kind = Light::point, .placement = At({0, 4, 8}), .range = 30}};
  frame.groups = {{.geometry = "scene.geo",
                   .box = BoxOf(hills),
                   .formOffset = geometry.Add(hills),
                   .info = kPlainGroup | kVertexNormals,
                   .surface = Surface()}};
  folder.Write("scene.geo", geometry.Content());
  ControlFile job;
  job.Init({.output = "out"});
  job.Main("out", frame);
  const std::string file = job.Compose();

  for (auto _ : state) {
    const test_support::EngineRun run = RunEngine(folder, file);
    if (!run.error.empty()) state.SkipWithError(run.error.c_str());
  }
  state.counters["samples/s"] =
      benchmark::Counter(double(kWidth) * kHeight * 16, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(RenderFrame)->Unit(benchmark::kMillisecond);
