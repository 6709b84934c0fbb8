#include <benchmark/benchmark.h>
#include <malloc.h>

#include <fstream>
#include <string>

#include "examples/scene_writer/control_file.h"
#include "examples/scene_writer/plugin_settings.h"
#include "tests/support/engine_run.h"

// Small frames that a finely cut square fills: from one quadrangle that Tessmo cuts, or from a file.
namespace {

using namespace scene_writer;

constexpr double kSize = 10;

Mesh Square(uint32_t perSide) {
  Mesh mesh;
  for (uint32_t row = 0; row <= perSide; ++row) {
    for (uint32_t column = 0; column <= perSide; ++column) {
      mesh.vertices.push_back(
          {kSize * column / perSide - kSize / 2, kSize * row / perSide - kSize / 2, kSize});
    }
  }
  for (uint32_t row = 0; row < perSide; ++row) {
    for (uint32_t column = 0; column < perSide; ++column) {
      const uint32_t corner = row * (perSide + 1) + column + 1, above = corner + perSide + 1;
      mesh.facets.push_back({{90, 160, 70}, {corner, corner + 1, above + 1, above}});
    }
  }
  return mesh;
}

// The most memory that the process has had since it was last asked.
double PeakMegabytes() {
  std::ifstream status("/proc/self/status");
  double kilobytes = 0;
  for (std::string word; status >> word;) {
    if (word == "VmHWM:") status >> kilobytes;
  }
  std::ofstream("/proc/self/clear_refs") << 5;
  return kilobytes / 1024;
}

void RenderSquare(benchmark::State& state, bool isCutByTessmo) {
  const auto perSide = uint32_t(state.range(0));
  const test_support::TemporaryFolder folder;
  GeometryFile geometry;
  const Mesh mesh = Square(isCutByTessmo ? 1 : perSide);
  Frame frame;
  frame.settings.width = frame.settings.height = 256;
  frame.camera.projection.scale = 256;
  frame.lights = {{}};
  if (isCutByTessmo) {
    const TessmoSettings settings = {.segmentLength = float(1.001 * kSize / perSide), .mostSteps = 50};
    frame.groups.push_back({.geometry = {PROGRAM_FOLDER "/Zq Sockets/Tessmo.plm", FileName::plugin},
                            .box = {},
                            .plugin = GeometryPlugin{StoredSettings(settings), 1, 1}});
  }
  frame.groups.push_back({.geometry = "scene.geo", .box = BoxOf(mesh), .formOffset = geometry.Add(mesh)});
  folder.Write("scene.geo", geometry.Content());
  ControlFile job;
  job.Init({.output = "out"});
  job.Main("out", frame);
  const std::string file = job.Compose();

  mallopt(M_TRIM_THRESHOLD, 1 << 20);  // each frame takes its memory anew, like the first one of a program
  PeakMegabytes();
  for (auto _ : state) {
    const test_support::EngineRun run = RunEngine(folder, file);
    if (!run.error.empty()) state.SkipWithError((run.error + run.message).c_str());
  }
  state.counters["peak MB"] = PeakMegabytes();
}
BENCHMARK_CAPTURE(RenderSquare, from_file, false)->Arg(512)->Arg(1024)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RenderSquare, with_tessmo, true)->Arg(512)->Arg(1024)->Unit(benchmark::kMillisecond);

}  // namespace
