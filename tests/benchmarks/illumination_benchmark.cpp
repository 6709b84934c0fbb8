#include <benchmark/benchmark.h>

#include "tests/engine/shading/lit_surface.h"

// A glossy surface under three spots that fall off with the distance.
static void IlluminateSamples(benchmark::State& state) {
  using namespace engine;
  LitSurface surface;
  surface.material.specularExponent = 60;
  surface.sample.flags = kFeatureSpecular | kFeatureAmbientScaled;
  for (int i = 0; i < 3; ++i) {
    LightRec& light = surface.AddLight(i - 1, 1, 5);
    light.flags = kLightSpot | kLightRange;
    light.direction = {0, 0, -1};
    light.innerCosine = 0.9f;
    light.outerCosine = 0.5f;
    light.range = 20;
  }
  for (auto _ : state) benchmark::DoNotOptimize(surface.Illuminated());
}
BENCHMARK(IlluminateSamples);
