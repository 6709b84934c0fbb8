#include "engine/output/pixels/sample_kernels.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/four_floats.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/random_numbers.h"

namespace engine {
namespace {

// ---- Words ----

constexpr uint32_t kOpaque = 255;

constexpr uint32_t Alpha(uint32_t word) { return word & 255; }
constexpr uint32_t Red(uint32_t word) { return word >> 8 & 255; }
constexpr uint32_t Green(uint32_t word) { return word >> 16 & 255; }
constexpr uint32_t Blue(uint32_t word) { return word >> 24; }
constexpr uint32_t MakeWord(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
  return alpha | red << 8 | green << 16 | blue << 24;
}

uint32_t ToLinear(uint32_t code) { return gammaTables.SampleToLinear[code]; }
uint32_t FromLinear(uint32_t light, uint32_t dither) {
  return (gammaTables.SampleFromLinear[light] + dither) / 16;
}

template <int side>
struct Block {
  static constexpr int kShift = side == 4 ? 4 : 2;
  static constexpr uint32_t kCount = 1 << kShift;
  uint32_t words[kCount];

  Block(const uint32_t* const* rows, int32_t column) {
    for (int row = 0; row < side; ++row) {
      std::memcpy(words + row * side, rows[row] + column, side * sizeof(uint32_t));
    }
  }
  bool IsUniform() const {
    uint32_t difference = 0;
    for (const uint32_t word : words) difference |= word ^ words[0];
    return difference == 0;
  }
  bool IsClear() const {
    uint32_t any = 0;
    for (const uint32_t word : words) any |= word;
    return Alpha(any) == 0;
  }
  bool IsOpaque() const {
    uint32_t all = ~0u;
    for (const uint32_t word : words) all &= word;
    return Alpha(all) == kOpaque;
  }
};

// ---- Averages ----

// The same as AverageCodes, with the sums of two channels in one number.
template <int side>
uint32_t AverageOpaqueCodes(const Block<side>& block, uint32_t dither) {
  constexpr uint32_t kPair = 0x00FF00FF;
  uint32_t low = dither * 0x00010001, high = low;
  for (const uint32_t word : block.words) {
    low += word & kPair;
    high += word >> 8 & kPair;
  }
  return (low >> block.kShift & kPair) | (high >> block.kShift & kPair) << 8;
}

struct Sums {
  uint32_t weight = 0, red = 0, green = 0, blue = 0;
};
template <int side, class Weight, class Value>
Sums SumUp(const Block<side>& block, Weight weightOf, Value valueOf) {
  Sums sums;
  for (const uint32_t word : block.words) {
    const uint32_t weight = weightOf(Alpha(word));
    sums.weight += weight;
    sums.red += weight * valueOf(Red(word));
    sums.green += weight * valueOf(Green(word));
    sums.blue += weight * valueOf(Blue(word));
  }
  return sums;
}

template <int side>
uint32_t AverageCodes(const Block<side>& block, uint32_t dither) {
  const auto code = [](uint32_t code) { return code; };
  const Sums sums = SumUp(block, code, code);
  const uint32_t alpha = (sums.weight + dither) / block.kCount;
  if (alpha == 0) return 0;
  const uint32_t weightedDither = dither * sums.weight / block.kCount;
  const auto mean = [&](uint32_t sum) { return (sum + weightedDither) / sums.weight; };
  return MakeWord(alpha, mean(sums.red), mean(sums.green), mean(sums.blue));
}

template <bool opaque, int side>
uint32_t AverageLight(const Block<side>& block, uint32_t dither) {
  const Sums sums = SumUp(
      block, [](uint32_t alpha) { return opaque ? 1 : ToLinear(alpha); }, ToLinear);
  const uint32_t alpha = opaque ? kOpaque : FromLinear(sums.weight / block.kCount, dither);
  if (alpha == 0) return 0;
  const auto mean = [&](uint32_t sum) { return FromLinear(sum / sums.weight, dither); };
  return MakeWord(alpha, mean(sums.red), mean(sums.green), mean(sums.blue));
}

enum class Mean { plain, dithered, linear };
enum class Skip { uniform, clear };  // blocks whose result is known, for which no random number is drawn

template <Mean mean, Skip skip, int side>
uint32_t Average(const Block<side>& block, RandomNumbers& random) {
  const auto dither = [&] { return mean == Mean::dithered ? random.Draw(block.kShift) : 0; };
  const bool opaque = block.IsOpaque();
  if (mean != Mean::linear && opaque) return AverageOpaqueCodes(block, dither());
  if (skip == Skip::uniform && block.IsUniform()) return block.words[0];
  if (skip == Skip::clear && block.IsClear()) return 0;
  if (mean != Mean::linear) return AverageCodes(block, dither());
  return opaque ? AverageLight<true>(block, random.Draw(4)) : AverageLight<false>(block, random.Draw(4));
}

template <int side, Mean mean>
void Reduce(const KernelRows& rows) {
  RandomNumbers random;
  for (int32_t i = 0; i < rows.count; ++i) {
    rows.output[i] = Average<mean, Skip::uniform>(Block<side>(rows.input, side * i), random);
  }
}

template <int side, Mean mean, Skip skip = Skip::clear>
void Filter(const KernelRows& rows) {
  constexpr int kMargin = side == 4 ? 0 : 1;  // of the window around a box
  RandomNumbers random;
  for (int32_t i = 0; i < rows.count; ++i) {
    const Block<side> block(rows.input + kMargin, 2 * i + 1 + kMargin);
    rows.output[i] = Average<mean, skip>(block, random);
  }
}

// ---- The adaptive filter ----

// The channels of a sample, of which the first stays 0. Floats hold whole numbers here: all of them lie below
// 2^24 and so are exact, also the quotients that are cut to whole ones.
Floats ToFloats(Ints numbers) { return __builtin_convertvector(numbers, Floats); }
Ints Truncate(Floats numbers) { return __builtin_convertvector(numbers, Ints); }

struct WindowSums {
  int32_t weight = 0;
  Ints color = {};
};

// What the filter does with colours as they are stored.
struct Codes {
  static constexpr float kFullDifference = 256;

