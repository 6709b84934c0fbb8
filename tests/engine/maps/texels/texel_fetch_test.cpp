#include "engine/maps/texels/texel_fetch.h"

#include <gtest/gtest.h>

#include "engine/maps/texels/box_filter.h"
#include "engine/maps/texels/map_coordinates.h"
#include "engine/runtime/random_numbers.h"
#include "tests/engine/maps/texels/reference_map.h"

namespace engine {
namespace {

void ExpectTexel(const Channels& expected, const AlphaColor& result) {
  const Channels texel = ToChannels(result);
  for (int i = 0; i < 4; ++i) {
    ASSERT_TRUE(std::abs(texel[i] - expected[i]) <= 1e-6 * std::max(1.0, expected[i]) ||
                texel[i] == expected[i])
        << "channel " << i << ": " << texel[i] << " in place of " << expected[i];
  }
}

class TexelFetch : public testing::Test {
 protected:
  void TearDown() override { gammaTables = GammaTables(); }
};

TEST_F(TexelFetch, DecodesEveryNumberOfEveryFormat) {
  for (const uint32_t depth : kDepthCodes) {
    SCOPED_TRACE(depth);
    ReferenceMap map(depth, 1, 1);
    for (uint32_t number = 0; number < 65536; ++number) {
      const auto low = uint8_t(number), high = uint8_t(number >> 8);
      const uint8_t bytes[8] = {low, high, high, low, low, high, high, low};
      AlphaColor texel;
      DecodeTexel(map.image, bytes, texel);
      ASSERT_NO_FATAL_FAILURE(ExpectTexel(map.Decoded(bytes), texel)) << number;
    }
  }
}

TEST_F(TexelFetch, AppliesTheGammaOfTheFrame) {
  gammaTables.mapGamma = true;
  ReferenceMap map(64, 1, 1), bytes(32, 1, 1);
  for (const double gamma : {2.2, 0.5}) {
    gammaTables.logarithmScale = float(gamma / std::log(10));
    for (int i = 0; i < 256; ++i) gammaTables.mapDecode[i] = float(std::pow(i / 255.0, gamma));
    const uint8_t texel[8] = {0, 0, 0xFF, 0xFF, 0x80, 0, 0, 1};
    AlphaColor result;
    DecodeTexel(map.image, texel, result);
    ExpectTexel({0, 1, std::pow(32768 / 65535.0, gamma), std::pow(1 / 65535.0, gamma)}, result);
    DecodeTexel(bytes.image, texel + 2, result);
    ExpectTexel({1, 1, std::pow(128 / 255.0, gamma), 0}, result);
  }
}

// Sizes of several tiles, the last ones a single row or column; a part of the image; far to all sides.
TEST_F(TexelFetch, FindsTexelsInTilesAndBeyondTheEdges) {
  std::mt19937 random(1);
  for (const uint32_t depth : kDepthCodes) {
    const auto format = TexelFormatOf(depth);
    ReferenceMap map(depth, int32_t(format.tileWidth) + 3, int32_t(format.tileRows) + 1);
    const Rect whole = map.image.imageRect;
    const Rect part = {1, 2, whole.height - 2, whole.width - 1, whole.width - 3, whole.height - 3};
    const auto place = [&](int32_t size) { return int32_t(random() % uint32_t(6 * size)) - 3 * size; };
    for (int i = 0; i < 20000; ++i) {
      map.image.cropRect = random() % 2 ? whole : part;
      map.image.wrapX = kWraps[random() % 4];
      map.image.wrapY = kWraps[random() % 4];
      const int32_t x = place(whole.width), y = place(whole.height);
      SCOPED_TRACE(testing::Message() << "depth " << depth << " at " << x << ' ' << y);
      AlphaColor texel{0.5f, {0.1f, 0.2f, 0.3f}};
      const auto expected = map.At(x, y);
      ASSERT_EQ(FetchTexel(map.image, x, y, texel), expected.has_value());
      ASSERT_NO_FATAL_FAILURE(ExpectTexel(expected.value_or(Channels{0, 0.1f, 0.2f, 0.3f}), texel));
    }
  }
}

TEST_F(TexelFetch, WrapsWholePeriods) {
  ReferenceMap map(32, 4, 4);
  struct Case {
    MapWrap wrap;
    int32_t index, place;
  };
  for (const Case& c : {Case{MapWrap::mirror, -1, 0},
                        {MapWrap::mirror, 4, 3},
                        {MapWrap::mirror, 8, 0},
                        {MapWrap::mirror, -4, 3},
                        {MapWrap::mirror, -8, 0},
                        {MapWrap::mirror, -5, 3},
                        {MapWrap::repeat, -4, 0},
                        {MapWrap::repeat, -8, 0},
                        {MapWrap::repeat, -1, 3},
                        {MapWrap::repeat, INT32_MIN, 0},
                        {MapWrap::clamp, INT32_MIN, 0},
                        {MapWrap::clamp, INT32_MAX, 3},
                        {MapWrap::mirror, INT32_MAX, 0}}) {
    map.image.wrapX = map.image.wrapY = c.wrap;
    int32_t x = c.index, y = c.index;
    ASSERT_TRUE(MapTexelAddress(map.image, x, y));
    EXPECT_EQ(x, c.place) << c.index;
    EXPECT_EQ(y, 3 - c.place) << c.index;
  }
}

TEST_F(TexelFetch, InvertsAndLaysOverTheBackground) {
  ReferenceMap map(32, 1, 1);
  map.image.matted = false;
  map.image.background = {1, {0.25f, 0.5f, 0.75f}};
  const uint8_t clear[] = {0, 255, 255, 255}, half[] = {51, 255, 0, 255}, solid[] = {255, 255, 0, 51};
  AlphaColor texel;
  DecodeTexel(map.image, clear, texel);
  ExpectTexel({0, 0.25, 0.5, 0.75}, texel);
  DecodeTexel(map.image, half, texel);
  ExpectTexel({0.2, 0.4, 0.4, 0.8}, texel);
  DecodeTexel(map.image, solid, texel);
  ExpectTexel({1, 1, 0, 0.2}, texel);
  map.image.invertAny = map.image.invertAlpha = true;
  DecodeTexel(map.image, clear, texel);
  ExpectTexel({1, 1, 1, 1}, texel);
  map.image.invertColor = map.image.matted = true;
  DecodeTexel(map.image, half, texel);
  ExpectTexel({0.8, 0, 1, 0}, texel);
}

TEST_F(TexelFetch, LeavesTheCallersColorWhereThereIsNone) {
  ReferenceMap light(49, 2, 2);
  light.image.toneCurve = nullptr;
  MapImageRec notLoaded;
  notLoaded.cropRect = light.image.cropRect;
  SetFilterSamples(notLoaded, 5);
  for (const MapImageRec& image : {light.image, notLoaded}) {
    Color3 color{0.1f, 0.2f, 0.3f};
    EXPECT_FALSE(FetchTexelColor(image, 0, 0, color));
    EXPECT_EQ(color.green, 0.2f);
    AlphaColor filtered{0.5f, color};
    MapBoxFilter(image, {1, 1, 2, 2}, filtered);
    EXPECT_EQ(filtered.color.green, 0.2f);
    RandomSteps random{tables.EngineRandomState};
    EXPECT_EQ(FilterMapColor(image, {1, 1, 2, 2}, 1).alpha, 0);
    EXPECT_EQ(FilterMapColor(image, {1, 1, 20, 20}, 1).alpha, 0);
    random.Step();
    EXPECT_EQ(tables.EngineRandomState, random.Step());  // two draws, as of any other map
  }
  float alpha = 0;
  EXPECT_TRUE(FetchTexelAlpha(light.image, 0, 0, alpha));
  EXPECT_EQ(alpha, 1);
}

// ---- Cubes ----

struct FacePoint {
  int32_t face;
  double a, b;
};
FacePoint PointInDirection(const CubeDirection& d) {
  const double x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
  if (y > x && y > z) return d.y > 0 ? FacePoint{4, d.x / y, -d.z / y} : FacePoint{5, d.x / y, d.z / y};
  if (x > z) return d.x < 0 ? FacePoint{2, d.z / x, d.y / x} : FacePoint{3, -d.z / x, d.y / x};
  return d.z < 0 ? FacePoint{0, -d.x / z, d.y / z} : FacePoint{1, d.x / z, d.y / z};
}

TEST_F(TexelFetch, GoesOnOverAllEdgesOfACube) {
  constexpr int32_t kSize = 16;
  ReferenceMap map(32, kSize, kSize, 1, 6);
  const auto toSide = [](int32_t texel) { return (2 * texel + 1.0) / kSize - 1; };
  const auto toTexel = [](double side) { return int32_t((side + 1) / 2 * kSize); };
  constexpr double kJustBeyond = 1 + 1e-6;
  for (int32_t face = 0; face < 6; ++face) {
    for (int edge = 0; edge < 4; ++edge) {
      for (int32_t along = 0; along < kSize; ++along) {
        const double across = edge % 2 ? kJustBeyond : -kJustBeyond;
        const FacePoint first = PointInDirection(edge < 2 ? FaceDirection(face, across, toSide(along))
                                                          : FaceDirection(face, toSide(along), across));
        ASSERT_NE(first.face, face);
        // Further in, one goes away from the edge that the first point lies at.
        const int32_t stepX = std::abs(first.a) < 0.99 ? 0 : first.a < 0 ? 1 : -1;
        const int32_t stepY = std::abs(first.b) < 0.99 ? 0 : first.b < 0 ? 1 : -1;
        for (const int32_t deep : {0, 1, kSize - 1}) {
          const int32_t beyond = edge % 2 ? kSize + deep : -1 - deep;
          int32_t next = face, x = edge < 2 ? beyond : along, y = edge < 2 ? along : beyond;
          SCOPED_TRACE(testing::Message() << "face " << face << " at " << x << ' ' << y);
          AlphaColor texel;
          ASSERT_TRUE(FetchCubeTexel(map.image, x, y, face, texel));
          ASSERT_TRUE(CubeTexelAddress(map.image, next, x, y));
          EXPECT_EQ(next, first.face);
          EXPECT_EQ(x, toTexel(first.a) + deep * stepX);
          EXPECT_EQ(kSize - 1 - y, toTexel(first.b) + deep * stepY);
          ExpectTexel(map.Decoded(map.Texel(x, y, uint32_t(next))), texel);
        }
      }
    }
    for (const auto& [x, y] : {std::pair{-1, -1}, {kSize, kSize}, {-1 - kSize, 3}, {3, INT32_MAX}}) {
      int32_t next = face, column = x, row = y;
      EXPECT_FALSE(CubeTexelAddress(map.image, next, column, row));
    }
  }
}

}  // namespace
}  // namespace engine
