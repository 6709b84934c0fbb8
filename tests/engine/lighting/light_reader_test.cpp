#include "engine/lighting/light_reader.h"

#include <cmath>
#include <cstring>
#include <numbers>

#include "engine/frame/frame_settings.h"
#include "engine/plugins/flare_plugin.h"
#include "engine/scene/light_record.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

namespace {

struct StoredLight {
  StoredBytes chunks = {};
  uint32_t kind = 2, options = 1, flags = 0;
  float intensity = 1;
  StoredBytes parts = {};

  void AddTo(StoredBytes& list) const {
    list.Put(uint32_t(chunks.bytes.size())).Raw(chunks.bytes);
    list.Put(256);  // a quarter turn around x, then to (1, 2, 10); before that at (0, 0, 0)
    for (const double value : {1., 0., 0., 0., 0., 0., 1., 0., 0., -1., 0., 0., 1., 2., 10., 1.}) {
      list.Put(value);
    }
    for (int i = 0; i < 16; ++i) list.Put(double(i % 5 == 0));
    list.Put(1.f, 2.f, 10.f, 0.f, 0.f, 0.f, 0.f, kind, options, flags);
    list.Put(uint16_t(0), uint16_t(65535), uint16_t(0x8000), uint16_t(0), intensity).Raw(parts.bytes);
  }
};

class Lights : public FrameTest {
 protected:
  Lights() { RfrmSetRenderParams({.quality = 2}); }

  const LightRec* Read(std::initializer_list<StoredLight> stored) {
    StoredBytes list;
    list.Put(uint32_t(stored.size()));
    for (const StoredLight& light : stored) light.AddTo(list);
    list.Put(0x00330000u);
    Open(list);
    lights = LightList();
    CtrlReadLights();
    return lights.first;
  }

  void ExpectClean() {
    EXPECT_EQ(Error(), "");
    EXPECT_TRUE(AllRead());
    EXPECT_FLOAT_EQ(frame.environment.ambient.red, 0.2f);
  }
};

}  // namespace

TEST_F(Lights, StandInCameraSpaceInTheirOrder) {
  frame.camera.world[3][2] = 100;
  const StoredBytes unused = StoredBytes().Repeat(6, 0.f);
  const LightRec* light =
      Read({{.options = 9}, {.kind = 1, .intensity = 2}, {.kind = 3, .parts = unused}, {.kind = 0}});
  ExpectClean();
  EXPECT_EQ(frame.counters.lights, 4u);
  EXPECT_EQ(frame.environment.ambientTotal.red, 2);

  ASSERT_TRUE(light);
  EXPECT_EQ(light->flags2, 1u << 6);
  EXPECT_EQ(light->position.z, 110);
  EXPECT_EQ(light->direction.y, 1);  // against the third axis
  EXPECT_EQ(light->motionPosition.z, 0);
  EXPECT_NEAR(light->color.green, 0.5, 0.0001);
  EXPECT_EQ(light->colorBytes, (ColorARGB{255, 255, 128, 0}));

  const LightRec* parallel = light->next;
  ASSERT_TRUE(parallel);
  EXPECT_EQ(parallel->number, 2u);  // the ambient light has a number too
  EXPECT_EQ(parallel->flags, kLightParallel);

  const LightRec* atEye = parallel->next;
  ASSERT_TRUE(atEye);
  EXPECT_EQ(atEye->position.z, 0);
  EXPECT_EQ(atEye->next, nullptr);
}

TEST_F(Lights, NoneAtAllLeaveTheAmbientColor) {
  EXPECT_EQ(Read({}), nullptr);
  ExpectClean();
}

TEST_F(Lights, FallOffByTheirRange) {
  const LightRec* light = Read({{.flags = kLightRange, .parts = StoredBytes().Put(4.f)},
                                {.flags = kLightRange, .parts = StoredBytes().Put(0.f)},
                                {.flags = kLightRange, .parts = StoredBytes().Put(-3.f)}});
  ExpectClean();
  EXPECT_EQ(light->flags, kLightRange);
  light = light->next;
  EXPECT_EQ(light->flags, 0u);
  light = light->next;
  EXPECT_EQ(light->flags, 0u);  // a cut at the range would leave it dark
  EXPECT_EQ(light->flags2 & kLightInverseSquare, kLightInverseSquare);
  EXPECT_EQ(light->inverseSquareReference, 9);
}

TEST_F(Lights, ShineInCones) {
  frame.camera.angleFactor = std::numbers::pi / 360;  // from whole cones in degrees
  const auto cone = [](float outer, float inner, float exponent) {
    return StoredLight{.flags = kLightSpot,
                       .parts = StoredBytes().Repeat(6, 0.f).Put(outer, inner, exponent)};
  };
  const LightRec* light = Read({cone(120, 60, 1), cone(60, 120, 3), cone(60, 0, 0.25f)});
  ExpectClean();
  EXPECT_NEAR(light->outerCosine, 0.5, 1e-6);
  EXPECT_NEAR(light->innerCosine, std::sqrt(0.75), 1e-6);
  EXPECT_EQ(light->flags2 & (kLightConeShaped | kLightConeSoft), kLightConeSoft);
  light = light->next;
  EXPECT_EQ(light->innerCosine, light->outerCosine);
  EXPECT_EQ(light->coneExponent, 3);
  EXPECT_EQ(light->flags2 & (kLightConeShaped | kLightConeSoft), kLightConeShaped | kLightConeSoft);
  light = light->next;
  EXPECT_EQ(light->coneExponent, 4);
  EXPECT_EQ(light->flags2 & (kLightConeShaped | kLightConeSoft), kLightConeShaped);
}