  static int32_t Weight(uint32_t alpha) { return int32_t(alpha + 1); }
  static Floats Color(uint32_t word) {
    using Bytes = uint8_t __attribute__((vector_size(4)));
    return ToFloats(__builtin_convertvector((Bytes)(word & ~255u), Ints));
  }
  static Ints Weigh(Floats blend, int32_t weight, bool) { return Truncate(blend * (float(weight) / 256)); }

  static uint32_t Pixel(const WindowSums& sums, RandomNumbers& random) {
    constexpr uint32_t kAllOpaque = 16 * 256;
    const bool dithers = frame.settings.dithering;
    const auto weight = uint32_t(sums.weight);
    if (weight == kAllOpaque) {
      const uint32_t dither = dithers ? random.Draw(12) : kAllOpaque / 2;
      const auto mean = [&](int32_t sum) { return (uint32_t(sum) + dither) / kAllOpaque; };
      return MakeWord(kOpaque, mean(sums.color[1]), mean(sums.color[2]), mean(sums.color[3]));
    }
    const uint32_t dither = dithers ? random.Draw(4) : 8;
    if (weight + dither <= 16) return 0;
    const auto mean = [&](int32_t sum) { return (uint32_t(sum) + weight * dither / 16) / weight; };
    return MakeWord((weight + dither - 15) / 16, mean(sums.color[1]), mean(sums.color[2]),
                    mean(sums.color[3]));
  }
};

// What it does with light.
struct Light {
  static constexpr float kFullDifference = kLinearOne;

  static int32_t Weight(uint32_t alpha) { return int32_t(ToLinear(alpha) + 16); }
  static Floats Color(uint32_t word) {
    return ToFloats(
        Ints{0, int32_t(ToLinear(Red(word))), int32_t(ToLinear(Green(word))), int32_t(ToLinear(Blue(word)))});
  }
  static Ints Weigh(Floats blend, int32_t weight, bool opaque) {
    return opaque ? Truncate(blend) : Truncate(blend / 4096) * weight;
  }

