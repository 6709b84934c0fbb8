#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "engine/output/commands/frame_effects.h"
#include "engine/output/output_image.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "tests/support/temporary_folder.h"

// Ten frames of 640 x 360 with a lit ball in front of a sky that changes its colours.
namespace engine {
namespace {

constexpr int32_t kWidth = 640, kHeight = 360, kFrames = 10;

uint32_t Pixel(int32_t x, int32_t y, int32_t frameNumber) {
  const double dx = (x - 250 - frameNumber * 9) / 140.0, dy = (y - 180) / 140.0,
               depth = 1 - dx * dx - dy * dy;
  const double light = depth > 0 ? std::sqrt(depth) : 0;
  if (depth > 0) return WordOfColor({255, uint8_t(250 * light), uint8_t(170 * light), uint8_t(60 + x % 16)});
  return WordOfColor({255, uint8_t(y / 2), uint8_t(90 + y / 4 + frameNumber), uint8_t(250 - x / 8)});
}

void ConvertSequence(benchmark::State& state, uint32_t colorType) {
  const test_support::TemporaryFolder folder;
  InitHeaps(0);
  frame = FrameState();
  frame.settings.bitsPerPixel = 24;
  SetRect(frame.settings.raster.imageRect, 0, 0, kWidth, kHeight);
  FileSpec* file;
  AnioSpecFromPath((folder / "frames").c_str(), &file);
  for (int32_t i = 0; i < kFrames; ++i) {
    std::vector<uint32_t> pixels(kWidth * kHeight);
    std::vector<uint32_t*> rows;
    for (int32_t place = 0; place < kWidth * kHeight; ++place) {
      pixels[place] = Pixel(place % kWidth, place / kWidth, i);
      if (place % kWidth == 0) rows.push_back(&pixels[place]);
    }
    OpenOutputImage(file);
    WriteOutputRows(file, rows.data(), frame.settings.raster.imageRect, true, false);
    CloseOutputImage(file);
  }
  const std::string frames = folder.Read("frames");
  frame.settings.colorType = colorType;
  for (auto _ : state) {
    state.PauseTiming();
    folder.Write("frames", frames);
    state.ResumeTiming();
    CvtiConvertSequence(file);
    if (errors.AbortFlag) return state.SkipWithError("the frames are refused");
  }
  FreeAllHeaps();
  frame = FrameState();
}

BENCHMARK_CAPTURE(ConvertSequence, plain, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ConvertSequence, dithered, 2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
