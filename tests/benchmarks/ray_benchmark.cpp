#include <benchmark/benchmark.h>

#include "tests/support/ray_mesh.h"

// The same rays into the same triangles, through the engine's tree and through Embree's, one at a time on one
// thread.
namespace {

using test_support::RayMesh;
using Rays = std::vector<RayMesh::Ray>;

Rays CameraRays() { return RayMesh::CameraRays(1000); }
Rays RandomRays() { return RayMesh::RandomRays(1'000'000); }

void Start(engine::RayContextRec& ray, const RayMesh::Ray& way, uint32_t kind) {
  ray.origin = way.origin;
  ray.direction = way.direction;
  ray.length = 1e9;
  ray.kind = kind;
}

bool Nearest(const RayMesh&, const RayMesh::Ray& way) {
  engine::RayContextRec& ray = engine::RaytShadowContext();
  Start(ray, way, engine::kReflectionRay);
  return engine::RaytTraceNearest(ray);
}

bool Shadow(const RayMesh&, const RayMesh::Ray& way) {
  static const engine::LightRec light;
  engine::RayContextRec& ray = engine::RaytShadowContext();
  Start(ray, way, engine::kShadowRay);
  engine::Color3 passing{1, 1, 1};
  return engine::RaytTraceShadow(ray, light, passing);
}

bool EmbreeNearest(const RayMesh& mesh, const RayMesh::Ray& way) {
  return mesh.TraceEmbree(way).hit.geomID != RTC_INVALID_GEOMETRY_ID;
}

bool EmbreeShadow(const RayMesh& mesh, const RayMesh::Ray& way) { return mesh.IsHiddenForEmbree(way); }

void TraceRays(benchmark::State& state, Rays (*makeRays)(),
               bool (*trace)(const RayMesh&, const RayMesh::Ray&)) {
  RayMesh mesh(uint32_t(state.range(0)));
  mesh.scene.Prepare();
  mesh.BuildEmbree();
  const Rays rays = makeRays();
  size_t next = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(trace(mesh, rays[next]));
    if (++next == rays.size()) next = 0;
  }
  state.SetItemsProcessed(state.iterations());
}
void AllSizes(benchmark::internal::Benchmark* rays) { rays->Arg(10'000)->Arg(100'000)->Arg(1'000'000); }
BENCHMARK_CAPTURE(TraceRays, camera, CameraRays, Nearest)->Arg(100'000);
BENCHMARK_CAPTURE(TraceRays, camera_embree, CameraRays, EmbreeNearest)->Arg(100'000);
BENCHMARK_CAPTURE(TraceRays, random, RandomRays, Nearest)->Apply(AllSizes);
BENCHMARK_CAPTURE(TraceRays, random_embree, RandomRays, EmbreeNearest)->Apply(AllSizes);
BENCHMARK_CAPTURE(TraceRays, camera_shadow, CameraRays, Shadow)->Arg(100'000);
BENCHMARK_CAPTURE(TraceRays, camera_shadow_embree, CameraRays, EmbreeShadow)->Arg(100'000);
BENCHMARK_CAPTURE(TraceRays, random_shadow, RandomRays, Shadow)->Apply(AllSizes);
BENCHMARK_CAPTURE(TraceRays, random_shadow_embree, RandomRays, EmbreeShadow)->Apply(AllSizes);

void BuildTree(benchmark::State& state) {
  RayMesh mesh(uint32_t(state.range(0)));
  for (auto _ : state) {
    void* mark = engine::EngineAlloc(1);
    engine::RaytBuildBsp();
    engine::EngineFreeAll(mark);
  }
}
BENCHMARK(BuildTree)->Unit(benchmark::kMillisecond)->Arg(100'000)->Arg(1'000'000);

void BuildTreeEmbree(benchmark::State& state) {
  RayMesh mesh(uint32_t(state.range(0)));
  for (auto _ : state) mesh.BuildEmbree();
}
BENCHMARK(BuildTreeEmbree)->Unit(benchmark::kMillisecond)->Arg(100'000)->Arg(1'000'000);

}  // namespace
