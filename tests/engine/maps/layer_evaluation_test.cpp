#include "engine/maps/layer_evaluation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "engine/maps/clip_test.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

AlphaColor White(int, int) { return Grey(1); }

// How much of a white map shows on a black surface.
struct FadingSample : MappedSample {
  FadingSample() : MappedSample(4, 4, White) {
    layer.flags &= ~kLayerNoDepthFade;
    layer.image.wrapX = layer.image.wrapY = MapWrap::repeat;
  }
  float AmountAt(const Vec3& point) {
    material.surface = {};
    SampleAt(point);
    return material.surface.green;
  }
};

TEST(MapLayer, FadesAtTheEndsOfItsDepth) {
  constexpr uint32_t kCube = kLayerCubeFaces;
  struct {
    uint32_t flags;
    float depthScale, depth, amount;
  } const cases[] = {
      {0, 1, 0.5f, 1},
      {0, 1, -0.25f, 0.25f},
      {0, 1, -0.5f, 0},
      {0, 1, -3, 0},
      {0, 1, 1.25f, 0.25f},
      {0, -1, -0.5f, 1},
      {0, -1, 0.25f, 0.25f},
      {kCube, 1, -0.5f, 1},
      {kCube, 1, -1, 0.5f},
      {kCube, -1, 1.25f, 0.25f},
      {kLayerNoDepthFade, 1, -7, 1},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(testing::Message() << each.flags << ", depth " << each.depth << " by " << each.depthScale);
    FadingSample fading;
    fading.layer.flags |= each.flags;
    fading.layer.scale.z = each.depthScale;
    EXPECT_NEAR(fading.AmountAt({0, 0, each.depth * each.depthScale}), each.amount, 1e-5f);
  }
}

TEST(MapLayer, NeighborsTellHowSoftItsEndsAre) {
  FadingSample fading;
  fading.layer.flags |= kLayerNeighbors;
  fading.layer.neighbor1 = {0, 0, 0.2f};
  fading.layer.neighbor2 = {0, 0, 0};
  EXPECT_NEAR(fading.AmountAt({0, 0, 0.1f}), 1, 1e-5f);
  EXPECT_NEAR(fading.AmountAt({0, 0, 0.05f}), 0.5f + 0.05f / 0.2f, 1e-5f);
  fading.layer.neighbor1.z = fading.layer.neighbor2.z = 0;  // a surface along the plane: its end is sharp
  EXPECT_EQ(fading.AmountAt({0, 0, 0}), 1);
}

// However the plane lies in the object: all depths are nothing but rounding there.
TEST(MapLayer, ShowsWholeOnASurfaceInItsPlane) {
  FadingSample fading;
  MapLayerRec& layer = fading.layer;
  layer.flags |= kLayerNeighbors;
  layer.scale = {4, 4, 1};
  for (int turn = 0; turn < 200; ++turn) {
    Matrix4d place;
    place[0][0] = place[2][2] = std::cos(turn);
    place[0][2] = std::sin(turn);
    place[2][0] = -std::sin(turn);
    place[3][2] = 5;
    const auto toMap = MatrixPart<Matrix4f>(MatrixInvert4d(place));
    const auto pointAt = [&](double x, double y) {
      Point point{x, y, 0};
      TransformPoint4d(point.x, point.y, point.z, place);
      return TransformPoint({float(point.x), float(point.y), float(point.z)}, toMap);
    };
    const double x = 0.04 * (turn % 25), y = 0.01 * (turn % 7);
    layer.neighbor1 = pointAt(x - 0.01, y);
    layer.neighbor2 = pointAt(x, y - 0.01);
    EXPECT_NEAR(fading.AmountAt(pointAt(x, y)), 1, 1e-5f) << "turn " << turn;
  }
}

