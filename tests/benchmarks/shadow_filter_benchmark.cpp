#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "engine/lighting/shadow_buffers/facet_depth_planes.h"
#include "engine/lighting/shadow_buffers/shadow_filter.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"
#include "tests/support/resident_shadow.h"

namespace engine {
namespace {

// Rows of samples on a slanted floor below a grating, whose bars are 20 texels apart.
void FilterShadow(benchmark::State& state) {
  const int64_t positions = state.range(0);
  const double pixel = double(state.range(1)) / 100;  // in texels
  std::mt19937 random(1);
  for (float& value : tables.RandomFloatTable) value = float(random() >> 24) / 256;

  constexpr double kScale = 500, kTilt = 0.5;
  const auto floorAt = [](double slopeX) { return 10 / (1 - kTilt * slopeX); };
  ResidentShadow shadow(1000, kScale, true);
  shadow.Look([&](double x, double y) {
    const bool isBar = std::fmod(x * kScale + 1000, 20) < 10 && std::fabs(y) < 0.8;
    return isBar ? 4 : floorAt(x);
  });
  ShadowSettingsRec& settings = shadow.settings;
  settings.fewestSamples = 1;
  settings.mostSamples = uint32_t(positions);
  settings.softness = 2;

  LightRec light;
  light.shadow = &settings;
  lights.first = &light;
  const Point corners[] = {{-5, -5, 7.5}, {5, -5, 12.5}, {5, 5, 12.5}};
  ShdoFacetDepthPlanes(3, corners, false);
  lights = {};

  struct Pixel {
    int32_t column, row;
    Point corners[4];
  };
  std::vector<Pixel> pixels;
  for (int32_t i = 0; i < 1024; ++i) {
    Pixel& at = pixels.emplace_back(Pixel{i % 64, i / 64, {}});
    const int32_t offsets[4][2] = {{0, 0}, {0, -1}, {-1, -1}, {-1, 0}};
    for (int corner = 0; corner < 4; ++corner) {
      const double x = (at.column + offsets[corner][0]) * pixel / kScale + 0.013 * at.row - 0.4;
      const double y = (at.row + offsets[corner][1]) * pixel / kScale + 0.007 * at.row - 0.4;
      const double z = floorAt(x);
      at.corners[corner] = {x * z, y * z, z};
    }
  }
  FacetRec facet;
  ShadingSampleRec sample;
  sample.facet = &facet;
  GroupRec group;
  sample.group = &group;
  sample.flags = (state.range(2) ? kFeaturePlaneShadows : 0u) | (state.range(3) ? kFeatureCastsShadows : 0u);
  for (auto _ : state) {
    for (const Pixel& at : pixels) {
      sample.sampleColumn = at.column;
      sample.sampleRow = at.row;
      std::ranges::copy(at.corners, sample.pixelQuad);
      benchmark::DoNotOptimize(ShdoShadowFraction(sample, settings));
    }
  }
  state.SetItemsProcessed(state.iterations() * int64_t(pixels.size()));
}
// Pixels are in hundredths of a texel; the smallest footprint has an area of 4 texels.
BENCHMARK(FilterShadow)
    ->ArgNames({"positions", "pixel", "plane", "near"})
    ->ArgsProduct({{4, 16, 64}, {50, 150, 300, 600}, {0, 1}, {0, 1}});

}  // namespace
}  // namespace engine
