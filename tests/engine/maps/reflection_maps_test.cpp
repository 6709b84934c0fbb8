#include "engine/maps/reflection_maps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/maps/light_maps.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// Directions as colours.
Color3 ColorOf(const Vec3& direction) {
  return {(direction.x + 1) / 2, (direction.y + 1) / 2, (direction.z + 1) / 2};
}

Vec3 Unit(Vec3 v) {
  Vec3Normalize(v, 0);
  return v;
}

void ExpectNear(const Color3& a, const Color3& b, float tolerance) {
  EXPECT_NEAR(a.red, b.red, tolerance);
  EXPECT_NEAR(a.green, b.green, tolerance);
  EXPECT_NEAR(a.blue, b.blue, tolerance);
}

struct MirrorSample : MappedSample {
  template <class TexelAt>
  MirrorSample(int32_t width, int32_t height, TexelAt texelAt, uint32_t faceCount = 1)
      : MappedSample(width, height, texelAt, faceCount) {
    layer.target = kTargetReflection;
    layer.image.wrapX = layer.image.wrapY = MapWrap::clamp;
  }

  // A place on a ball in front of the camera that mirrors this direction.
  void Mirror(const Vec3& direction) {
    layer.point = {0.1f, 0.2f, 5};
    const Vec3 sight = Unit(layer.point);
    sample.eye = {-sight.x, -sight.y, -sight.z};
    sample.normal = Unit({direction.x - sight.x, direction.y - sight.y, direction.z - sight.z});
    sample.reflection = {};
  }
};

const Vec3 kDirections[] = {Unit({1, 0.2f, 0.3f}), Unit({-0.4f, 0.9f, -0.3f}), Unit({0.1f, -0.7f, -1}),
                            Unit({-1, -0.2f, 0.1f}), Unit({0.3f, 0.5f, 0.9f})};

TEST(ReflectionMap, AMirrorBallShowsTheColorOfTheDirection) {
  constexpr int kWidth = 256, kHeight = 128;
  MirrorSample mirror(kWidth, kHeight, [](int x, int y) {
    const float longitude = (x + 0.5f - kWidth / 2) * 2 * kPi / kWidth;
    const float latitude = (y + 0.5f - kHeight / 2) * kPi / kHeight;
    const float level = std::cos(latitude);
    return AlphaColor{
        1, ColorOf({level * std::sin(longitude), std::sin(latitude), -level * std::cos(longitude)})};
  });
  mirror.layer.projection = kSpherical;
  mirror.layer.scale = {kWidth / (2 * kPi), kHeight / kPi, 1};
  mirror.layer.offset = {kWidth / 2, kHeight / 2, 0};
  for (const Vec3& direction : kDirections) {
    mirror.Mirror(direction);
    SampleReflectionMap(mirror.sample, false, false);
    ExpectNear(mirror.sample.reflection, ColorOf(direction), 0.03f);
    mirror.Mirror(direction);
    SampleReflectionMapAtHit(mirror.sample);
    ExpectNear(mirror.sample.reflection, ColorOf(direction), 0.03f);
  }
}

// The texel is found again through the coordinates that the face itself gives to directions.
TEST(ReflectionMap, CubesShowTheFaceThatTheRayMeets) {
  constexpr int kSide = 32;
  const Color3 kFaces[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {0, 1, 1}, {1, 0, 1}};
  MirrorSample mirror(
      kSide, kSide,
      [&](int, int, int face) {
        return AlphaColor{0.5f, kFaces[face]};
      },
      6);
  mirror.layer.image.matted = true;  // pictures without an alpha of their own get one that must not count
  mirror.layer.projection = kCubic;
  mirror.layer.scale = {kSide / 2, kSide / 2, 1};
  mirror.layer.offset = {kSide / 2, kSide / 2, 0};
  mirror.layer.flags |= kLayerNeighbors;
  const std::pair<Vec3, int> cases[] = {{{0.2f, 0.1f, -1}, 0}, {{0.2f, 0.1f, 1}, 1}, {{-1, 0.1f, 0.3f}, 2},
                                        {{1, 0.1f, 0.3f}, 3},  {{0.2f, 1, 0.1f}, 4}, {{0.2f, -1, 0.1f}, 5}};
  for (const auto& [direction, face] : cases) {
    mirror.Mirror(Unit(direction));
    mirror.layer.neighbor1 = mirror.layer.neighbor2 = mirror.layer.point;
    mirror.sample.leftNormal = mirror.sample.upNormal = mirror.sample.normal;
    SampleReflectionMap(mirror.sample, true, true);
    ExpectNear(mirror.sample.reflection, kFaces[face], 1e-4f);
    EXPECT_NEAR(Vec3Dot(mirror.layer.point, Unit(direction)), 1, 1e-4f);  // for the neighbours
  }
}

