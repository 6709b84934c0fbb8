#include "engine/output/movies/panorama_warp.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/runtime/color_word.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"

namespace engine {

static int32_t RoundUp(int32_t value, int32_t step) { return (value + step - 1) / step * step; }

PanoramaSize SizeOfPanorama(int32_t viewWidth, int32_t viewHeight, bool hasShortRows) {
  constexpr int32_t kMostColumns = 4092;
  PanoramaSize size = {.rows = RoundUp(4 * viewWidth, 4 * PanoramaSize::kTiles),
                       .columns = RoundUp(RoundToInt(viewHeight * 0.70710677f), 4)};
  if (hasShortRows) size.columns = std::min(size.columns, kMostColumns);
  return size;
}

namespace {

constexpr int32_t kSamples = 4;  // on each side of a pixel

// One edge of a direction: where it meets the strip, and how far apart the cylinder's steps lie there.
struct Edge {
  float column, scale;

  Edge(float angle, int32_t view, int32_t viewWidth)
      : column(float(viewWidth * (view + (std::tan(angle) * 0.5 + 0.5)))),
        scale(float(1 / std::cos(angle))) {}
};

// The mean of samples, each as heavy as it is opaque.
struct WeightedMean {
  uint32_t red = 0, green = 0, blue = 0, weight = 0;

  void Add(ColorARGB color) {
    const uint32_t share = color.alpha == 0 ? 0 : color.alpha + 1u;
    red += share * color.red;
    green += share * color.green;
    blue += share * color.blue;
    weight += share;
  }
  ColorARGB Color() const {
    if (weight < kSamples * kSamples) return {};
    return {uint8_t(std::min(weight / (kSamples * kSamples), 255u)), uint8_t(red / weight),
            uint8_t(green / weight), uint8_t(blue / weight)};
  }
};

void WarpDirection(const ViewStrip& strip, const Edge& previous, const Edge& current, int32_t columns,
                   uint32_t* row) {
  const uint32_t* samples[kSamples];  // the tops of their columns
  float x = previous.column;
  for (const uint32_t*& top : samples) {
    const int32_t column = FloorToInt(x);
    top = strip.pixels + (column + strip.Width()) % strip.Width();
    x += (current.column - previous.column) / kSamples;
  }
  const auto lastRow = float(strip.height - 1);
  const float center = float(strip.height) / 2, half = float(columns) / 2;
  float currentY = center - half * current.scale, previousY = center - half * previous.scale;
  for (int32_t k = 0; k < columns; ++k) {
    WeightedMean mean;
    for (const uint32_t* top : samples) {
      float y = previousY;
      for (int32_t i = 0; i < kSamples; ++i) {
        const auto sampleRow = size_t(std::clamp(y, 0.0f, lastRow));
        mean.Add(ColorOfWord(top[sampleRow * strip.Width()]));
        y += (currentY - previousY) / kSamples;
      }
      currentY += current.scale / kSamples;
      previousY += previous.scale / kSamples;
    }
    row[k] = WordOfColor(mean.Color());
  }
}

}  // namespace

void WarpViews(const ViewStrip& strip, const PanoramaSize& size, uint32_t* panorama) {
  constexpr float kPi = std::numbers::pi_v<float>;
  uint32_t* row = panorama;
  int32_t rowsDone = 0;
  for (int32_t view = 0; view < 4; ++view) {
    float angle = -kPi / 4;
    Edge previous(angle, view, strip.viewWidth);
    for (int32_t i = 0; i < strip.viewWidth; ++i, row += size.columns) {
      angle += kPi / 2 / float(strip.viewWidth);
      const Edge current(angle, view, strip.viewWidth);
      WarpDirection(strip, previous, current, size.columns, row);
      previous = current;
      ++rowsDone;
      if (!WorkStep2(kWarpProgress, uint32_t(int64_t{kWarpProgress} * rowsDone / size.rows), 3)) return;
    }
  }
  // Behind a full turn the picture begins again.
  const uint32_t* first = panorama;
  for (uint32_t* const end = panorama + size_t(size.rows) * size.columns; row < end;) *row++ = *first++;
}

}  // namespace engine