// Those of a hit are an earlier sample's. It shows a layer as a direct view would.
TEST(MapLayer, HitsHaveNoNeighbors) {
  FadingSample fading;
  fading.layer.flags |= kLayerNeighbors | kLayerFades;
  fading.layer.neighbor1 = fading.layer.neighbor2 = {1e9f, 1e9f, 1e9f};
  fading.layer.transform[3][2] = 1;  // from group space
  fading.layer.fadeExtents = {0, 0, 4};
  const auto amountAt = [&](float depth) {
    fading.layer.point = {0, 0, depth};
    fading.sample.surfacePoint = {0, 0, depth};
    fading.material.surface = {};
    SampleTextureMapAtHit(fading.sample, kPlanar, nullptr);
    return fading.material.surface.green;
  };
  EXPECT_NEAR(amountAt(-1), 0.75f, 1e-5f);  // by the box alone
  EXPECT_NEAR(amountAt(0), 1, 1e-5f);
  EXPECT_EQ(amountAt(-1.01f), 0);
  EXPECT_EQ(fading.layer.footprint[0], 1);
}

TEST(MapLayer, FadesTowardsTheSidesOfItsBox) {
  FadingSample fading;
  fading.layer.flags |= kLayerFades | kLayerNoDepthFade;
  fading.layer.fadeExtents = {2, 0, 0};
  fading.group.inverseTransform[3][0] = 10;
  for (const auto& [x, amount] : {std::pair{-10.0, 1.0f}, {-9.0, 0.5f}, {-12.0, 0.0f}, {5.0, 0.0f}}) {
    fading.sample.surfacePoint = {x, 50, 0};
    EXPECT_NEAR(fading.AmountAt({}), amount, 1e-5f) << x;
  }
}

// ---- Footprint ----

// A plane seen head on: how many texels lie between samples follows from its distance.
TEST(MapFootprint, OfAPlaneAtAKnownDistance) {
  MappedSample seen(64, 64, White);
  seen.layer.flags |= kLayerNeighbors;
  seen.layer.scale = {10, -20, 1};
  constexpr float kDistance = 12, kSamplesPerUnit = 80;  // on the plane at distance 1
  const auto pointAt = [](float column, float row) {
    return Vec3{column * kDistance / kSamplesPerUnit, row * kDistance / kSamplesPerUnit, 0};
  };
  seen.layer.point = pointAt(5, 7);
  seen.layer.neighbor1 = pointAt(4, 7);
  seen.layer.neighbor2 = pointAt(5, 6);
  ProjectMapLayer(seen.layer, true, true);
  EXPECT_NEAR(seen.layer.footprint[0], 10 * kDistance / kSamplesPerUnit, 1e-4f);
  EXPECT_NEAR(seen.layer.footprint[1], 20 * kDistance / kSamplesPerUnit, 1e-4f);
}

TEST(MapFootprint, StaysSmallAcrossTheSeamOfRoundMaps) {
  for (const int32_t projection : {kCylindrical, kSpherical}) {
    MappedSample seen(64, 64, White);
    MapLayerRec& layer = seen.layer;
    layer.flags |= kLayerNeighbors;
    layer.projection = projection;
    layer.scale = {-10, 10, 1};
    layer.seamHalfPeriod = 10 * std::numbers::pi_v<float>;
    layer.seamPeriod = 2 * layer.seamHalfPeriod;
    layer.point = {0.1f, 0, 1};  // the seam is at x = 0
    layer.neighbor1 = {-0.1f, 0, 1};
    layer.neighbor2 = {0.1f, 0.1f, 1};
    ProjectMapLayer(layer, true, true);
    EXPECT_NEAR(layer.footprint[0], 2, 0.02f);
    EXPECT_NEAR(layer.footprint[1], 1, 0.02f);
  }
}

TEST(MapFootprint, EndsAtThePole) {
  MappedSample seen(64, 64, White);
  MapLayerRec& layer = seen.layer;
  layer.flags |= kLayerNeighbors;
  layer.projection = kSpherical;
  layer.scale = {10, 20, 1};
  layer.seamHalfPeriod = 10 * std::numbers::pi_v<float>;
  layer.seamPeriod = 2 * layer.seamHalfPeriod;
  // Both neighbours lie beyond the pole, which is 0.1 away.
  layer.point = {0, 1, -0.1f};
  layer.neighbor1 = layer.neighbor2 = {0.05f, 1, 0.05f};
  ProjectMapLayer(layer, true, true);
  EXPECT_NEAR(layer.footprint[1], 0.1f * 20, 0.02f);
}