TEST(ReflectionMap, ARayBesideTheMapSeesBlack) {
  MirrorSample mirror(8, 8, [](int, int) { return Grey(1); });
  mirror.layer.projection = kSphericalDome;
  mirror.layer.baseAmount = 0.5f;
  mirror.Mirror(Unit({0.1f, -1, 0}));
  mirror.sample.reflection = {1, 1, 1};
  SampleReflectionMap(mirror.sample, false, false);
  ExpectNear(mirror.sample.reflection, {0.5f, 0.5f, 0.5f}, 1e-5f);
  EXPECT_EQ(LookUpSurroundings(mirror.layer, {0, -1, 0}).alpha, 0);  // but is no wall to who looks past it
  EXPECT_FLOAT_EQ(LookUpSurroundings(mirror.layer, {0, 1, 0}).alpha, 0.5f);
}

TEST(ReflectionMap, ScreenPicturesAddTheirLight) {
  MirrorSample mirror(8, 8, [](int x, int) { return Grey(x < 4 ? 0.2f : 0.6f); });
  mirror.layer.projection = kScreen;
  mirror.layer.flags |= kLayerNeighbors;
  mirror.layer.baseAmount = mirror.layer.amount = 0.5f;
  mirror.layer.offset = {4, 4, 0};
  mirror.layer.scale = {0.01f, -0.01f, 1};
  mirror.sample.sampleX = 100;
  mirror.sample.reflection = {0.1f, 0.1f, 0.1f};
  // Left behind by an earlier sample; with them the footprint would be the whole map.
  mirror.layer.neighbor1 = mirror.layer.neighbor2 = {-1e6f, 1e6f, 0};
  SampleReflectionMap(mirror.sample, false, false);
  ExpectNear(mirror.sample.reflection, {0.4f, 0.4f, 0.4f}, 1e-4f);
  SampleReflectionMapAtHit(mirror.sample);
  ExpectNear(mirror.sample.reflection, {0.4f, 0.4f, 0.4f}, 1e-4f);
}

TEST(ReflectionMap, LivePicturesShowAsStronglyAsTheSurfaceReflects) {
  MirrorSample mirror(8, 8, [](int, int) { return Grey(1); });
  mirror.layer.videoSource = 3;
  mirror.layer.point = {4, 4, 0};
  mirror.material.reflectivity = {0.8f, 0.8f, 0.8f};
  EvaluateReflectionLayer(mirror.sample);
  EvaluateReflectionLayer(mirror.sample);
  EXPECT_NEAR(mirror.sample.warp[1].amount, 1.6f, 1e-5f);
}

// ---- Light maps ----

struct SlideSample : MappedSample {
  explicit SlideSample(const AlphaColor& texel) : MappedSample(8, 8, [&](int, int) { return texel; }) {
    layer.target = kTargetLight;
    layer.point = {4, 4, 0};
    sample.lightSlots = slots;
    light.map = &layer;
    light.mapSlot = 1;
    sample.lightAnswers = &answer;
    answer.color = {1, 1, 1};
    answer.lit = 1;
  }
  void Project() {
    SampleLightMap(sample, light);
    ApplyLightMap(sample, light);
  }
  LightMapSlot slots[2];
  LightRec light;
  LightSampleState answer;
};

TEST(LightMap, TintsTheLight) {
  SlideSample slide({1, {0, 0.5f, 0}});
  slide.Project();
  ExpectNear(slide.answer.color, {0, 0.5f, 0}, 1e-4f);
  EXPECT_EQ(slide.answer.lit, 1u);

  slide.layer.point.x = 100;  // beside the slide it is dark
  slide.Project();
  EXPECT_EQ(slide.answer.lit, 0u);
}

// Rays that a sample sends ask the same map about other places before its light is added.
TEST(LightMap, ShowsThePlaceOfTheSampleAndDrawsInItsTurn) {
  for (const float size : {1.0f, 7.0f}) {
    SlideSample slide({1, {0, 0.5f, 0}});
    SetFilterSamples(slide.layer.image, 2);
    slide.layer.footprint[0] = slide.layer.footprint[1] = size;
    const uint32_t before = tables.EngineRandomState;
    SampleLightMap(slide.sample, slide.light);
    const uint32_t after = tables.EngineRandomState;
    EXPECT_EQ(after != before, size > 1);
    slide.layer.point.x = 100;
    ApplyLightMap(slide.sample, slide.light);
    EXPECT_EQ(tables.EngineRandomState, after);
    EXPECT_NEAR(slide.answer.color.green, 0.5f, 0.15f) << size;
  }
}

TEST(LightMap, PaintsTheSurfaceInPlaceOfLightingIt) {
  SlideSample slide({1, {1, 0, 0}});
  slide.layer.target = kTargetSurface;
  slide.material.surface = {0, 1, 0};
  slide.answer.factor = 0.25f;  // far from the light
  slide.Project();
  ExpectNear(slide.material.surface, {0.25f, 0.75f, 0}, 1e-4f);
  EXPECT_EQ(slide.answer.lit, 0u);
}

}  // namespace
}  // namespace engine
