#include "engine/scene/geometry_file.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/group_lifecycle.h"

// A group with a million vertices and a million triangles, from a file in the system's cache.
namespace {

constexpr uint32_t kCount = 1'000'000;

// The control file's records of the group, and its form, share a file.
constexpr uint32_t kFormOffset = 12;

std::string GroupFile() {
  constexpr uint32_t kFacetSize = 18, kIndexSize = 3;
  ByteWriter form;
  form.Add(FourCC("GINF"), 0, 0);
  form.Add(FourCC("FORM"), 4 + 8 + 12 * kCount + 8 + kFacetSize * kCount, FourCC("GRUP"));
  form.Add(FourCC("CORD"), 12 * kCount);
  for (uint32_t i = 0; i < kCount; ++i) form.Add(float(i % 1000), float(i / 1000), 5.f);
  form.Add(FourCC("ELEM"), kFacetSize * kCount);
  for (uint32_t i = 0; i < kCount; ++i) {
    form.Add(uint16_t(0), 0);
    for (const uint32_t index : {i % kCount + 1, (i + 1) % kCount + 1, (i + 1000) % kCount + 1, 0u}) {
      for (int byte = kIndexSize - 1; byte >= 0; --byte) form.Add(uint8_t(index >> 8 * byte));
    }
  }
  return form.Content();
}

void ReadGeometryFile(benchmark::State& state) {
  const std::string path =
      std::filesystem::temp_directory_path() / ("pellix-group-" + std::to_string(getpid()));
  std::ofstream(path, std::ios::binary) << GroupFile();

  engine::ResetErrorState();
  engine::InitHeaps(uint64_t{4} << 30);
  engine::run.settings.groupCulling = false;
  engine::frame.globalIllumination = true;  // puts off the surfaces
  engine::FileSpec* file;
  engine::AnioSpecFromPath(path.c_str(), &engine::control.file);
  engine::AnioSpecFromPath(path.c_str(), &file);
  engine::BfioOpenRead(engine::control.file);
  for (auto _ : state) {
    engine::BfioSeek(engine::control.file, 0);
    engine::BfioOpenRead(file);
    engine::RfacReadGeometryFile(file, 0, kFormOffset);
    engine::BfioCloseRead(file);
    if (!engine::groups.last || engine::groups.last->facets.count != kCount) {
      state.SkipWithError("the group was not read");
      break;
    }
    state.PauseTiming();
    engine::GrprUnlinkGroup(engine::groups.last);
    engine::ResetFacetTable();
    state.ResumeTiming();
  }
  engine::FreeAllHeaps();
  engine::ResetErrorState();
  engine::run = {};
  engine::frame = {};
  engine::control = {};
  std::filesystem::remove(path);
}
BENCHMARK(ReadGeometryFile)->Unit(benchmark::kMillisecond);

}  // namespace
