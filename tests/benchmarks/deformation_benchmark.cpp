#include <benchmark/benchmark.h>

#include "engine/runtime/heaps.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/deformations/deformation.h"
#include "tests/support/sample_deformations.h"

// A million vertices through each kind of deformer and skin, with the decoding of the block.
namespace {

constexpr uint32_t kVertexCount = 1'000'000;

std::vector<engine::Point> GridPoints() {
  std::vector<engine::Point> points(kVertexCount);
  for (uint32_t i = 0; i < kVertexCount; ++i) {
    points[i] = {i % 100 / 99.0, i / 100 % 100 / 99.0, i / 10000 / 99.0};
  }
  return points;
}

void Deform(benchmark::State& state, const scene_writer::Deformation& stored, bool hasNormals) {
  engine::InitHeaps(uint64_t{1} << 32);
  engine::InitLatticeNoise(engine::CacheAlloc, nullptr);
  const std::string bytes = StoredDeformation(stored);
  auto* block = static_cast<engine::DeformationBlock*>(engine::EngineAlloc(bytes.size()));
  bytes.copy(reinterpret_cast<char*>(block), bytes.size());
  const std::vector<engine::Point> grid = GridPoints();
  for (auto _ : state) {
    state.PauseTiming();
    std::vector<engine::Point> points = grid, normals(hasNormals ? kVertexCount : 0, {0, 0.6, 0.8});
    state.ResumeTiming();
    engine::Deformation deformation(block);
    if (ApplyDeformations(deformation, 0, points, normals)) state.SkipWithError("the block is damaged");
  }
  state.SetItemsProcessed(state.iterations() * kVertexCount);
  engine::FreeLatticeNoise(nullptr);
  engine::FreeAllHeaps();
}

const bool registered = [] {
  for (const auto& [name, deformation] : test_support::EveryDeformation(kVertexCount)) {
    for (const bool hasNormals : {false, true}) {
      benchmark::RegisterBenchmark(("Deform/" + name + (hasNormals ? "/normals" : "")).c_str(), Deform,
                                   deformation, hasNormals)
          ->Unit(benchmark::kMillisecond);
    }
  }
  return true;
}();

}  // namespace
