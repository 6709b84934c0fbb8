#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/maps/images/map_cache.h"
#include "engine/maps/images/map_image_loader.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_coding.h"
#include "engine/runtime/run_state.h"
#include "tests/support/temporary_folder.h"

// Maps in the engine's own format, of 2000 x 2000 texels: half of them in runs of 20, the others alone.
namespace engine {
namespace {

void LoadNativeMap(benchmark::State& state, uint8_t depth, uint8_t alphaBits, PutUnits& put) {
  constexpr uint16_t kSize = 2000;
  const test_support::TemporaryFolder folder;
  InitHeaps(1 << 30);
  AnioSetEngineFolder((folder / "Pellix").c_str());
  FileSpec* file;
  AnioSpecFromPath((folder / "map.img").c_str(), &file);
  BfioCreateWrite(file);
  BfioWriteShort(file, 5);
  BfioWriteLong(file, 1);
  BfioWriteZeros(file, 12);
  for (const uint8_t byte : {depth, uint8_t(depth <= 8)}) BfioWriteByte(file, byte);
  for (const uint16_t edge : {uint16_t(0), uint16_t(0), kSize, kSize}) BfioWriteShort(file, edge);
  for (const uint8_t byte : {uint8_t(1), alphaBits}) BfioWriteByte(file, byte);
  BfioWriteLong(file, 0);
  BfioWriteShort(file, depth <= 8 ? 1 << depth : 0);
  BfioWriteShort(file, 0);
  BfioWriteZeros(file, depth <= 8 ? 3 << depth : 0);
  for (int32_t i = 0; i < kSize * kSize; i += 40) {
    put(file, uint32_t(i) * 2654435761u | 255, 20);
    for (int32_t j = 0; j < 20; ++j) put(file, uint32_t(i + j) * 2246822519u | 255, 1);
  }
  put(file, 0, 0);
  BfioCloseWrite(file);

  CacbInit();
  AnioOpenCacheFile(nullptr, &run.settings.cachePageFile);
  CacbLoadPageFile();
  CacbSetFrameBudget();
  for (auto _ : state) {
    CachedMapRec map;
    MapImageRec image;
    image.cachedMap = &map;
    image.faceCount = map.faceCount = 1;
    AnioSpecFromPath((folder / "map.img").c_str(), &image.imageFile);  // the map frees it
    if (!TrtnFillMapImage(image) || errors.AbortFlag) return state.SkipWithError("the map is refused");
    CacbFlushAll();
  }
  AnioResetFolders();
  FreeAllHeaps();
  run = RunState();
}

BENCHMARK_CAPTURE(LoadNativeMap, 8 bits, 8, 0, PutRun8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadNativeMap, 16 bits, 16, 0, PutRun16)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadNativeMap, 24 bits, 24, 0, PutRun24)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadNativeMap, 32 bits, 24, 8, PutRun32)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
