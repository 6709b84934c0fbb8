#include "engine/output/pixels/pixel_sampling.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "common/interface_record.h"
#include "engine/output/pixels/pixel_alpha.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/random_numbers.h"
#include "tests/engine/output/sample_band.h"

namespace engine {
namespace {

// ---- The formulas, sample by sample ----

using Sample = std::array<uint32_t, 4>;  // alpha, red, green, blue
using Grid = std::vector<std::vector<Sample>>;

uint32_t L(uint32_t code) { return gammaTables.SampleToLinear[code]; }
uint32_t F(uint32_t light) { return gammaTables.SampleFromLinear[light]; }
uint32_t Random(int bits) { return RandomNumbers().Draw(bits); }

std::vector<Sample> Square(const Grid& grid, size_t row, size_t column, size_t side) {
  std::vector<Sample> square;
  for (size_t i = 0; i < side * side; ++i) square.push_back(grid[row + i / side][column + i % side]);
  return square;
}
bool AllEqual(const std::vector<Sample>& block) {
  return std::ranges::all_of(block, [&](const Sample& sample) { return sample == block[0]; });
}
uint32_t AlphaSum(const std::vector<Sample>& block) {
  uint32_t sum = 0;
  for (const Sample& sample : block) sum += sample[0];
  return sum;
}

Sample CodeMean(const std::vector<Sample>& block, bool dithers) {
  const uint32_t n = uint32_t(block.size()), alpha = AlphaSum(block);
  if (alpha == 0) return {};
  const uint32_t k = dithers ? Random(n == 16 ? 4 : 2) : 0;
  Sample mean = {(alpha + k) / n};
  if (mean[0] == 0) return {};
  for (int c = 1; c < 4; ++c) {
    uint32_t plain = 0, weighted = 0;
    for (const Sample& sample : block) plain += sample[c], weighted += sample[0] * sample[c];
    mean[c] = alpha == 255 * n ? (plain + k) / n : (weighted + k * alpha / n) / alpha;
  }
  return mean;
}

Sample LightMean(const std::vector<Sample>& block) {
  const uint32_t n = uint32_t(block.size()), dither = Random(4);
  uint32_t weight = 0;
  for (const Sample& sample : block) weight += L(sample[0]);
  const bool opaque = AlphaSum(block) == 255 * n;
  Sample mean = {opaque ? 255 : (F(weight / n) + dither) / 16};
  if (mean[0] == 0) return {};
  for (int c = 1; c < 4; ++c) {
    uint32_t plain = 0, weighted = 0;
    for (const Sample& sample : block) plain += L(sample[c]), weighted += L(sample[0]) * L(sample[c]);
    mean[c] = (F(opaque ? plain / n : weighted / weight) + dither) / 16;
  }
  return mean;
}

// All of the adaptive filter in codes or in light.
struct AdaptiveMean {
  bool linear;
  uint32_t weight = 0;
  Sample sums = {};

  uint32_t Value(uint32_t code) const { return linear ? L(code) : code; }
  uint32_t WeightOf(const Sample& sample) const { return linear ? L(sample[0]) + 16 : sample[0] + 1; }

  void AddPlain(const Sample& sample) {
    if (sample == Sample{}) return;
    weight += WeightOf(sample);
    for (int c = 1; c < 4; ++c) sums[c] += WeightOf(sample) * Value(sample[c]);
  }

  void AddOuter(const Sample& sample, const Sample& center) {
    if (sample == Sample{}) return;
    uint32_t difference = 0;
    for (int c = 1; c < 4; ++c) {
      difference = std::max(difference, uint32_t(std::abs(int(Value(sample[c])) - int(center[c]))));
    }
    const uint32_t own = WeightOf(sample);
    weight += own;
    for (int c = 1; c < 4; ++c) {
      const uint32_t value = Value(sample[c]);
      sums[c] += frame.settings.fullRange ? Blended(value, center[c], difference, own, sample[0] == 255)
                                          : own * Chosen(value, center[c], difference);
    }
  }
  uint32_t Blended(uint32_t value, uint32_t center, uint32_t difference, uint32_t own, bool opaque) const {
    const uint32_t blend = value * difference + center * ((linear ? 4080 : 256) - difference);
    if (opaque) return blend;
    return linear ? blend / 4096 * own : blend * own / 256;
  }
  static uint32_t Chosen(uint32_t value, uint32_t center, uint32_t difference) {
    const uint32_t low = uint32_t(frame.settings.lowLevel), range = uint32_t(frame.settings.levelRange);
    if (difference <= low) return center;
    if (difference >= uint32_t(frame.settings.highLevel)) return value;
    return (value * (difference - low) + center * (range - (difference - low))) / range;
  }

