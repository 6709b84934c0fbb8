#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <cmath>
#include <numbers>

#include "engine/plugins/protocol/service_protocol.h"
#include "examples/plugin_host/curvane_parameters.h"
#include "tests/plugins/stand_in_host.h"

// Curvane's built-in formula on 200 x 200 steps, beside the same points in a bare loop.
namespace {

using namespace plugin_protocol;

const plugin_host::Formula kStarfish{"Starfish",
                                     {{"n1", 0.6}, {"n2", 1.7}, {"n3", 1.7}, {"m", 5}, {"a", 1}, {"b", 1}},
                                     {"built_in = SuperFormula"}};

// Takes no time, so that the plug-in's own is left.
constexpr ExpressionServer kIdleServer{
    .open = [](ExprServerConnection* connection) { connection->state = kConnectionIsOpen; },
    .close = [](ExprServerConnection*) {},
    .compile = [](ExprServerConnection*, const char*) { return 1u; },
    .releaseStatement = [](ExprServerConnection*, uint32_t) {},
    .createContext = [](ExprServerConnection*) { return 1u; },
    .releaseContext = [](ExprServerConnection*, uint32_t) {},
    .declareVariable = [](ExprServerConnection*, uint32_t, const char*, uint32_t,
                          const double*) { return 1u; },
    .releaseVariable = [](ExprServerConnection*, uint32_t) {},
    .readVariable = [](ExprServerConnection*, uint32_t, uint32_t*, double* value) { *value = 0; },
    .execute = [](ExprServerConnection*, uint32_t, uint32_t) { return 0; },
};

void Curvane(benchmark::State& state) {
  void* const library = dlopen(PROGRAM_FOLDER "/Zq Sockets/Curvane.plm", RTLD_NOW);
  if (!library) return state.SkipWithError(dlerror());
  test_support::StandInHost host(reinterpret_cast<PluginMain>(dlsym(library, "main")));
  host.SetParameters(plugin_host::CurvaneParameters(kStarfish));
  host.Call("INIT");
  ServiceRecord server{.owner = kExpressionServerOwner,
                       .role = kExpressionServerRole,
                       .interface = kExpressionInterface,
                       .entry = [](int32_t function, uint32_t*) {
                         return reinterpret_cast<void* const*>(&kIdleServer)[function];
                       }};
  FindServicesRecord services;
  services.areComplete = 1;
  services.services = &server;
  host.Call("PINF", services);
  host.SetMatrices();
  for (auto _ : state) {
    host.built.vertices.clear();
    host.built.facets.clear();
    host.requests.clear();
    if (host.Generate() != kDone || host.built.facets.size() != 40000) state.SkipWithError("no surface");
  }
  host.Call("FINI");
}
BENCHMARK(Curvane)->Unit(benchmark::kMillisecond);

void BareLoop(benchmark::State& state) {
  double values[6];
  for (int i = 0; i < 6; ++i) values[i] = kStarfish.parameters[i].second;
  benchmark::DoNotOptimize(values);
  const auto [n1, n2, n3, m, a, b] = values;
  const auto radiusAt = [=](double angle) {
    return std::pow(std::pow(std::abs(std::cos(m * angle / 4) / a), n2) +
                        std::pow(std::abs(std::sin(m * angle / 4) / b), n3),
                    -1 / n1);
  };
  const auto angleAt = [](double step) { return (step / 100 - 1) * std::numbers::pi; };
  for (auto _ : state) {
    for (int i = 0; i <= 200; ++i) {
      for (int j = 0; j <= 200; ++j) {
        for (const auto& [di, dj] : {std::pair{0.0, 0.0}, {0.005, 0.0}, {0.0, 0.005}}) {
          const double t1 = angleAt(i + di), t2 = angleAt(j + dj), r1 = radiusAt(t1), r2 = radiusAt(t2);
          double point[3] = {std::cos(t1) * r1 * r2 * std::cos(t2), std::sin(t1) * r1 * r2 * std::cos(t2),
                             std::sin(t2) * r2};
          benchmark::DoNotOptimize(point);
        }
      }
    }
  }
}
BENCHMARK(BareLoop)->Unit(benchmark::kMillisecond);

}  // namespace
