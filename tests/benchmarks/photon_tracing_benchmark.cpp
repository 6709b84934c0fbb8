#include <benchmark/benchmark.h>

#include "tests/engine/lighting/photons/photon_scene.h"

using namespace engine;

namespace {

// A white room with a lamp in the middle.
struct Room : PhotonScene {
  Room() {
    AddBox(scene.AddGroup(), 2);
    settings.count = 1'000'000;
    settings.mostBounces = 5;
    settings.survival = 0.65f;
  }
  void TestBody() override {}
  using PhotonScene::Emit;
};

}  // namespace

static void SendPhotons(benchmark::State& state) {
  Room room;
  for (auto _ : state) room.Emit();
  state.SetItemsProcessed(state.iterations() * 1'000'000);
}
BENCHMARK(SendPhotons)->Unit(benchmark::kMillisecond);
