#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <vector>

#include "engine/output/output_image.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/shading/effect_rows.h"

// A frame of video in which a ball hangs before live pictures that lie flat or wave.
namespace engine {
namespace {

constexpr int32_t kWidth = 720, kHeight = 576;

uint32_t Pixel(int32_t x, int32_t y) {
  const double dx = (x - 360) / 200.0, dy = (y - 288) / 200.0, depth = 1 - dx * dx - dy * dy;
  if (depth <= 0) return 0;
  const auto light = [=](double strength) { return uint8_t(strength * std::sqrt(depth) * 250); };
  return WordOfColor({255, light(1), light(0.7), light(0.4)});
}

WarpCell Cell(int32_t x, int32_t y, int layer) {
  const float wave = layer == 1 ? 10 * std::sin(float(x) / 30) : 0;
  return {{0.9f, {0.9f, 0.8f, 0.7f}}, 0.87f * float(x) + 0.1f * float(y) + wave, float(y) - 0.03f * float(x)};
}

// The argument is the effect's type; colours take the place of the masks when it has them.
void WriteEffect(benchmark::State& state) {
  InitHeaps(0);
  frame = FrameState();
  run = RunState();
  run.effects.effectType = uint32_t(state.range(0));
  run.effects.coloredMasks = state.range(1);
  run.animation.effectFrameTableSize = 1;
  frame.settings.effectOutput = true;
  SetRect(frame.settings.raster.imageRect, 0, 0, kWidth, kHeight);

  std::vector<uint32_t> picture(kWidth * kHeight);
  std::vector<WarpCell> cells[3];
  std::vector<WarpCell*> cellRows[3];
  std::vector<float> keys(kWidth * kHeight, 0.5f);
  std::vector<float*> keyRows;
  std::vector<uint32_t*> rows;
  for (int32_t i = 0; i < kWidth * kHeight; ++i) picture[i] = Pixel(i % kWidth, i / kWidth);
  for (int layer = 0; layer < 3; ++layer) {
    for (int32_t i = 0; i < kWidth * kHeight; ++i) {
      cells[layer].push_back(Cell(i % kWidth, i / kWidth, layer));
    }
  }
  for (int32_t y = 0; y < kHeight; ++y) {
    rows.push_back(&picture[y * kWidth]);
    keyRows.push_back(&keys[y * kWidth]);
    for (int layer = 0; layer < 3; ++layer) cellRows[layer].push_back(&cells[layer][y * kWidth]);
  }
  effectRows = EffectRows();
  effectRows.keys = keyRows.data();
  for (int layer = 0; layer < 3; ++layer) effectRows.warps[layer] = cellRows[layer].data();

  FileSpec* file;
  const std::string path =
      std::filesystem::temp_directory_path() / ("pellix-effect-" + std::to_string(getpid()));
  AnioSpecFromPath(path.c_str(), &file);
  for (auto _ : state) {
    AnioDelete(file);
    OpenOutputImage(file);
    WriteOutputRows(file, rows.data(), frame.settings.raster.imageRect, true, true);
    CloseOutputImage(file);
  }
  state.counters["bytes"] = double(std::filesystem::file_size(path));
  AnioDelete(file);
  FreeAllHeaps();
  effectRows = EffectRows();
  run = RunState();
  frame = FrameState();
}

BENCHMARK(WriteEffect)->ArgsProduct({{0, 1, 2, 3, 4, 5, 6, 7, 8, 11}, {0, 1}})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
