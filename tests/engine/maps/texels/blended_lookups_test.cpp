#include "engine/maps/texels/blended_lookups.h"

#include <gtest/gtest.h>

#include "engine/maps/texels/map_coordinates.h"
#include "engine/runtime/run_state.h"
#include "tests/engine/maps/texels/reference_map.h"

namespace engine {
namespace {

// One texel with an alpha of 0.8, seen as a whole. On the map's edge half of a footprint of 2 x 2 is covered.
class BlendedLookups : public testing::Test {
 protected:
  BlendedLookups() : map(32, 1, 1) {
    const uint8_t texel[] = {204, 255, 51, 0};
    std::memcpy(map.Texel(0, 0), texel, 4);
  }

  static void Expect(const AlphaColor& result, const Channels& expected) {
    const Channels channels = ToChannels(result);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(channels[i], expected[i], 1e-6) << "channel " << i;
  }

  static constexpr MapFootprint kInside = {0.5f, 0.5f, 0.5f, 0.5f}, kOutside = {3, 3, 0.5f, 0.5f};
  static constexpr AlphaColor kOld = {0.5f, {0, 1, 0.5f}};
  ReferenceMap map;
};

TEST_F(BlendedLookups, ReplaceAsMuchAsTheAmountAndTheMapCover) {
  float alpha = 0.4f;
  LerpMapAlpha(map.image, kInside, 0.5f, alpha);
  EXPECT_NEAR(alpha, 0.6, 1e-6);
  Color3 color = kOld.color;
  LerpMapColor(map.image, kInside, 0.25f, color);
  Expect({0, color}, {0, 0.25, 0.8, 0.375});
  AlphaColor value = kOld;
  LerpMapARGB(map.image, kInside, 0.5f, value);
  Expect(value, {0.65, 0.5, 0.6, 0.25});
  LerpMapARGB(map.image, kInside, 1, value);
  Expect(value, {0.8, 1, 0.2, 0});

  value = kOld;
  LerpMapMatted(map.image, kInside, 0.5f, value);
  Expect(value, {0.5, 0.5, 0.6, 0.25});
  map.image.matted = false;  // now the alpha counts, too
  value = kOld;
  LerpMapMatted(map.image, kInside, 0.5f, value);
  Expect(value, {0.4, 0.4, 0.68, 0.3});

  value = kOld;
  LerpMapAlpha(map.image, kOutside, 1, value.alpha);
  LerpMapColor(map.image, kOutside, 1, value.color);
  LerpMapARGB(map.image, kOutside, 1, value);
  LerpMapMatted(map.image, kOutside, 1, value);
  EXPECT_EQ(CompositeMapLookup(map.image, kOutside, 1, value), 0);
  Expect(value, ToChannels(kOld));
}

TEST_F(BlendedLookups, ComposeWithWhatIsThere) {
  struct Case {
    float oldAlpha, amount;
    Channels expected;
  };
  for (const Case& c : {Case{0, 0.25f, {0.25, 1, 0.2, 0}},                 // on nothing
                        {0.5f, 1, {1, 1, 0.2, 0}},                         // over all
                        {0.5f, 0.25f, {0.75, 1 / 3.0, 2.2 / 3, 1 / 3.0}},  // beside it
                        {0.5f, 0.75f, {1, 0.75, 0.4, 0.125}}}) {           // partly over it
    AlphaColor value = {c.oldAlpha, kOld.color};
    EXPECT_EQ(CompositeMapLookup(map.image, kInside, c.amount, value), c.amount);
    Expect(value, c.expected);
  }
}

TEST_F(BlendedLookups, GiveTheHeightOfALayer) {
  MapLayerRec layer;
  layer.image = map.image;
  layer.midLevel = 0.5f;
  layer.amount = 0.5f;
  layer.footprint[0] = layer.footprint[1] = 0.5f;
  layer.target = 0;
  EXPECT_NEAR(MapLayerHeight(layer, 0.5f, 0.5f), 0.25, 1e-6);
  layer.target = kTargetAlphaWeighted;
  EXPECT_NEAR(MapLayerHeight(layer, 0.5f, 0.5f), 0.2, 1e-6);
  layer.target = kTargetAlphaSource;
  EXPECT_NEAR(MapLayerHeight(layer, 0.5f, 0.5f), 0.15, 1e-6);
  EXPECT_EQ(MapLayerHeight(layer, 5, 5), 0);
}

TEST(MapCoordinates, BecomePlacesInTheImageOfAVideoSource) {
  ReferenceMap map(32, 100, 50);
  map.image.cropRect = {10, 20, 40, 60, 40, 30};
  map.image.width = 40;
  map.image.height = 30;
  struct Case {
    MapWrap wrap;
    float u, v, x, y;
  };
  for (const Case& c : {Case{MapWrap::none, 5, 6, 25, 34},
                        {MapWrap::clamp, -5, 60, 20, 10},
                        {MapWrap::repeat, -5, 36, 55, 34},
                        {MapWrap::repeat, 45, -24, 25, 34},
                        {MapWrap::mirror, -5, 36, 25, 14},
                        {MapWrap::mirror, 45, 6, 55, 34},
                        {MapWrap::none, NAN, NAN, 20, 39}}) {
    map.image.wrapX = map.image.wrapY = c.wrap;
    run.effects.active = false;
    float u = c.u, v = c.v;
    MapPointToImageCoords(map.image, u, v);
    EXPECT_NEAR(u, c.x / 100, 1e-6) << c.u;
    EXPECT_NEAR(v, c.y / 50, 1e-6) << c.v;
    run.effects.active = true;
    u = c.u + 0.0001f, v = c.v;
    MapPointToImageCoords(map.image, u, v);
    EXPECT_EQ(u, c.x) << c.u;
    EXPECT_EQ(v, c.y) << c.v;
  }
  run = RunState();
}

}  // namespace
}  // namespace engine
