#include <benchmark/benchmark.h>

#include "engine/raytracing/hit_shading.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

using namespace engine;

namespace {

// A ray that has hit a square of coloured glass with smooth normals.
struct GlassHit {
  GlassHit() {
    glass.flags |= kGroupTransparent;
    glass.material.transparency = {1, 0.5f, 0};
    const FacetRec& facet = scene.AddFacet(glass, {{-1, -1, 2}, {1, -1, 2}, {1, 1, 2}, {-1, 1, 2}});
    for (VertexRec* vertex : facet.vertex) vertex->At<Vec3>(glass.normalPlace) = {0, 0.1f, 1};
    eye.group = &glass;
    SetSampleDefaults(eye);
    scene.Prepare();
    BeginRay(ray(), eye, kShaderRay);
    ray().direction = {0.2, 0.1, 4};
    RaytTraceNearest(ray());
  }
  static RayContextRec& ray() { return RaytShadowContext(); }

  test_support::RayScene scene;
  GroupRec& glass = scene.AddGroup(true);
  ShadingSampleRec eye;
};

void ShadeHit(benchmark::State& state) {
  GlassHit hit;
  hit.glass.flags &= ~kGroupTransparent;  // what lies behind has its own price
  LightRec light;
  light.color = {1, 1, 1};
  light.flags2 = 1 << 6;
  lights.first = &light;
  for (auto _ : state) RaytShadeHit(hit.ray());
}
BENCHMARK(ShadeHit);

void FilterShadowHit(benchmark::State& state) {
  GlassHit hit;
  if (state.range(0)) hit.glass.featureFlags |= kFeatureSurfaceTransparency;
  const LightRec light;
  for (auto _ : state) benchmark::DoNotOptimize(RaytFilterShadowHit(hit.ray(), light));
}
BENCHMARK(FilterShadowHit)->ArgName("varies")->Arg(0)->Arg(1);

}  // namespace
