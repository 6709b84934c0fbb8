#include <benchmark/benchmark.h>

#include <cmath>

#include "engine/raytracing/shadow_rays.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

using namespace engine;

// Towards a point light low above hills of 200 000 triangles, from everywhere on them.
static void CastShadowRays(benchmark::State& state) {
  constexpr int kSide = 316;
  test_support::RayScene scene;
  GroupRec& hills = scene.AddGroup(true);
  std::vector<VertexRec*> vertices;
  for (int i = 0; i < kSide * kSide; ++i) {
    const double x = 20.0 * (i % kSide) / kSide, y = 20.0 * (i / kSide) / kSide;
    vertices.push_back(scene.AddVertex(hills, {x, y, 0.4 * std::sin(x) * std::cos(y)}));
    vertices.back()->At<Vec3>(hills.normalPlace) = {0, 0, 1};
  }
  std::vector<FacetRec*> facets;
  for (int i = 0; i < kSide * (kSide - 1); ++i) {
    if (i % kSide == kSide - 1) continue;
    VertexRec *a = vertices[i], *b = vertices[i + 1], *c = vertices[i + kSide + 1], *d = vertices[i + kSide];
    facets.push_back(&scene.AddFacet(hills, {a, b, c}));
    scene.AddFacet(hills, {a, c, d});
  }
  scene.Prepare();

  LightRec light;
  light.position = {10, 10, 3};
  light.flags = uint32_t(state.range(0));
  light.flags2 = uint32_t(state.range(1));
  light.shadowRange = 100;
  light.inverseShadowRange = 0.01f;
  ShadingSampleRec sample;
  SetSampleDefaults(sample);
  sample.group = &hills;
  sample.material = &hills.material;
  size_t i = 0;
  uint64_t lit = 0;
  for (auto _ : state) {
    sample.facet = facets[i];
    const Point &a = sample.facet->vertex[0]->InSpace(), &b = sample.facet->vertex[2]->InSpace();
    sample.surfacePoint = {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
    AnswerOf(sample, light).color = {1, 1, 1};
    lit += RaytShadowTest(sample, light);
    if (++i == facets.size()) i = 0;
  }
  state.counters["lit"] = double(lit) / double(state.iterations());
  state.counters["rays/s"] = benchmark::Counter(1, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(CastShadowRays)
    ->ArgNames({"flags", "flags2"})
    ->Args({0, 0})
    ->Args({kLightShadowRange, 0})
    ->Args({0, kLightTranslucency});