TEST(MapFootprint, IsFiniteWhateverTheNeighborsAre) {
  MappedSample seen(64, 64, White);
  seen.layer.neighbor1 = {std::numeric_limits<float>::quiet_NaN(), 0, 0};
  seen.layer.neighbor2 = {0, std::numeric_limits<float>::infinity(), 0};
  MapLayerFootprint(seen.layer);
  EXPECT_GE(seen.layer.footprint[0], 1);
  EXPECT_EQ(seen.layer.footprint[1], 64);
}

// ---- Clip maps ----

TEST(ClipMap, CutsWhereTheMapIsBelowTheThreshold) {
  MappedSample cut(8, 8, [](int x, int) { return Grey(x < 4 ? 0.2f : 0.8f); });
  cut.layer.target = kTargetClip;
  for (const bool isSmooth : {false, true}) {
    cut.layer.image.smoothClip = isSmooth;
    for (const auto& [x, isKept] : {std::pair{1.0f, false}, {6.0f, true}, {-20.0f, true}}) {
      cut.layer.point = {x, 4, 0};
      EXPECT_EQ(MapClipTest(cut.layer), isKept) << x;
    }
  }
  cut.layer.point = {3.25f, 4, 0};  // a quarter of the way from 0.2 to 0.8
  EXPECT_FALSE(MapClipTest(cut.layer));
  cut.layer.clipThreshold = 0.34f;
  EXPECT_TRUE(MapClipTest(cut.layer));
}

TEST(ClipMap, ScalesTheOpacityBySamplesThatPass) {
  MappedSample cut(8, 8, [](int x, int) { return Grey(x < 4 ? 0.2f : 0.8f, x < 4 ? 1 : 0); });
  cut.layer.target = kTargetClip;
  cut.SampleAt({1, 4, 0});
  EXPECT_EQ(cut.sample.opacity, 0);
  cut.sample.opacity = 0.5f;
  cut.SampleAt({6, 4, 0});
  EXPECT_NEAR(cut.sample.opacity, 0.5f, 1e-5f);
  cut.layer.target |= kTargetAlphaSource;
  cut.SampleAt({6, 4, 0});
  EXPECT_EQ(cut.sample.opacity, 0);

  cut.layer.clipThreshold = 0;  // then it is a map like any other
  cut.layer.target = kTargetClip;
  cut.SampleAt({6, 4, 0});
  EXPECT_NEAR(cut.sample.opacity, 0.8f, 1e-4f);
}

// ---- Live pictures ----

TEST(VideoSource, TakesThePlaceOfTheSurfaceAndOfOthers) {
  MappedSample live(8, 8, White);
  live.layer.image.cachedMap = nullptr;
  frame.settings.effectOutput = true;
  live.layer.videoSource = 2;
  live.layer.baseAmount = 0.7f;
  live.material.surface = {1, 1, 1};
  live.sample.warp[1].amount = 2;
  live.sample.warp[2].amount = 1;
  live.SampleAt({4, 4, 0});
  live.SampleAt({4, 4, 0});
  EXPECT_EQ(live.sample.warp[0].amount, 1);
  EXPECT_NEAR(live.sample.warp[1].amount, 0.6f, 1e-5f);
  EXPECT_EQ(live.sample.warp[2].amount, 0);
  EXPECT_NEAR(live.material.surface.red, 0.09f, 1e-5f);

  live.layer.target = kTargetAddedColor;  // light that is added hides nothing
  live.SampleAt({4, 4, 0});
  EXPECT_NEAR(live.sample.warp[0].amount, 1.7f, 1e-5f);
  EXPECT_NEAR(live.material.surface.red, 0.09f, 1e-5f);

  live.layer.videoSource = 1;
  live.SampleAt({4, 4, 0});
  EXPECT_NEAR(live.sample.effectKey, 0.7f, 1e-5f);
  frame.settings.effectOutput = false;
}

}  // namespace
}  // namespace engine