  static uint32_t Pixel(const WindowSums& sums, RandomNumbers& random) {
    constexpr uint32_t kAllOpaque = 16 * 4096;
    const auto weight = uint32_t(sums.weight);
    const uint32_t dither = frame.settings.dithering ? random.Draw(4) : 8;
    const uint32_t alpha = weight == kAllOpaque ? kOpaque : FromLinear(weight / 16, dither);
    if (alpha == 0) return 0;
    const auto mean = [&](int32_t sum) { return FromLinear(uint32_t(sum) / weight, dither); };
    return MakeWord(alpha, mean(sums.color[1]), mean(sums.color[2]), mean(sums.color[3]));
  }
};

template <class Scale>
void AddSample(WindowSums& sums, uint32_t word) {
  if (word == 0) return;
  const int32_t weight = Scale::Weight(Alpha(word));
  sums.weight += weight;
  sums.color += Truncate(Scale::Color(word) * float(weight));
}

// The largest difference of all channels, in each.
Floats Difference(Floats change) {
  Floats difference = Larger(change, -change);
  difference = Larger(difference, __builtin_shufflevector(difference, difference, 2, 3, 0, 1));
  return Larger(difference, __builtin_shufflevector(difference, difference, 1, 0, 3, 2));
}

// The more a sample differs from the centre, the more of its own colour counts.
template <class Scale>
void AddAdaptiveSample(WindowSums& sums, uint32_t word, Floats center) {
  if (word == 0) return;
  const int32_t weight = Scale::Weight(Alpha(word));
  const Floats change = Scale::Color(word) - center;
  const Floats blend = center * Scale::kFullDifference + change * Difference(change);
  sums.weight += weight;
  sums.color += Scale::Weigh(blend, weight, Alpha(word) == kOpaque);
}

// The same between the frame's two levels of difference. Below them nothing of the sample's colour counts,
// above them all.
template <class Scale>
void AddThresholdSample(WindowSums& sums, uint32_t word, Floats center) {
  if (word == 0) return;
  const auto low = float(frame.settings.lowLevel);
  const auto range = float(std::max(frame.settings.levelRange, 1));
  const int32_t weight = Scale::Weight(Alpha(word));
  const Floats change = Scale::Color(word) - center;
  const Floats share = Smaller(Larger(Difference(change) - low, Floats{}), Floats{} + range);
  const Ints color = Truncate((center * range + change * share) / range);
  sums.weight += weight;
  sums.color += Truncate(ToFloats(color) * float(weight));
}

template <class Scale, auto addOuterSample>
uint32_t AdaptiveAverage(const Block<4>& window, RandomNumbers& random) {
  constexpr int kCenter[] = {5, 6, 9, 10}, kOuter[] = {0, 1, 2, 3, 4, 7, 8, 11, 12, 13, 14, 15};
  WindowSums sums;
  for (const int i : kCenter) AddSample<Scale>(sums, window.words[i]);
  if (sums.weight > 0) {
    const Floats center = ToFloats(sums.color / sums.weight);
    for (const int i : kOuter) addOuterSample(sums, window.words[i], center);
  } else {
    for (const int i : kOuter) AddSample<Scale>(sums, window.words[i]);
  }
  return sums.weight == 0 ? 0 : Scale::Pixel(sums, random);
}

template <class Scale, auto addOuterSample>
void Adapt(const KernelRows& rows) {
  RandomNumbers random;
  for (int32_t i = 0; i < rows.count; ++i) {
    rows.output[i] = AdaptiveAverage<Scale, addOuterSample>(Block<4>(rows.input, 2 * i + 1), random);
  }
}

template <class Scale>
void Adapt(const KernelRows& rows) {
  if (frame.settings.fullRange) {
    Adapt<Scale, AddAdaptiveSample<Scale>>(rows);
  } else {
    Adapt<Scale, AddThresholdSample<Scale>>(rows);
  }
}

}  // namespace

// ---- The kernels ----

void Reduce2x2(const KernelRows& rows) { Reduce<2, Mean::plain>(rows); }
void Reduce2x2Linear(const KernelRows& rows) { Reduce<2, Mean::linear>(rows); }
void Reduce4x4(const KernelRows& rows) { Reduce<4, Mean::plain>(rows); }
void Reduce4x4Linear(const KernelRows& rows) { Reduce<4, Mean::linear>(rows); }

void FilterBox(const KernelRows& rows) { Filter<2, Mean::plain>(rows); }
void FilterBoxDither(const KernelRows& rows) { Filter<2, Mean::dithered>(rows); }
void FilterBoxLinear(const KernelRows& rows) { Filter<2, Mean::linear, Skip::uniform>(rows); }
void FilterWindow(const KernelRows& rows) { Filter<4, Mean::plain>(rows); }
void FilterWindowDither(const KernelRows& rows) { Filter<4, Mean::dithered>(rows); }
void FilterWindowLinear(const KernelRows& rows) { Filter<4, Mean::linear>(rows); }

void FilterAdaptive(const KernelRows& rows) { Adapt<Codes>(rows); }
void FilterAdaptiveLinear(const KernelRows& rows) { Adapt<Light>(rows); }

}  // namespace engine
