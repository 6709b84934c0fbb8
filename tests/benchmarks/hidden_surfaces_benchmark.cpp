#include "engine/shading/hidden_surfaces.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <memory>

#include "engine/frame/render_loop.h"
#include "tests/support/facet_scene.h"

// A million facets on as many samples as 1920 x 1080 pixels have with 4 x 4 samples each.
namespace {

constexpr int32_t kSide = 5760;

// Waving sheets that cut through each other and cover the view.
void AddSheet(test_support::FacetScene& scene, engine::GroupRec& group, int cells, double phase) {
  const auto corner = [=](int column, int row) {
    const double x = 6.0 * column / cells - 3, y = 6.0 * row / cells - 3;
    return engine::Point{x, y, 5 + 0.3 * std::sin(3 * x + phase) * std::cos(2 * y + phase)};
  };
  for (int row = 0; row < cells; ++row) {
    for (int column = 0; column < cells; ++column) {
      const engine::Point a = corner(column, row), b = corner(column + 1, row),
                          c = corner(column + 1, row + 1), d = corner(column, row + 1);
      scene.AddFacet(group, {a, b, c});
      scene.AddFacet(group, {a, c, d});
    }
  }
}

// Arguments: sheets, cells on a side of each, whether the last half of the sheets is transparent.
void HideSheets(benchmark::State& state) {
  test_support::FacetScene scene(kSide);
  engine::frame.settings.raster.antialiasing = false;
  engine::frame.settings.raster.samplesPerSide = 1;
  const int sheets = int(state.range(0));
  engine::frame.layeredSamples = state.range(2);
  for (int i = 0; i < sheets; ++i) {
    const bool isTransparent = state.range(2) && i >= sheets / 2;
    AddSheet(scene, scene.AddGroup(isTransparent ? engine::kGroupTransparencyPass : 0u), int(state.range(1)),
             i);
  }
  const auto band = std::make_unique<engine::BandRec>();
  engine::RlopAllocBandBuffers(*band);
  for (auto _ : state) {
    state.PauseTiming();
    for (int32_t row = 0; row < kSide; ++row) std::memset(band->surfaceRows[row], 0, kSide * 4);
    state.ResumeTiming();
    benchmark::DoNotOptimize(engine::HideSurfaces(*band, true));
  }
  if (!band->hasSurfaces || engine::errors.AbortFlag) state.SkipWithError("nothing was drawn");
  engine::RlopFreeBandBuffers(*band);
}
BENCHMARK(HideSheets)->Unit(benchmark::kMillisecond)->Args({4, 354, 0})->Args({4, 354, 1})->Args({4, 10, 0});

}  // namespace
