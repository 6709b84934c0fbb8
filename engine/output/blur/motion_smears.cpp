#include "engine/output/blur/motion_smears.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/runtime/color_math.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/four_floats.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/shading/motion_image.h"

namespace engine {

// ---- Movement within a pixel ----

namespace {

struct Way {
  float x = 0, y = 0;

  friend Way operator+(Way a, Way b) { return {a.x + b.x, a.y + b.y}; }
  friend Way operator-(Way a, Way b) { return {a.x - b.x, a.y - b.y}; }
  friend Way operator*(Way way, float factor) { return {way.x * factor, way.y * factor}; }
};
float LengthOf(Way way) { return std::sqrt(way.x * way.x + way.y * way.y); }

// The movement of a pixel's corners. Where one stands still in a direction, it goes with the first.
struct CornerWays {
  Way topLeft, topRight, bottomLeft, bottomRight;

  CornerWays(const MotionVector* row, const MotionVector* nextRow)
      : topLeft{row->dx, row->dy},
        topRight(OrFirst(row[1])),
        bottomLeft(OrFirst(nextRow[0])),
        bottomRight(OrFirst(nextRow[1])) {}

  Way Mean() const { return (topLeft + topRight + bottomLeft + bottomRight) * 0.25f; }

  Way At(float u, float v) const {
    return topLeft + (topRight - topLeft) * u + (bottomLeft - topLeft) * v +
           (bottomRight - topRight - bottomLeft + topLeft) * (u * v);
  }

 private:
  Way OrFirst(const MotionVector& corner) const {
    return {corner.dx != 0 ? corner.dx : topLeft.x, corner.dy != 0 ? corner.dy : topLeft.y};
  }
};

// Light changes along a smear when the corners move apart: by this much from its middle to its end.
float RampOf(const CornerWays& ways) {
  const Way mean = ways.Mean();
  const float length = LengthOf(mean);
  if (length == 0) return 0;
  const float across = (ways.topRight - ways.topLeft + ways.bottomRight - ways.bottomLeft).x;
  const float down = (ways.bottomLeft - ways.topLeft + ways.bottomRight - ways.topRight).y;
  return std::clamp((std::abs(mean.y) * across + std::abs(mean.x) * down) / 4 / length, -0.5f, 0.5f);
}

}  // namespace

// ---- What lies on the way ----

struct Smearer::Passed {
  int64_t points = 0, coverage = 0;
  // Surfaces that stand still show behind the moving one. Colours are sums by weight.
  int64_t stillPoints = 0, weight = 0, red = 0, green = 0, blue = 0;

