#include "engine/plugins/host_services.h"

#include <benchmark/benchmark.h>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/group_lifecycle.h"

// A plug-in that adds a million vertices and as many triangles: a strip, or all vertices first.
namespace {

using namespace plugin_protocol;
using namespace engine;

constexpr uint32_t kCount = 1'000'000;

void AddGeometry(benchmark::State& state) {
  const bool isStrip = state.range(0) != 0;
  ResetErrorState();
  InitHeaps(uint64_t{4} << 30);
  for (auto _ : state) {
    PluginCallRec call(*GrprNewGroup(-1, nullptr, true));
    AddVertexBlock vertex;
    plugin_protocol::AddFacetBlock facet;
    vertex.hostReference = facet.hostReference = &call;
    facet.vertexCount = 3;
    const auto addVertex = [&](uint32_t i) {
      vertex.position[0] = i;
      HostDispatch(Code("ADDV"), sizeof vertex, &vertex);
    };
    const auto addFacet = [&](uint32_t i) {
      for (uint32_t corner = 0; corner < 3; ++corner) facet.vertices[corner] = i + corner - 1;
      HostDispatch(Code("ADDF"), sizeof facet, &facet);
    };
    for (uint32_t i = 0; i < kCount; ++i) {
      addVertex(i);
      if (isStrip && i >= 2) addFacet(i);
    }
    for (uint32_t i = 2; i < kCount && !isStrip; ++i) addFacet(i);
    if (call.plugin->facets.count != kCount - 2) state.SkipWithError("facets are missing");
    GrprUnlinkGroup(call.plugin);
    ResetFacetTable();
  }
  FreeAllHeaps();
}
BENCHMARK(AddGeometry)->ArgName("strip")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
