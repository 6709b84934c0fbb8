#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_coding.h"

namespace engine {
namespace {

// Units of which so many are alike on average.
void CodeUnits(benchmark::State& state, PutUnits& put, int32_t unitSize, int32_t runLength) {
  InitHeaps(0);
  std::mt19937 random(1);
  std::vector<uint32_t> units(1 << 20);
  uint32_t unit = 0;
  for (uint32_t& next : units) next = unit = random() % runLength == 0 ? uint32_t(random()) : unit;
  if (unitSize < 3) {
    for (uint32_t& next : units) next &= (1u << 8 * unitSize) - 1;
  }
  FileSpec* file;
  const std::string path =
      std::filesystem::temp_directory_path() / ("pellix-runs-" + std::to_string(getpid()));
  AnioSpecFromPath(path.c_str(), &file);
  BfioCreateWrite(file);
  for (auto _ : state) {
    BfioSeekWrite(file, 0);
    PutInRuns(file, put, int32_t(units.size()), [&](int32_t i) { return units[i]; });
    put(file, 0, 0);
  }
  state.SetBytesProcessed(state.iterations() * int64_t(units.size()) * unitSize);
  BfioCloseWrite(file);
  AnioDelete(file);
  FreeAllHeaps();
}

BENCHMARK_CAPTURE(CodeUnits, noise8, PutRun8, 1, 1);
BENCHMARK_CAPTURE(CodeUnits, noise24, PutRun24, 3, 1);
BENCHMARK_CAPTURE(CodeUnits, noise32, PutRun32, 4, 1);
BENCHMARK_CAPTURE(CodeUnits, noisePackBits8, PutPackBits8, 1, 1);
BENCHMARK_CAPTURE(CodeUnits, noisePackBits16, PutPackBits16, 2, 1);
BENCHMARK_CAPTURE(CodeUnits, runs8, PutRun8, 1, 20);
BENCHMARK_CAPTURE(CodeUnits, runs24, PutRun24, 3, 20);
BENCHMARK_CAPTURE(CodeUnits, runs32, PutRun32, 4, 20);
BENCHMARK_CAPTURE(CodeUnits, runsPackBits8, PutPackBits8, 1, 20);

}  // namespace
}  // namespace engine
