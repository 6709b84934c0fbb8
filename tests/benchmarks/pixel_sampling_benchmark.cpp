#include "engine/output/pixels/pixel_sampling.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rectangles.h"

// From the samples of a frame of 1920 x 1080 to its pixels.
namespace engine {
namespace {

constexpr int32_t kWidth = 1920, kHeight = 1080;

enum Scene : int64_t { kEmpty, kFlat, kShaded, kShadedPixels };

// Shaded discs on an empty ground; most pixels are covered. Each sample has its colour, or each pixel.
uint32_t SampleAt(Scene scene, int32_t x, int32_t y, int32_t side) {
  if (scene == kEmpty) return 0;
  const int32_t radius = 60 * side, size = 128 * side;
  const int32_t dx = x % size - size / 2, dy = y % size - size / 2;
  if (dx * dx + dy * dy > radius * radius) return 0;
  if (scene == kFlat) return 0x2040C0FF;
  if (scene == kShadedPixels) x -= x % side, y -= y % side;
  const uint32_t shade = uint32_t(x * 3 + y * 5) / uint32_t(side) & 127;
  return shade << 8 | shade << 17 | 0x400000FF;
}

struct Frame {
  BandRec band;
  std::vector<uint32_t> source, samples;
  std::vector<uint32_t*> rows;

  Frame(Scene scene, int32_t side) {
    SetRect(band.pixelRect, 0, 0, kWidth, kHeight);
    SetRect(band.sampleRect, 0, 0, (kWidth + 2) * side, (kHeight + 2) * side);
    band.hasSurfaces = true;
    const int32_t stride = band.sampleRect.width + 2;
    source.resize(size_t(stride) * size_t(band.sampleRect.height));
    samples = source;
    for (int32_t y = 0; y < band.sampleRect.height; ++y) {
      uint32_t* row = source.data() + int64_t(y) * stride;
      for (int32_t x = 0; x < band.sampleRect.width; ++x) row[x] = SampleAt(scene, x, y, side);
      rows.push_back(samples.data() + int64_t(y) * stride);
    }
    band.colorRows = rows.data();
  }
};

void SetGamma(double gamma) {
  gammaTables = GammaTables();
  gammaTables.outputGamma = gamma != 1;
  for (uint32_t i = 0; i < 256; ++i) {
    gammaTables.SampleToLinear[i] = uint32_t(std::lround(4080 * std::pow(i / 255.0, gamma)));
  }
  for (uint32_t i = 0; i < 4097; ++i) {
    gammaTables.SampleFromLinear[i] = uint32_t(4080 * std::pow(std::min(i / 4080.0, 1.0), 1 / gamma));
  }
}

// Arguments: scene, samples on a pixel's side, kind of filter, linear light.
void SampleFrame(benchmark::State& state) {
  const auto side = int32_t(state.range(1));
  frame = FrameState();
  frame.settings.raster.samplesPerSide = side;
  frame.settings.raster.antialiasingKind = uint32_t(state.range(2));
  frame.settings.dithering = true;
  SetGamma(state.range(3) ? 2.2 : 1);
  Frame picture(Scene(state.range(0)), side);
  for (auto _ : state) {
    state.PauseTiming();
    picture.samples = picture.source;
    state.ResumeTiming();
    SamplePixels(picture.band, nullptr);
  }
  state.SetItemsProcessed(state.iterations() * int64_t(picture.source.size()));
  gammaTables = GammaTables();
}
BENCHMARK(SampleFrame)
    ->ArgNames({"scene", "side", "filter", "linear"})
    ->ArgsProduct({{kEmpty, kFlat, kShaded, kShadedPixels}, {4}, {0}, {0}})
    ->ArgsProduct({{kShadedPixels}, {4}, {1, 3}, {0}})
    ->ArgsProduct({{kShaded}, {2, 8}, {0}, {0}})
    ->ArgsProduct({{kShaded, kShadedPixels}, {4}, {0, 3}, {1}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
