#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <string>
#include <vector>

#include "engine/output/output_image.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/rectangles.h"

// A frame of 1920 x 1080 with flat ground, soft shading with its noise, and a rough texture.
namespace engine {
namespace {

constexpr int32_t kWidth = 1920, kHeight = 1080, kBandHeight = 100;

uint32_t Pixel(int32_t x, int32_t y) {
  const double dx = (x - 700) / 400.0, dy = (y - 540) / 400.0, depth = 1 - dx * dx - dy * dy;
  const uint32_t noise = RandomNumbers().Draw(4);
  if (depth > 0) {
    const auto light = [=](double strength) {
      return uint8_t((uint32_t(strength * std::sqrt(depth) * 4000) + noise) >> 4);
    };
    return WordOfColor({255, light(1), light(0.7), light(0.4)});
  }
  if (x < 1300) return 0;
  return WordOfColor({255, uint8_t(100 + noise), uint8_t(80 + noise * 2), uint8_t(60 + noise / 2)});
}

void WriteFrame(benchmark::State& state, uint32_t depth, bool FrameSettings::*format) {
  InitHeaps(0);
  frame = FrameState();
  frame.settings.bitsPerPixel = depth;
  if (format) frame.settings.*format = true;
  SetRect(frame.settings.raster.imageRect, 0, 0, kWidth, kHeight);
  std::vector<uint32_t> picture(kWidth * kHeight);
  for (int32_t i = 0; i < kWidth * kHeight; ++i) picture[i] = Pixel(i % kWidth, i / kWidth);
  FileSpec* file;
  const std::string path =
      std::filesystem::temp_directory_path() / ("pellix-picture-" + std::to_string(getpid()));
  AnioSpecFromPath(path.c_str(), &file);

  int64_t size = 0;
  for (auto _ : state) {
    state.PauseTiming();
    AnioDelete(file);
    std::vector<uint32_t> pixels = picture;
    std::vector<uint32_t*> rows;
    for (int32_t y = 0; y < kHeight; ++y) rows.push_back(&pixels[y * kWidth]);
    state.ResumeTiming();
    OpenOutputImage(file);
    for (int32_t top = 0; top < kHeight; top += kBandHeight) {
      Rect band;
      SetRect(band, 0, top, kWidth, std::min(top + kBandHeight, kHeight));
      WriteOutputRows(file, &rows[top], band, true, true);
    }
    CloseOutputImage(file);
    state.PauseTiming();
    size = AnioGetFileLength(file);
    state.ResumeTiming();
  }
  state.counters["bytes"] = double(size);
  AnioDelete(file);
  FreeAllHeaps();
}

constexpr auto kMovie = &FrameSettings::movieOutput, kPict = &FrameSettings::pictOutput,
               kPng = &FrameSettings::pngOutput;
BENCHMARK_CAPTURE(WriteFrame, native8, 8, nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, native16, 16, nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, native24, 24, nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, native32, 32, nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, movie8, 8, kMovie)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, movie16, 16, kMovie)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, movie24, 24, kMovie)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, movie32, 32, kMovie)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, pict8, 8, kPict)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, pict16, 16, kPict)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, pict24, 24, kPict)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, pict32, 32, kPict)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, png24, 24, kPng)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteFrame, png32, 32, kPng)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
