#include <benchmark/benchmark.h>

#include "engine/lighting/indirect_light/light_gathering.h"
#include "engine/lighting/light_preparation.h"
#include "tests/support/ray_mesh.h"

using namespace engine;

namespace {

// A place on the wrinkled ball, above which half of the sky is open, or one that looks at the ball from
// inside. The time is that of one of 100 rays.
void Gather(benchmark::State& state) {
  const bool looksInside = state.range(0), hasLamp = state.range(2);
  test_support::RayMesh mesh;
  LightRec lamp;
  lamp.color = {1, 1, 1};
  lamp.position = {0, 0, 10};
  lamp.flags2 = 1 << 6;
  lamp.flags = kLightRayTracedShadows;
  if (hasLamp) lights.first = &lamp;
  ShdwBuildLightList();
  mesh.scene.Prepare();
  gi = GiState();
  gi.settings.directions = 100;
  gi.settings.coneAngle = 170;
  gi.settings.isSurrounded = 1;
  gi.settings.surroundings = GiSettings::plain;
  gi.settings.surroundingsIntensity = 1;
  gi.settings.plainColor = {1, 1, 1};
  gi.settings.bounces = int32_t(state.range(1));
  GillBuildDirections();

  size_t next = 0;
  for (auto _ : state) {
    FacetRec& facet = *mesh.facets[next = (next + 7919) % mesh.facets.size()];
    GiSpot spot;
    spot.facet = &facet;
    const Point &a = facet.vertex[0]->InSpace(), &b = facet.vertex[1]->InSpace(),
                &c = facet.vertex[2]->InSpace();
    spot.position = {(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3, (a.z + b.z + c.z) / 3};
    Point outwards = Difference(spot.position, {0, 0, 10});
    const Point normal{facet.plane[0], facet.plane[1], facet.plane[2]};
    const double side = (PointDot(outwards, normal) > 0) != looksInside ? 1 : -1;
    PointScale(outwards, normal, side);
    Vec3FromPoint(spot.normal, outwards);
    benchmark::DoNotOptimize(GillLookAround(spot));
  }
  state.counters["rays"] = benchmark::Counter(double(state.iterations()) * giGathering.directions.Count(),
                                              benchmark::Counter::kIsRate);
  gi = GiState();
  giGathering = GiGathering();
}
BENCHMARK(Gather)->ArgNames({"inside", "bounces", "lamp"})->ArgsProduct({{0, 1}, {0, 1, 2}, {0, 1}});

}  // namespace
