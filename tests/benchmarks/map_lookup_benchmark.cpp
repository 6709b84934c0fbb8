#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "engine/maps/texels/box_filter.h"
#include "engine/maps/texels/clip_coverage.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/shared_tables.h"
#include "tests/support/resident_map.h"

// Filtered lookups in a map of 1000 x 1000 texels, along the rows of samples of a surface that is turned
// against the map. A repeated map is seen five times in each direction.
namespace engine {
namespace {

constexpr int32_t kMapSize = 1000, kSamplesPerRow = 64;

struct Lookups {
  ResidentMap map;
  std::vector<MapFootprint> footprints;
  std::vector<AlphaColor> palette = std::vector<AlphaColor>(256);
  ToneCurveRec toneCurve;

  Lookups(uint32_t depthCode, float width, float height, bool repeats) : map(depthCode, kMapSize, kMapSize) {
    BuildByteFractionTable();
    std::ranges::copy(tables.ByteFractionTable, gammaTables.mapDecode);
    std::mt19937 random(1);
    for (float& value : tables.RandomFloatTable) value = float(random() >> 24) / 256;
    for (AlphaColor& entry : palette) entry = {1, {float(random() % 100), 2, 3}};
    toneCurve.maximum = 1000;
    if (IsFloatDepth(depthCode)) map.image.toneCurve = &toneCurve;
    map.image.palettes[0] = palette.data();
    if (repeats) map.image.wrapX = map.image.wrapY = MapWrap::repeat;
    for (int32_t y = 0; y < kMapSize; ++y) {
      for (int32_t x = 0; x < kMapSize; ++x) {
        for (uint32_t i = 0; i < BytesPerPixel(depthCode); ++i) {
          map.Texel(x, y)[i] = uint8_t(random()) & (IsFloatDepth(depthCode) ? 0x3B : 0xFF);
          if (depthCode == 34 && i == 3) map.Texel(x, y)[i] = uint8_t(124 + random() % 8);
        }
      }
    }
    const float periods = repeats ? 5 : 1;
    const auto within = [=](float place) {
      return (std::fmod(place, periods) - int(periods / 2)) * kMapSize;
    };
    for (int row = 0; row < 64; ++row) {
      const float x = float(random() % 5000) / 1000, y = float(random() % 5000) / 1000;
      for (int i = 0; i < kSamplesPerRow; ++i) {
        footprints.push_back({within(x + 0.8f * width * float(i) / kMapSize),
                              within(y + 0.3f * height * float(i) / kMapSize), width, height});
      }
    }
  }

  template <class Lookup>
  void Run(benchmark::State& state, Lookup lookup) {
    for (auto _ : state) {
      for (const MapFootprint& footprint : footprints) {
        AlphaColor result = lookup(map.image, footprint);
        benchmark::DoNotOptimize(result);
      }
    }
    state.SetItemsProcessed(state.iterations() * int64_t(footprints.size()));
  }
};

// Sides of the footprints in tenths of a texel. The last one is averaged from random samples.
const std::vector<std::vector<int64_t>> kSides = {{5, 5}, {20, 20}, {50, 50}, {75, 50}, {200, 200}};

void FilterDepth(benchmark::State& state) {
  Lookups lookups(uint32_t(state.range(0)), float(state.range(1)) / 10, float(state.range(2)) / 10,
                  state.range(3));
  lookups.Run(state, [](const MapImageRec& image, const MapFootprint& footprint) {
    return FilterMapColor(image, footprint, 1);
  });
}
BENCHMARK(FilterDepth)
    ->ArgNames({"depth", "width", "height", "repeats"})
    ->Apply([](benchmark::internal::Benchmark* benchmark) {
      for (const int64_t depth : {8, 16, 32, 33, 34, 48, 49, 64, 65}) {
        for (const auto& sides : kSides) {
          for (const int64_t repeats : {0, 1}) benchmark->Args({depth, sides[0], sides[1], repeats});
        }
      }
    });

enum Kind : int64_t { kAlpha, kArgb, kPremultiplied, kUnmatted, kInverted, kCoverage, kClip, kSmoothClip };

// The other lookups, in maps of 32 bits.
void FilterKind(benchmark::State& state) {
  Lookups lookups(32, float(state.range(1)) / 10, float(state.range(2)) / 10, false);
  const auto kind = Kind(state.range(0));
  lookups.map.image.invertAny = lookups.map.image.invertColor = kind == kInverted;
  lookups.map.image.smoothClip = kind == kSmoothClip;
  lookups.Run(state, [kind](const MapImageRec& image, const MapFootprint& footprint) {
    AlphaColor result;
    float coverage = 1;
    switch (kind) {
      case kAlpha:
        FilterMapAlpha(image, footprint, result.alpha, coverage);
        break;
      case kArgb:
        FilterMapARGB(image, footprint, result, coverage);
        break;
      case kPremultiplied:
        return FilterMapPremultiplied(image, footprint, 1);
      case kUnmatted:
        MapBoxFilter(image, footprint, result);
        break;
      case kInverted:
        return FilterMapColor(image, footprint, 1);
      case kCoverage:
        result.alpha = MapFootprintCoverage(image, footprint, 1);
        break;
      case kClip:
      case kSmoothClip:
        MapAlphaClipCoverage(image, footprint, 0.5f, result.alpha);
    }
    return result;
  });
}
BENCHMARK(FilterKind)
    ->ArgNames({"kind", "width", "height"})
    ->Apply([](benchmark::internal::Benchmark* benchmark) {
      for (int64_t kind = kAlpha; kind <= kSmoothClip; ++kind) {
        for (const auto& sides : kSides) benchmark->Args({kind, sides[0], sides[1]});
      }
    });

// Texels of 16 bits in a frame with gamma.
void FilterWithGamma(benchmark::State& state) {
  Lookups lookups(uint32_t(state.range(0)), 2, 2, false);
  gammaTables.mapGamma = true;
  gammaTables.logarithmScale = float(2.2 / std::log(10));
  lookups.Run(state, [](const MapImageRec& image, const MapFootprint& footprint) {
    return FilterMapColor(image, footprint, 1);
  });
  gammaTables = GammaTables();
}
BENCHMARK(FilterWithGamma)->ArgName("depth")->Arg(32)->Arg(64);

}  // namespace
}  // namespace engine