  Sample Result() const {
    if (weight == 0) return {};
    const bool dithers = frame.settings.dithering;
    const uint32_t full = linear ? 65536 : 4096;
    const uint32_t v = !linear && weight == full ? (dithers ? Random(12) : 2048) : dithers ? Random(4) : 8;
    Sample mean;
    if (linear) {
      mean[0] = weight == full ? 255 : (v + F(weight / 16)) / 16;
      if (mean[0] == 0) return {};
      for (int c = 1; c < 4; ++c) mean[c] = (v + F(sums[c] / weight)) / 16;
      return mean;
    }
    if (weight + v <= 16) return {};
    mean[0] = weight == full ? 255 : (weight + v - 15) / 16;
    for (int c = 1; c < 4; ++c) {
      mean[c] = weight == full ? (sums[c] + v) / 4096 : (sums[c] + weight * v / 16) / weight;
    }
    return mean;
  }
};

Sample Adaptive(const std::vector<Sample>& window, bool linear) {
  AdaptiveMean mean{linear};
  const auto isInner = [](size_t i) { return i == 5 || i == 6 || i == 9 || i == 10; };
  for (size_t i = 0; i < 16; ++i) {
    if (isInner(i)) mean.AddPlain(window[i]);
  }
  const bool hasCenter = mean.weight > 0;
  Sample center = {};
  for (int c = 1; c < 4 && hasCenter; ++c) center[c] = mean.sums[c] / mean.weight;
  for (size_t i = 0; i < 16; ++i) {
    if (isInner(i)) continue;
    if (hasCenter) {
      mean.AddOuter(window[i], center);
    } else {
      mean.AddPlain(window[i]);
    }
  }
  return mean.Result();
}

// One pixel row at a time, from N samples a side to two.
Grid Reduced(const Grid& samples, bool linear) {
  Grid halves;
  const size_t side = size_t(frame.settings.raster.samplesPerSide);
  for (size_t top = 0; top < samples.size(); top += side) {
    Grid rows(samples.begin() + top, samples.begin() + top + side);
    while (rows.size() > 2) {
      const size_t step = rows.size() > 4 ? 4 : 2;
      Grid fewer(rows.size() / step);
      for (size_t i = 0; i < fewer.size(); ++i) {
        for (size_t column = 0; column < rows[0].size(); column += step) {
          const std::vector<Sample> block = Square(rows, i * step, column, step);
          fewer[i].push_back(AllEqual(block) ? block[0] : linear ? LightMean(block) : CodeMean(block, false));
        }
      }
      rows = fewer;
    }
    halves.insert(halves.end(), rows.begin(), rows.end());
  }
  return halves;
}

Sample Filtered(const Grid& halves, size_t x, size_t y, uint32_t kind, bool linear) {
  const std::vector<Sample> box = Square(halves, 2 * y + 2, 2 * x + 2, 2);
  const std::vector<Sample> window = Square(halves, 2 * y + 1, 2 * x + 1, 4);
  if (kind == 3) return Adaptive(window, linear);
  if (!linear) return CodeMean(kind == 1 ? box : window, frame.settings.dithering);
  if (kind == 1) return AllEqual(box) ? box[0] : LightMean(box);
  return AlphaSum(window) == 0 ? Sample{} : LightMean(window);
}

Grid Pixels(const std::vector<std::vector<uint32_t>>& words, const Rect& pixels, uint32_t kind, bool linear) {
  Grid samples;
  for (const auto& row : words) {
    auto& line = samples.emplace_back();
    for (size_t i = 0; i < row.size() - 2; ++i) {  // without the extent
      const ColorARGB color = ColorOfWord(row[i]);
      line.push_back({color.alpha, color.red, color.green, color.blue});
    }
  }
  const Grid halves = Reduced(samples, linear);
  Grid result(size_t(pixels.height));
  for (size_t y = 0; y < result.size(); ++y) {
    for (size_t x = 0; x < size_t(pixels.width); ++x) {
      result[y].push_back(Filtered(halves, x, y, kind, linear));
    }
  }
  return result;
}

// ---- Against the kernels ----

void BuildGammaTables(double gamma) {
  gammaTables.outputGamma = true;
  for (uint32_t i = 0; i < 256; ++i) {
    gammaTables.SampleToLinear[i] = std::max(i, uint32_t(std::lround(4080 * std::pow(i / 255.0, gamma))));
  }
  for (uint32_t i = 1; i < 4097; ++i) {
    const auto code = uint32_t(std::lround(4080 * std::pow(i / 4080.0, 1 / gamma) + 1));
    gammaTables.SampleFromLinear[i] = i >= 4080 ? 4080 : std::min({16 * i, code, 4080u});
  }
}

// Surfaces of every opacity, with noise, gaps and thin lines.
void Paint(std::vector<std::vector<uint32_t>>& rows, std::mt19937& random) {
  const auto draw = [&](uint32_t count) { return uint32_t(random() % count); };
  for (size_t y = 0; y < rows.size(); ++y) {
    if (y > 0 && draw(8) != 0) {
      std::copy(rows[y - 1].begin(), rows[y - 1].end() - 2, rows[y].begin());
      continue;
    }
    for (size_t x = 0, end = 0; x < rows[y].size() - 2; x = end) {
      end = std::min(x + 1 + draw(draw(2) ? 4 : 100), rows[y].size() - 2);
      const uint32_t kind = draw(6), color = uint32_t(random());
      for (size_t i = x; i < end; ++i) {
        switch (kind) {
          case 0:
            rows[y][i] = 0;
            break;
          case 1:
            rows[y][i] = color;
            break;
          case 2:
            rows[y][i] = (color & ~255u) | draw(3);
            break;  // next to nothing
          case 3:
            rows[y][i] = (uint32_t(random()) & 0x0F0F0F00) + (color & 0xF0F0F000) + 255;
            break;
          default:
            rows[y][i] = color | 255;
        }
      }
    }
  }
}

void ExpectPixels(const Grid& expected, const std::vector<std::vector<uint32_t>>& rows) {
  for (size_t y = 0; y < expected.size(); ++y) {
    for (size_t x = 0; x < expected[y].size(); ++x) {
      const ColorARGB color = ColorOfWord(rows[y][x]);
      ASSERT_EQ(expected[y][x], (Sample{color.alpha, color.red, color.green, color.blue})) << x << ' ' << y;
    }
  }
}

struct Levels {
  int32_t low, high;
};

class PixelSampling : public SamplingTest {
 protected:
  static void SetLevels(Levels levels) {
    const int32_t scale = gammaTables.outputGamma ? 16 : 1;
    frame.settings.lowLevel = levels.low * scale;
    frame.settings.highLevel = levels.high * scale;
    frame.settings.levelRange = (levels.high - levels.low) * scale;
    frame.settings.fullRange = levels.low == 0 && levels.high == 255;
  }
};

TEST_F(PixelSampling, FollowsTheFormulasToTheByte) {
  struct Filter {
    uint32_t kind;
    Levels levels;
  };
  constexpr Filter kFilters[] = {{1, {0, 255}}, {0, {0, 255}}, {3, {0, 255}},
                                 {3, {10, 60}}, {3, {40, 40}}, {3, {0, 254}}};
  std::mt19937 random(1);
  for (const double gamma : {1.0, 2.2, 0.6}) {
    if (gamma != 1) BuildGammaTables(gamma);
    for (const int32_t side : {2, 4, 8, 16, 32, 64}) {
      for (const Filter& filter : kFilters) {
        for (const bool dithers : {false, true}) {
          SCOPED_TRACE(testing::Message()
                       << "gamma " << gamma << ", " << side << " samples, filter " << filter.kind << ", from "
                       << filter.levels.low << ", dithering " << dithers);
          frame.settings.raster.samplesPerSide = side;
          frame.settings.raster.antialiasingKind = filter.kind;
          frame.settings.dithering = dithers;
          SetLevels(filter.levels);
          SampleBand band(side < 16 ? 61 : 9, side < 16 ? 40 : 4);
          Paint(band.colors, random);

          const uint32_t seed = tables.EngineRandomState = uint32_t(random());
          const Grid expected = Pixels(band.colors, band.band.pixelRect, filter.kind, gamma != 1);
          const uint32_t nextSeed = std::exchange(tables.EngineRandomState, seed);
          SamplePixels(band.band, nullptr);
          ASSERT_NO_FATAL_FAILURE(ExpectPixels(expected, band.colors));
          ASSERT_EQ(tables.EngineRandomState, nextSeed);
        }
      }
    }
  }
}

// Layered samples over something that shows through: their transmission is averaged too, before the colours,
// and never as light.
TEST_F(PixelSampling, AveragesWhatShowsThrough) {
  std::mt19937 random(2);
  BuildGammaTables(2.2);
  frame.layeredSamples = frame.keepsTransmission = true;
  frame.settings.raster.samplesPerSide = 4;
  frame.settings.dithering = true;
  for (const uint32_t kind : {0u, 1u, 3u}) {
    frame.settings.raster.antialiasingKind = kind;
    SampleBand band(20, 10);
    Paint(band.colors, random);
    Paint(band.transmissions, random);
    tables.EngineRandomState = kind;
    const Grid transmissions = Pixels(band.transmissions, band.band.pixelRect, kind == 1 ? 1 : 0, false);
    const Grid colors = Pixels(band.colors, band.band.pixelRect, kind, true);
    tables.EngineRandomState = kind;
    SamplePixels(band.band, nullptr);
    ASSERT_NO_FATAL_FAILURE(ExpectPixels(transmissions, band.transmissions));
    ASSERT_NO_FATAL_FAILURE(ExpectPixels(colors, band.colors));
  }
}

TEST_F(PixelSampling, TurnsWhatShowsThroughIntoAlpha) {
  const uint32_t color = WordOfColor({255, 40, 20, 0}), glass = WordOfColor({255, 100, 100, 100});
  frame.layeredSamples = true;
  SampleBand band(6, 1);
  band.colors[0] = {color, color, 0, color, color, color, 0, 0};
  band.transmissions[0] = {glass, glass, glass, kNoTransmission, glass, glass, 0, 0};
  band.band.ExtentOf(band.transmissionRows[0]) = {1, 5};
  SamplePixels(band.band, nullptr);
  const uint32_t clearer = AdjustPixelAlpha(color, glass);
  ASSERT_NE(clearer, color);
  band.colors[0].resize(6);
  band.transmissions[0].resize(6);
  EXPECT_EQ(band.colors[0], (std::vector<uint32_t>{color, clearer, 0, color, clearer, color}));
  EXPECT_EQ(band.transmissions[0], (std::vector<uint32_t>{glass, 0, glass, 0, 0, glass}));
}

TEST_F(PixelSampling, LeavesAloneWhatNeedsNoWork) {
  std::mt19937 random(3);
  const auto changes = [&](bool hasSurfaces) {
    SampleBand band(8, 8);
    Paint(band.colors, random);
    const auto before = band.colors;
    band.band.hasSurfaces = hasSurfaces;
    SamplePixels(band.band, nullptr);
    return band.colors != before;
  };
  EXPECT_FALSE(changes(true));  // a single sample is the pixel
  frame.settings.raster.samplesPerSide = 4;
  EXPECT_TRUE(changes(true));
  EXPECT_FALSE(changes(false));
  errors.AbortFlag = true;
  EXPECT_FALSE(changes(true));
}

TEST_F(PixelSampling, TellsTheHostWhatItDoes) {
  InterfaceRec record;
  SetHost(&record);
  SetProgressEnabled(true);
  frame.settings.raster.samplesPerSide = 4;
  frame.settings.raster.imageRect = {0, 0, 8, 1, 1, 8};
  SampleBand band(1, 4);
  SetRect(band.band.pixelRect, 0, 4, 1, 8);
  const PString& suffix = TempPString(" of Shadows");
  SamplePixels(band.band, &suffix);
  EXPECT_EQ(record.progressTitle.View(), "Sampling Pixels of Shadows");
  EXPECT_EQ(record.barFraction[0], 0.5f);
  EXPECT_EQ(record.barFraction[3], 1);
  SetProgressEnabled(false);
  SetHost(nullptr);
}

}  // namespace
}  // namespace engine