  float MeanCoverage() const { return points ? float(std::max<int64_t>(coverage / points, 1)) : 1; }
  uint32_t ColorBehind(float share) const {  // of the pixel, which they cover
    const auto alpha = uint8_t(share * float(weight / stillPoints - 1));
    if (alpha == 0) return 0;
    return WordOfColor({alpha, uint8_t(red / weight), uint8_t(green / weight), uint8_t(blue / weight)});
  }
};

// ---- Paths ----

struct Smearer::Path {
  int32_t steps;
  Way start, step;
  float brightness, brightening;  // at the first step, and from one to the next
  Floats share;                   // of the pixel's light, for each step
};

static __m128i LanesOfColor(uint32_t word) {
  const __m128i zero = _mm_setzero_si128();
  return _mm_unpacklo_epi16(_mm_unpacklo_epi8(_mm_cvtsi32_si128(int(word)), zero), zero);
}

// Four steps at once. Those outside the picture go to a place in its margin, where nobody looks.
void Smearer::FollowPath(Path path, Passed& passed) {
  const SmearImage smears = image;  // the compiler knows that writing to sums does not change it
  const Rect& picture = frame.settings.raster.imageRect;
  const int64_t width = motionImage.width;
  const Floats right = FourOf(picture.width), bottom = FourOf(picture.height), end = FourOf(path.steps);
  uint32_t coverage = 0, stillPoints = 0, weight = 0;
  Ints points = {}, colors = {};
  for (int32_t i = 0; i < path.steps; i += 4) {
    const Floats step = FourOf(i) + Floats{0, 1, 2, 3};
    const Floats x = path.start.x + step * path.step.x, y = path.start.y + step * path.step.y;
    const Ints isInside = (x > FourOf(-1)) & (x < right) & (y > FourOf(-1)) & (y < bottom) & (step < end);
    if (_mm_movemask_ps(Floats(isInside)) == 0) continue;
    points -= isInside;  // each is 0 or -1
    const Ints columns = isInside ? Ints(_mm_cvttps_epi32(x)) : picture.width;
    const Ints rows = isInside & Ints(_mm_cvttps_epi32(y));
    const Floats brightness = path.brightness + step * path.brightening;
#pragma GCC unroll 4
    for (int k = 0; k < 4; ++k) {
      const int64_t place = rows[k] * width + columns[k];
      float* const sum = &smears.sums[place].coverage;
      _mm_store_ps(sum, _mm_load_ps(sum) + path.share * brightness[k]);
      coverage += smears.contents[place];
      if (smears.contents[place] != kStandsStill) continue;
      const uint32_t color = motionImage.pixels[place].color, colorWeight = ColorOfWord(color).alpha + 1u;
      ++stillPoints;
      weight += colorWeight;
      colors += Ints(_mm_madd_epi16(LanesOfColor(color), _mm_set1_epi32(int(colorWeight))));
    }
  }
  passed.points += points[0] + points[1] + points[2] + points[3];
  passed.coverage += coverage - stillPoints * kStandsStill;
  passed.stillPoints += stillPoints;
  passed.weight += weight;
  passed.red += colors[1];
  passed.green += colors[2];
  passed.blue += colors[3];
}

// ---- Behind the pixel ----

// Nothing beside the picture.
static std::optional<uint16_t> ContentAt(const SmearImage& image, Way place) {
  const Rect& picture = frame.settings.raster.imageRect;
  const bool isInside =
      place.x >= 0 && place.y >= 0 && place.x < float(picture.width) && place.y < float(picture.height);
  if (!isInside) return {};
  return image.contents[int64_t(place.y) * motionImage.width + int64_t(place.x)];
}

// The moving surface may hide where one that stands still ends. So this one's share of the pixel is as on the
// way in both directions, where what shows nearest counts by far the most.
static float ShareBehind(const SmearImage& image, Way middle, Way way) {
  constexpr int kMostSteps = 64;
  const int steps = std::min(int(LengthOf(way) / 2) + 1, kMostSteps);
  float still = 0, empty = 0;
  for (int i = 1; i <= steps; ++i) {
    const float square = 1 / float(i * i), nearness = square * square * square * square;
    if (nearness < (still + empty) / 256) break;
    for (const float side : {-0.5f, 0.5f}) {
      const std::optional<uint16_t> content =
          ContentAt(image, middle + way * (side * float(i) / float(steps)));
      if (content == kStandsStill) still += nearness;
      if (content == 0) empty += nearness;
    }
  }
  return empty > 0 ? still / (still + empty) : 1;
}

// ---- Beside the picture ----

// How much of a way stays between 0 and the last place. A way shorter than a pixel hardly leaves it.
static float PartInside(int32_t from, float way, int32_t last) {
  const float length = std::abs(way);
  if (length == 0) return 1;
  const float inside = std::min(float(way < 0 ? from : last - from) / length, 1.0f);
  return length < 1 ? 1 - (1 - inside) * length : inside;
}

// What moves at the picture's edge goes on beside it, about as far as it reaches into the picture: a narrow
// thing brings no light from there. The way outside goes on from the edge. Gives a share of it.
static float ShareBeside(const SmearImage& image, Way edge, Way outside) {
  constexpr int kSteps = 16;
  constexpr float kNarrow = 0.25f, kWide = 0.7f;
  for (int i = 1; i <= kSteps; ++i) {
    const float reach = kWide * float(i) / kSteps;
    const std::optional<uint16_t> content = ContentAt(image, edge - outside * reach);
    if (!content) break;
    if (content == 0 || content == kStandsStill) {
      return SmoothStep(LimitFraction((reach - kNarrow) / (kWide - kNarrow)));
    }
  }
  return 1;
}

// Light comes from there as it goes there.
static float CoverageFromOutside(const SmearImage& image, int32_t column, int32_t row, Way way) {
  const Rect& picture = frame.settings.raster.imageRect;
  float coverage = 0;
  for (const Way half : {way * -0.5f, way * 0.5f}) {
    const float inside =
        std::min(PartInside(column, half.x, picture.width - 1), PartInside(row, half.y, picture.height - 1));
    const Way end = Way{float(column), float(row)} + half * inside;
    const uint16_t content = image.contents[int64_t(end.y) * motionImage.width + int64_t(end.x)];
    if (content == 0 || content == kStandsStill || inside == 1) continue;
    coverage +=
        (1 - inside) / 2 * tables.ByteFractionTable[content] * ShareBeside(image, end, half * (1 - inside));
  }
  return coverage;
}

// ---- A pixel ----

// About one for two pixels of the way, rounded at random.
static int32_t StepCount(float length, uint32_t dither) {
  constexpr int64_t kMost = 256;  // enough for a thousand pixels, and light that comes further is thin
  const int64_t limit = frame.motionSampleLimit ? int64_t{frame.motionSampleLimit} : kMost;
  return int32_t(2 * std::min(((int64_t(16384 * length) + dither) >> 16) + 2, limit));
}

// Sixteen paths start all over the pixel, each at a time of its own.
void Smearer::SmearPixel(int32_t column, int32_t row) {
  constexpr int kSide = 4, kPaths = kSide * kSide;
  constexpr float kTimes[kPaths] = {0.875f, 0.1875f, 0.4375f, 0.5625f, 0,    0.75f,  0.125f,  0.8125f,
                                    0.375f, 0.0625f, 0.9375f, 0.25f,   0.5f, 0.625f, 0.3125f, 0.6875f};
  MotionVector& pixel = motionImage.Row(row)[column];
  const CornerWays ways(&pixel, motionImage.Row(row + 1) + column);
  const int32_t steps = StepCount(LengthOf(ways.Mean()), random.Draw(16));
  const ColorARGB color = ColorOfWord(pixel.color);
  const float* fractions = tables.ByteFractionTable;
  const Floats light = {1, fractions[color.red], fractions[color.green], fractions[color.blue]};
  const Floats share = light * (fractions[color.alpha] / float(kPaths * steps));
  const float ramp = RampOf(ways);

  Passed passed;
  for (int i = 0; i < kPaths; ++i) {
    const float u = float(i % kSide) / kSide - 0.5f + float(random.Draw(14)) / 65536;
    const float v = float(i / kSide) / kSide - 0.5f + float(random.Draw(14)) / 65536;
    const float time = kTimes[i] + float(random.Draw(14)) / 262144;
    const Way way = ways.At(u, v), step = way * (1 / float(steps));
    const Way start = Way{float(column) + 0.5f + u, float(row) + 0.5f + v} - way * 0.5f + step * time;
    FollowPath({steps, start, step, 1 - ramp, 2 * ramp / float(steps), share}, passed);
  }
  const Way middle{float(column) + 0.5f, float(row) + 0.5f};
  pixel.colorBehind = passed.stillPoints ? passed.ColorBehind(ShareBehind(image, middle, ways.Mean())) : 0;
  pixel.KeepMet(passed.MeanCoverage(), CoverageFromOutside(image, column, row, ways.Mean()));
}

}  // namespace engine
