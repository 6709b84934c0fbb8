#include "engine/output/blur/glow_spread.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"

namespace engine {

// ---- The kernel ----

std::vector<uint8_t> MakeGlowKernel(float size, int32_t farthest) {
  const double end = std::max(std::abs(double(size)) + 1, 2.0);  // where 1 of 255 is left
  const double logarithm = std::log(1 / 255.0);
  const double sigma = std::sqrt(-(end * end / (2 * logarithm)));
  const double falloff = 2 * sigma * sigma;
  const double reach = std::ceil(std::sqrt(-(falloff * logarithm)));
  std::vector<uint8_t> kernel(size_t(std::min(reach, double(farthest))) + 1);
  for (size_t i = 0; i < kernel.size(); ++i) {
    kernel[i] = uint8_t(255 * std::exp(-(double(i) * double(i)) / falloff));
  }
  return kernel;
}

// ---- Memory ----

constexpr int32_t kBlock = 32;  // columns that are summed at once

static uint64_t DivisorScale(float intensity) {
  constexpr double kMost = 1 << 30;
  return uint64_t(std::lround(std::min(4096 / std::sqrt(double(intensity)), kMost)));
}

GlowSpread::GlowSpread(int32_t width, int32_t height, float size, float intensity)
    : width(width),
      height(height),
      shines(intensity > 0),
      divisorScale(shines ? DivisorScale(intensity) : 0),
      kernel(MakeGlowKernel(size, std::max(width, height) - 1)),
      reach(int32_t(kernel.size()) - 1),
      planeSize((width + kBlock - 1) / kBlock * kBlock),
      ringSize(std::min(2 * reach + 1, height)),
      isLit(size_t(ringSize)),
      middle(3 * (size_t(planeSize) + 2 * size_t(reach))),
      sums(3 * size_t(planeSize)) {
  uint64_t sum = 0;
  for (const uint8_t weight : kernel) kernelSums.push_back(sum += weight);
  for (int32_t x = 0; x < width; ++x) columnDivisors.push_back(Divisor(x, width));
  for (int32_t i = -reach; i <= reach; ++i) columnTaps.push_back(TapAt(i, i));

  const uint64_t ringBytes = uint64_t(ringSize) * sums.size() * sizeof(uint16_t);
  ring = static_cast<uint16_t*>(EngineAlloc(ringBytes));
  if (!ring) ReportOutOfMemory(FourCC("MBLR"), 29, ringBytes);
}

GlowSpread::~GlowSpread() { EngineFree(ring); }

// ---- Source rows ----

int32_t GlowSpread::RowsNeeded(int32_t row) const { return std::min(row + reach + 1, height); }

// Light counts as much as it covers.
void GlowSpread::AddRow(const uint32_t* words) {
  const int32_t slot = rowsAdded++ % ringSize;
  uint16_t* const red = ring + size_t(slot) * sums.size();
  uint16_t *const green = red + planeSize, *const blue = green + planeSize;
  uint32_t any = 0;
  for (int32_t x = 0; x < width; ++x) {
    const ColorARGB color = ColorOfWord(words[x]);
    const uint32_t share = color.alpha == 0 ? 0 : color.alpha + 1u;
    red[x] = uint16_t(color.red * share);
    green[x] = uint16_t(color.green * share);
    blue[x] = uint16_t(color.blue * share);
    any |= red[x] | green[x] | blue[x];
  }
  for (uint16_t* plane : {red, green, blue}) std::fill(plane + width, plane + planeSize, uint16_t{0});
  isLit[size_t(slot)] = shines && any != 0;
}

// ---- Light ----

// The weights that lie within a row or column, so that light does not fade towards the picture's edges.
uint64_t GlowSpread::Divisor(int32_t place, int32_t length) const {
  const auto upTo = [&](int32_t distance) { return kernelSums[size_t(std::min(distance, reach))]; };
  const uint64_t weights = upTo(place) + upTo(length - 1 - place) - kernel[0];
  return std::max<uint64_t>(divisorScale * weights >> 12, 1);
}

// Values and weights are bytes times 256, of whose product the high half counts: the processor has an
// instruction for that, and the compiler uses it in blocks of a fixed length.
template <class Taps>
static void SumLight(const uint16_t* values, const Taps& taps, int32_t count, uint32_t* sums) {
  for (int32_t i = 0; i < count; i += kBlock) {
    uint32_t block[kBlock] = {};
    for (const auto& [offset, weight] : taps) {
      const uint16_t* light = values + offset + i;
      for (int32_t k = 0; k < kBlock; ++k) block[k] += uint16_t(uint32_t(light[k]) * weight >> 16);
    }
    std::copy_n(block, kBlock, sums + i);
  }
}

// Fractions are rounded up as often as they are large.
template <class DivisorAt, class Put>
void GlowSpread::DivideSums(DivisorAt divisorAt, Put put) {
  const uint32_t *red = sums.data(), *green = red + planeSize, *blue = green + planeSize;
  for (int32_t x = 0; x < width; ++x) {
    if ((red[x] | green[x] | blue[x]) == 0) {
      put(x, ColorARGB());
      continue;
    }
    const uint64_t divisor = divisorAt(x), rounding = RandomNumbers().Draw(10) * divisor >> 10;
    const auto channel = [=](uint32_t sum) {
      return uint8_t(std::min<uint64_t>((sum + rounding) / divisor, 255));
    };
    put(x, ColorARGB{0, channel(red[x]), channel(green[x]), channel(blue[x])});
  }
}

GlowSpread::Tap GlowSpread::TapAt(int32_t distance, int64_t offset) const {
  return {offset, uint16_t(kernel[size_t(std::abs(distance))] << 8)};
}

uint16_t* GlowSpread::MiddleChannel(int32_t number) {
  return &middle[size_t(number) * (middle.size() / 3) + size_t(reach)];
}

// Down the columns, from all rows that reach this one. False when none of them glows.
bool GlowSpread::SpreadDown(int32_t row) {
  rowTaps.clear();
  for (int32_t y = std::max(row - reach, 0); y < RowsNeeded(row); ++y) {
    const int32_t slot = y % ringSize;
    if (isLit[size_t(slot)]) rowTaps.push_back(TapAt(y - row, int64_t(slot) * int64_t(sums.size())));
  }
  if (rowTaps.empty()) return false;

  SumLight(ring, rowTaps, 3 * planeSize, sums.data());
  DivideSums([divisor = Divisor(row, height)](int32_t) { return divisor; },
             [this](int32_t x, ColorARGB color) {
               MiddleChannel(0)[x] = uint16_t(color.red << 8);
               MiddleChannel(1)[x] = uint16_t(color.green << 8);
               MiddleChannel(2)[x] = uint16_t(color.blue << 8);
             });
  return true;
}

void GlowSpread::GlowRow(int32_t row, uint32_t* light) {
  if (!SpreadDown(row)) {
    std::fill_n(light, width, 0u);
    return;
  }
  for (int32_t i = 0; i < 3; ++i) {
    SumLight(MiddleChannel(i), columnTaps, planeSize, sums.data() + i * planeSize);
  }
  DivideSums([this](int32_t x) { return columnDivisors[size_t(x)]; },
             [=](int32_t x, ColorARGB color) { light[x] = WordOfColor(color); });
}

}  // namespace engine
