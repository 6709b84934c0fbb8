#include "engine/maps/texels/box_filter.h"

#include <gtest/gtest.h>

#include "engine/maps/texels/clip_coverage.h"
#include "engine/runtime/random_numbers.h"
#include "tests/engine/maps/cache_run.h"
#include "tests/engine/maps/texels/reference_map.h"

namespace engine {
namespace {

struct WeightedTexel {
  int64_t x, y;
  double weight;
};

// What a lookup reads, and the weight of all of it.
struct Selection {
  std::vector<WeightedTexel> texels;
  double total = 0;
};

struct Side {
  int64_t first, last;
  double start, end, length;

  Side(float center, float size) : start(center - size / 2), end(float(start) + size) {
    first = int64_t(std::floor(start));
    last = int64_t(std::floor(end));
    length = first == last ? 1 : size;
  }
  double Weight(int64_t i) const {
    return first == last ? 1 : std::min(end, i + 1.0) - std::max(start, double(i));
  }
};

uint32_t DrawByte() { return RandomNumbers().Draw(8); }

Selection Select(const MapImageRec& image, const MapFootprint& footprint) {
  Selection selection;
  const Side across(footprint.x, footprint.width), up(footprint.y, footprint.height);
  const uint32_t n = image.sampleCount;
  if (double{footprint.width} * footprint.height <= 1.5 * n * n) {
    for (int64_t y = up.first; y <= up.last; ++y) {
      for (int64_t x = across.first; x <= across.last; ++x) {
        selection.texels.push_back({x, y, across.Weight(x) * up.Weight(y)});
      }
    }
    selection.total = across.length * up.length;
    return selection;
  }
  // Single precision decides which texel is the nearest.
  const float left = footprint.x - footprint.width / 2, width = footprint.width * image.cellFraction;
  const float bottom = footprint.y - footprint.height / 2, height = footprint.height * image.cellFraction;
  uint32_t a = DrawByte(), b = DrawByte();
  for (uint32_t i = 0; i < n * n; ++i, ++a, ++b) {
    const float x = left + float(i % n) * width + tables.RandomFloatTable[a % 256] * width;
    const float y = bottom + float(i / n) * height + tables.RandomFloatTable[b % 256] * height;
    selection.texels.push_back({std::lround(x), std::lround(y), 1});
  }
  selection.total = n * n;
  return selection;
}

struct Lookups {
  double coverage;
  double alpha;
  Channels color, argb, premultiplied, box;
};

// With an amount, and a colour for what is off the map.
Lookups Expected(ReferenceMap& map, const MapFootprint& footprint, double amount, const Channels& outside) {
  const Selection selection = Select(map.image, footprint);
  double weight = 0;
  Channels sum = {}, weighted = {}, box = {};
  for (const WeightedTexel& texel : selection.texels) {
    const auto value = map.At(texel.x, texel.y);
    weight += value ? texel.weight : 0;
    for (int i = 0; i < 4; ++i) {
      const double alpha = value ? (*value)[0] : 0, channel = value ? (*value)[i] : 0;
      const double blended = map.image.matted || alpha >= 1 ? channel : channel * alpha + (1 - alpha) * 0.5;
      sum[i] += texel.weight * channel;
      weighted[i] += texel.weight * (i == 0 ? alpha : alpha * channel);
      box[i] += texel.weight * (value ? blended : outside[i]);
    }
  }
  Lookups result = {weight / selection.total * amount, 0, {}, {}, {}, outside};
  for (int i = 0; i < 4; ++i) {
    result.argb[i] = weight > 0 ? sum[i] / weight : 0;
    result.color[i] = i == 0 ? result.coverage : result.argb[i];
    if (weighted[0] > 0) result.premultiplied[i] = weighted[i] / weighted[0];
    if (i > 0) result.box[i] = box[i] / selection.total;
  }
  result.alpha = result.argb[0];
  result.premultiplied[0] = weighted[0] / selection.total * amount;
  return result;
}

void ExpectNear(const Channels& expected, const AlphaColor& result, const char* lookup,
                double tolerance = 2e-4) {
  const Channels channels = ToChannels(result);
  for (int i = 0; i < 4; ++i) {
    ASSERT_NEAR(channels[i], expected[i], tolerance * std::max(1.0, expected[i]))
        << lookup << ", channel " << i;
  }
}

class BoxFilter : public testing::Test {
 protected:
  BoxFilter() {
    std::mt19937 random(9);
    for (float& value : tables.RandomFloatTable) value = float(random() % 256) / 256;
  }
  ~BoxFilter() override { tables = SharedTables(); }
};

TEST_F(BoxFilter, FollowsTheFormulasForAllFootprintsFormatsAndWraps) {
  constexpr float kAmount = 0.75f;
  const Channels outside = {0.5f, 0.125f, 0.25f, 1};
  const AlphaColor outsideColor{0.5f, {0.125f, 0.25f, 1}};
  std::mt19937 random(1);
  const auto draw = [&](float low, float high) { return low + (high - low) * float(random() % 4096) / 4096; };
  for (const uint32_t depth : kDepthCodes) {
    ReferenceMap map(depth, 150, 90);
    map.image.background = {1, {0.5f, 0.5f, 0.5f}};
    if (depth == 65) map.curve.maximum = 1;
    for (int i = 0; i < 4000; ++i) {
      SetFilterSamples(map.image, random() % 8);
      map.image.wrapX = kWraps[random() % 4];
      map.image.wrapY = kWraps[random() % 4];
      map.image.matted = random() % 2;
      map.image.invertAlpha = random() % 4 == 0 && depth != 65;
      map.image.invertColor = random() % 4 == 0;
      map.image.invertAny = map.image.invertAlpha || map.image.invertColor;
      map.image.cropRect = random() % 2 ? map.image.imageRect : Rect{10, 20, 10 + 75, 20 + 110, 110, 75};
      const float size = random() % 2 ? 3 : 30;
      const MapFootprint footprint = {draw(-200, 400), draw(-200, 300), draw(0, size), draw(0, size)};
      SCOPED_TRACE(testing::Message()
                   << "depth " << depth << ", " << footprint.width << " x " << footprint.height << " at "
                   << footprint.x << ' ' << footprint.y << ", case " << i);

      const uint32_t seed = tables.EngineRandomState = uint32_t(random());
      const auto restart = [&] { tables.EngineRandomState = seed; };
      const Lookups expected = Expected(map, footprint, kAmount, outside);
      const uint32_t nextSeed = tables.EngineRandomState;

      restart();
      ASSERT_NO_FATAL_FAILURE(
          ExpectNear(expected.color, FilterMapColor(map.image, footprint, kAmount), "color"));
      ASSERT_EQ(tables.EngineRandomState, nextSeed);
      restart();
      float alpha = 9, coverage = kAmount;
      FilterMapAlpha(map.image, footprint, alpha, coverage);
      ASSERT_NEAR(coverage, expected.coverage, 2e-4);
      ASSERT_NEAR(alpha, expected.alpha, 2e-4 * std::max(1.0, expected.alpha));
      restart();
      AlphaColor argb;
      coverage = kAmount;
      FilterMapARGB(map.image, footprint, argb, coverage);
      ASSERT_NEAR(coverage, expected.coverage, 2e-4);
      ASSERT_NO_FATAL_FAILURE(ExpectNear(expected.argb, argb, "argb"));
      restart();
      ASSERT_NO_FATAL_FAILURE(ExpectNear(
          expected.premultiplied, FilterMapPremultiplied(map.image, footprint, kAmount), "premultiplied"));
      restart();
      AlphaColor box = outsideColor;
      MapBoxFilter(map.image, footprint, box);
      ASSERT_NO_FATAL_FAILURE(ExpectNear(expected.box, box, "box"));
      restart();
      ASSERT_NEAR(MapFootprintCoverage(map.image, footprint, kAmount), expected.coverage, 2e-4);
    }
  }
}

void Paint(ReferenceMap& map, uint8_t (*shade)(int32_t x, int32_t y)) {
  for (int32_t y = 0; y < map.image.imageRect.height; ++y) {
    for (int32_t x = 0; x < map.image.imageRect.width; ++x) std::memset(map.Texel(x, y), shade(x, y), 4);
  }
}

TEST_F(BoxFilter, AveragesExactly) {
  ReferenceMap map(32, 16, 16);
  map.image.wrapX = map.image.wrapY = MapWrap::repeat;
  Paint(map, [](int32_t x, int32_t y) { return uint8_t((x + y) % 2 ? 255 : 0); });
  for (const float place : {0.0f, 3.0f, -5.5f, 0.125f, 1000.25f}) {
    EXPECT_EQ(FilterMapColor(map.image, {place, place, 2, 2}, 1).color.red, 0.5f) << place;
    EXPECT_EQ(FilterMapColor(map.image, {place, place, 6, 4}, 1).color.red, 0.5f) << place;
  }
  // White stays white wherever it is looked at, with either method.
  Paint(map, [](int32_t, int32_t) { return uint8_t{255}; });
  std::mt19937 random(3);
  for (int i = 0; i < 1000; ++i) {
    const auto draw = [&](uint32_t range) { return float(random() % (range * 1000)) / 1000; };
    const MapFootprint footprint = {draw(3000), draw(3000), draw(8), draw(8)};
    ASSERT_EQ(FilterMapColor(map.image, footprint, 1).color.green, 1) << i;
    ASSERT_EQ(FilterMapPremultiplied(map.image, footprint, 1).color.green, 1) << i;
  }
}

TEST_F(BoxFilter, TakesSmallFootprintsExactlyAndLargeOnesAtRandom) {
  ReferenceMap map(16, 256, 256);
  map.image.wrapX = map.image.wrapY = MapWrap::repeat;
  const auto draws = [&](float width, float height) {
    const uint32_t state = tables.EngineRandomState;
    FilterMapColor(map.image, {9, 9, width, height}, 1);
    return tables.EngineRandomState == state ? 0 : 1;
  };
  EXPECT_FALSE(draws(7.5f, 5));  // 1.5 x 5 x 5
  EXPECT_TRUE(draws(7.5001f, 5));

  // Both give the same mean of noise.
  double exact = 0, sampled = 0;
  for (int i = 0; i < 1000; ++i) {
    const MapFootprint footprint = {float(i) * 7.3f, float(i) * 3.1f, 20, 20};
    SetFilterSamples(map.image, 20);
    exact += FilterMapColor(map.image, footprint, 1).color.red;
    SetFilterSamples(map.image, 5);
    sampled += FilterMapColor(map.image, footprint, 1).color.red;
  }
  EXPECT_NEAR(sampled / exact, 1, 0.03);
}

// Places that no texel index reaches, and sides that no loop should follow.
TEST_F(BoxFilter, EndsAtOnceWhateverTheFootprint) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity(), kNoNumber = NAN;
  constexpr float kValues[] = {0,     1e-30f,  1e-6f, 3,     1e6f,   1e9f,      4e9f,       1e20f,
                               3e38f, -1e-10f, -7,    -1e9f, -3e38f, kInfinity, -kInfinity, kNoNumber};
  ReferenceMap map(48, 70, 50), cube(32, 16, 16, 1, 6);
  for (const MapWrap wrap : kWraps) {
    map.image.wrapX = map.image.wrapY = wrap;
    for (const float x : kValues) {
      for (const float width : kValues) {
        for (const float height : kValues) {
          const MapFootprint footprint = {x, 5, width, height};
          SCOPED_TRACE(testing::Message() << x << ", " << width << " x " << height);
          const AlphaColor color = FilterMapColor(map.image, footprint, 1);
          ASSERT_TRUE(color.alpha >= 0 && color.color.red >= 0 && color.color.red <= 1);
          float value = 0.5f;
          MapLumaClipCoverage(map.image, footprint, 0.5f, value);
          ASSERT_TRUE(value >= 0 && value <= 1);
          ASSERT_GE(MapFootprintCoverage(map.image, footprint, 1), 0);
          AlphaColor mirrored;
          CubeMapBoxFilter(cube.image, 2, footprint, mirrored);
          ASSERT_TRUE(mirrored.color.red >= 0 && mirrored.color.red <= 1.01f) << mirrored.color.red;
        }
      }
    }
  }
}

TEST_F(BoxFilter, AppliesTheToneCurveToFootprintsOfAnySize) {
  ReferenceMap map(34, 64, 64);
  map.image.wrapX = map.image.wrapY = MapWrap::repeat;
  map.curve = {.minimumOff = 1, .maximum = 10, .enabled = 1, .knee = 1, .top = 1, .exponent = 2};
  for (int32_t i = 0; i < 64 * 64; ++i) {
    const uint8_t grey[] = {255, 255, 255, 127};  // 0.5
    std::memcpy(map.Texel(i % 64, i / 64), grey, 4);
  }
  for (const float size : {0.25f, 3.0f, 20.0f}) {
    const MapFootprint footprint = {10.5f, 10.5f, size, size};
    AlphaColor argb, box, side;
    float coverage = 1;
    FilterMapARGB(map.image, footprint, argb, coverage);
    MapBoxFilter(map.image, footprint, box);
    CubeMapBoxFilter(map.image, 0, footprint, side);
    for (const AlphaColor& result : {FilterMapColor(map.image, footprint, 1), argb, box, side}) {
      EXPECT_NEAR(result.color.red, 0.75, 1e-6) << size;
    }
    EXPECT_NEAR(FilterMapPremultiplied(map.image, footprint, 1).color.red, 0.5, 1e-6);
  }
}

// A cube that shows the direction itself as a colour has no seams.
TEST_F(BoxFilter, AveragesOverTheEdgesOfACube) {
  constexpr int32_t kSize = 64;
  ReferenceMap map(64, kSize, kSize, 1, 6);
  const auto color = [](int32_t face, double x, double y) -> Channels {
    const CubeDirection d = FaceDirection(face, 2 * x / kSize - 1, 2 * y / kSize - 1);
    const double length = std::sqrt(d.x * d.x + d.y * d.y + d.z * d.z);
    return {1, 0.5 + d.x / length / 2, 0.5 + d.y / length / 2, 0.5 + d.z / length / 2};
  };
  for (int32_t face = 0; face < 6; ++face) {
    for (int32_t i = 0; i < kSize * kSize; ++i) {
      const int32_t x = i % kSize, y = i / kSize;
      const Channels channels = color(face, x + 0.5, kSize - y - 0.5);
      for (int channel = 0; channel < 4; ++channel) {
        const auto word = uint16_t(std::lround(channels[channel] * 65535));
        map.Texel(x, y, face)[2 * channel] = uint8_t(word >> 8);
        map.Texel(x, y, face)[2 * channel + 1] = uint8_t(word);
      }
    }
  }
  for (const float size : {0.5f, 3.0f, 8.0f}) {
    for (int32_t face = 0; face < 6; ++face) {
      for (float x = 4.5f; x < kSize - 5; x += 0.7f) {
        for (const float edge : {0.01f, kSize / 2.0f, kSize - 0.01f}) {
          for (const auto& [u, v] : {std::pair{x, edge}, {edge, x}}) {
            AlphaColor result;
            CubeMapBoxFilter(map.image, face, {u, v, size, size}, result);
            ASSERT_NO_FATAL_FAILURE(ExpectNear(color(face, u, v), result, "cube", 0.03)) << u << ' ' << v;
          }
        }
      }
    }
  }
}

// Every tile takes the place of the one before.
TEST_F(CacheRuns, FiltersAPagedMapLikeOneInMemory) {
  constexpr int32_t kSize = 200;
  BeginRun();  // with a single frame
  ReferenceMap resident(48, kSize, kSize);
  resident.image.wrapX = resident.image.wrapY = MapWrap::repeat;
  std::vector<uint8_t> pixels;
  for (int32_t i = 0; i < kSize * kSize; ++i) {
    const uint8_t* texel = resident.Texel(i % kSize, i / kSize);
    pixels.insert(pixels.end(), texel, texel + 6);
  }
  const CachedMapRec& map = *AddMap(48, kSize, kSize);
  Store(map, 0, pixels);
  MapImageRec paged = resident.image;
  paged.pages[0] = map.pages[0];
  for (int i = 0; i < 2000; ++i) {
    const auto draw = [&](uint32_t range) { return float(random() % (16 * range)) / 16; };
    const MapFootprint footprint = {draw(2 * kSize), draw(2 * kSize), draw(8), draw(8)};
    const uint32_t seed = tables.EngineRandomState;
    const AlphaColor expected = FilterMapColor(resident.image, footprint, 1);
    tables.EngineRandomState = seed;
    ASSERT_EQ(ToChannels(FilterMapColor(paged, footprint, 1)), ToChannels(expected)) << i;
  }
  EndRun();
}

}  // namespace
}  // namespace engine
