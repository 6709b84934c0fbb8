#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>

#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/resident_shadow.h"

namespace engine {
namespace {

enum Light : int64_t { kSphere, kCone, kConeWithShadows, kConeWithShadowsAndNoise, kMissedCone };

// View rays next to each other through a light that shines down on a grating.
void ShowLight(benchmark::State& state) {
  const int64_t kind = state.range(0);
  ResidentShadow shadow(1000, 500, true);
  shadow.Look([](double x, double) { return std::fmod(x + 10, 0.1) < 0.05 ? 4 : 0; });
  // From the camera's axes to those of a light that looks down from 5 above the view's middle.
  Matrix4d toLight;
  toLight[1][1] = toLight[2][2] = 0;
  toLight[1][2] = -1, toLight[2][1] = 1;
  toLight[3][1] = -10, toLight[3][2] = 5;
  shadow.settings.projection = MatrixProduct(toLight, shadow.settings.projection);
  shadow.settings.nearest = -0.25f;

  LightRec light;
  light.position = {0, 5, 10};
  light.direction = {0, 1, 0};
  light.shadow = &shadow.settings;
  if (kind != kSphere) light.flags = kLightSpot;
  light.innerCosine = light.outerCosine = std::sqrt(0.5f);
  light.coneQuadric[0][0] = light.coneQuadric[2][2] = -0.5f;
  light.coneQuadric[1][1] = 0.5f;
  if (kind == kMissedCone) light.position.x = 20;

  InitLatticeNoise(std::malloc, nullptr);
  LightVolumeRec volume;
  volume.outerRadius = 12;
  volume.shadowSteps = 40;
  volume.noise.threshold = volume.noise.amplitude = 1;
  volume.noise.octaves = 3;
  volume.noise.samplesPerUnit = 2;
  FixNoiseTexture(volume.noise);
  if (kind == kConeWithShadows || kind == kConeWithShadowsAndNoise) volume.flags |= kVolumeShadows;
  if (kind == kConeWithShadowsAndNoise) volume.flags |= kVolumeNoise;

  int64_t column = 0, shown = 0;
  for (auto _ : state) {
    float opacity;
    Color3 color;
    const double x = double(column++ % 200 - 100) * 0.002;
    shown += VolumeLightAlongRay(light, volume, VolumeRay::view, opacity, color, {}, {x * 1e100, 0, 1e100});
    benchmark::DoNotOptimize(opacity);
  }
  state.counters["shown"] = double(shown) / double(column);
  FreeLatticeNoise(std::free);
}
BENCHMARK(ShowLight)->DenseRange(kSphere, kMissedCone);

}  // namespace
}  // namespace engine