TEST_F(Lights, OfALineEndWhereTheyAim) {
  const LightRec* light = Read({{.flags = kLightLine, .parts = StoredBytes().Put(0.f, 3.f, 4.f)},
                                {.flags = kLightLine, .parts = StoredBytes().Put(0.f, 0.f, 0.f)}});
  ExpectClean();
  EXPECT_EQ(light->flags, kLightLine | kLightNoSpecular);
  EXPECT_EQ(light->axisLength, 5);
  EXPECT_DOUBLE_EQ(light->position.y - light->axis.y * light->axisLength, 2 + 3);
  EXPECT_DOUBLE_EQ(light->position.z - light->axis.z * light->axisLength, 10 + 4);
  EXPECT_EQ(light->next->flags & kLightLine, 0u);
}

// Everything that an ambient light brings along is of no use, and none of it may move the reading.
TEST_F(Lights, StepOverPartsThatDoNotShow) {
  StoredBytes everything;
  everything.Put(1.f, 1.f);                                    // ranges
  everything.Put(1.f, uint16_t(1), uint16_t(1), uint16_t(1));  // disc and translucency
  everything.Repeat(9, 1.f);                                   // cone
  everything.Repeat(7, 1u);                                    // volume with a length limit
  everything.Repeat(8, 1u).Repeat(12, 1u).Repeat(16, 1.0);     // glow with shadows and noise
  everything.Repeat(11, 1u);                                   // shadow buffer
  everything.Repeat(13, 1u);                                   // projected map with its extra words
  everything.Repeat(3, 1.f);                                   // aim point
  everything.Put(1.f, 1u, 1u, 5u).Raw("flare");
  constexpr uint32_t kGlowWithShadowsAndNoise = 1 << 21 | 1 << 25 | 1 << 23;
  const uint32_t flags = kLightRange | kLightShadowRange | kLightSampledShadows | kLightRayTracedShadows |
                         kLightSpot | kLightVolume | kLightGlow | kLightShadowBuffer | kLightProjectedMap |
                         kLightExtendedMap | kLightLine | kLightFlare | kLightFlareScaled |
                         kGlowWithShadowsAndNoise;
  const LightRec* light = Read({{.kind = 1, .flags = flags, .parts = everything}, {}});
  ExpectClean();
  ASSERT_TRUE(light);
  EXPECT_EQ(light->number, 1u);
  EXPECT_EQ(light->position.z, 10);
  EXPECT_FALSE(frame.needsRayTracer);
}

TEST_F(Lights, ReadTheChunksTheyKnow) {
  StoredBytes chunks;
  chunks.Raw("ABCD").Put(3u).Raw("xyz");
  chunks.Raw("PHOT").Put(8u, 0.5f, 7.f);
  chunks.Raw("LFL2").Put(4u, 1u);
  StoredBytes tooLong = chunks;
  tooLong.Raw("ABCD").Put(0xFFFFFFF0u, 0u);
  const LightRec* light = Read({{.chunks = chunks}, {.chunks = tooLong}});
  ExpectClean();
  for (; light; light = light->next) {
    EXPECT_EQ(light->causticStrength, 0.5f);
    EXPECT_EQ(light->causticDistance, 7);
    EXPECT_EQ(light->flags3, kLightGlobal);
    EXPECT_EQ(light->position.z, 10);
  }
}

TEST_F(Lights, HaveLensFlaresWhereTheyCanShow) {
  constexpr uint32_t kFlags = kLightFlare | kLightFlareHideable | kLightFlareScaled;
  const auto read = [&]() -> const LightRec& {
    return *Read({{.flags = kFlags, .parts = StoredBytes().Put(2.f, 7u, 1u, 5u).Raw("flare")}});
  };
  const FlareRec* const flare = read().flare;
  ExpectClean();
  ASSERT_TRUE(flare);
  EXPECT_EQ(flare->distanceScale, 2);
  EXPECT_EQ(flare->library, 7u);
  ASSERT_EQ(flare->header.dataSize, 8u);
  EXPECT_EQ(std::memcmp(flare->header.data, "flare\0\0", 8), 0);

  const auto expectNone = [&] {
    EXPECT_EQ(read().flags, kLightFlareScaled);
    EXPECT_FALSE(lights.first->flare);
    ExpectClean();
  };
  frame.camera.nearDistance = 11;
  expectNone();
  frame.camera.nearDistance = 1;
  frame.pass.glowGroup = 1;
  expectNone();
  frame.pass.glowGroup = 0;
  RfrmSetRenderParams({.flags = 1});  // depths
  expectNone();
}

TEST_F(Lights, AskForTheRayTracerOnlyWhereRaysAreTraced) {
  const StoredLight light = {.flags = kLightRayTracedShadows, .parts = StoredBytes().Put(uint16_t(1))};
  Read({light});
  ExpectClean();
  EXPECT_FALSE(frame.needsRayTracer);
  RfrmSetRenderParams({.quality = 3});
  EXPECT_EQ(Read({light})->flags2 & kLightTranslucency, kLightTranslucency);
  EXPECT_TRUE(frame.needsRayTracer);
}
