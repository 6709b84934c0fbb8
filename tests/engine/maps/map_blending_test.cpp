#include "engine/maps/map_blending.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>
#include <set>

#include "engine/maps/map_records.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/hsv_color.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_material.h"
#include "engine/scene/material.h"

namespace engine {
namespace {

uint32_t Blending(uint32_t mode) { return kTargetBlends | mode << kTargetBlendModeShift; }

Color3 Blended(Color3 base, const Color3& map, uint32_t target, float alpha = 1) {
  BlendMapColor(base, {alpha, map}, target);
  return base;
}

void ExpectNear(const Color3& a, const Color3& b, const std::string& what, float tolerance = 1e-5f) {
  EXPECT_NEAR(a.red, b.red, tolerance) << what;
  EXPECT_NEAR(a.green, b.green, tolerance) << what;
  EXPECT_NEAR(a.blue, b.blue, tolerance) << what;
}

// The modes as picture editors define them: light and dark ones are each other's negatives.
using Mode = float (*)(float base, float map);
float Multiply(float base, float map) { return base * map; }
float Screen(float base, float map) { return 1 - Multiply(1 - base, 1 - map); }
float HardLight(float base, float map) {
  return map <= 0.5f ? Multiply(base, 2 * map) : Screen(base, 2 * map - 1);
}
float Overlay(float base, float map) { return HardLight(map, base); }
float SoftLight(float base, float map) {
  return map <= 0.5f ? base - (1 - 2 * map) * base * (1 - base)
                     : base + (2 * map - 1) * (std::sqrt(base) - base);
}
float Dodge(float base, float map) { return base == 0 ? 0 : map == 1 ? 1 : std::min(1.0f, base / (1 - map)); }
float Burn(float base, float map) { return 1 - Dodge(1 - base, 1 - map); }
float Darken(float base, float map) { return std::min(base, map); }
float Lighten(float base, float map) { return 1 - Darken(1 - base, 1 - map); }
float Difference(float base, float map) { return Lighten(base, map) - Darken(base, map); }
float Exclusion(float base, float map) { return base + map - 2 * base * map; }
float Add(float base, float map) { return std::min(base + map, 1.0f); }
float Keep(float base, float) { return base; }
float Take(float, float map) { return map; }
constexpr Mode kModes[] = {Multiply, Screen,     Overlay,   SoftLight, HardLight, Dodge, Burn, Darken,
                           Lighten,  Difference, Exclusion, Keep,      Keep,      Keep,  Take, Add};

TEST(MapBlending, ModesOnChannelsAndScalars) {
  for (uint32_t mode = 0; mode < 16; ++mode) {
    const bool isOfWholeColors = mode >= 11 && mode <= 14;
    for (int i = 0; i < 81; ++i) {
      const float base = float(i / 9) / 8, map = float(i % 9) / 8;
      const float expected = kModes[mode](base, map);
      const std::string what =
          std::to_string(mode) + ": " + std::to_string(base) + ", " + std::to_string(map);
      float scalar = base;
      BlendMapScalar(scalar, {1, {map, map, map}}, Blending(mode));
      EXPECT_NEAR(scalar, expected, 1e-5f) << what;
      if (isOfWholeColors) continue;
      const Color3 color = Blended({base, 0.5f, map}, {map, 0.25f, base}, Blending(mode));
      ExpectNear(color, {expected, kModes[mode](0.5f, 0.25f), kModes[mode](map, base)}, what);
    }
  }
}

TEST(MapBlending, AlphaMixes) {
  const Color3 base = {0.2f, 0.4f, 0.6f}, map = {1, 0.5f, 0};
  ExpectNear(Blended(base, map, 0), map, "replaced");
  ExpectNear(Blended(base, map, 0, 0.5f), {0.6f, 0.45f, 0.3f}, "half");
  ExpectNear(Blended(base, map, Blending(0), 0.5f), {0.2f, 0.3f, 0.3f}, "half multiplied");
  const float grey = 0.299f + 0.587f / 2;
  ExpectNear(Blended(base, map, kTargetLuminance), {grey, grey, grey}, "luminance");
  for (uint32_t mode = 0; mode < 16; ++mode)
    ExpectNear(Blended(base, map, Blending(mode), 0), base, "nothing", 0);
}

TEST(MapBlending, LuminanceIsReachedInsideTheRange) {
  Color3 color = {0.5f, 0.5f, 0.2f};
  SetColorLuminance(color, 0.98f);
  ExpectNear(color, {1, 1, 0.8246f}, "all, then blue alone", 1e-4f);
  color = {1, 0, 0};
  SetColorLuminance(color, 0.5f);
  ExpectNear(color, {1, 0.201f / 0.701f, 0.201f / 0.701f}, "red has no room");

  std::mt19937 random(1);
  std::uniform_real_distribution<float> fraction(0, 1);
  for (int i = 0; i < 1000; ++i) {
    const Color3 old = {fraction(random), fraction(random), i % 3 ? fraction(random) : 1};
    const float luminance = fraction(random);
    Color3 changed = old;
    SetColorLuminance(changed, luminance);
    EXPECT_NEAR(Luminance(changed), luminance, 1e-5f);
    EXPECT_LE(std::max({changed.red, changed.green, changed.blue}), 1.000001f);
    EXPECT_GE((changed.red - changed.green) * (old.red - old.green), 0);
    EXPECT_GE((changed.green - changed.blue) * (old.green - old.blue), 0);
  }
}

TEST(MapBlending, ModesOfWholeColorsKeepTheLuminanceOfOneSide) {
  const Color3 colors[] = {{0.4f, 0.3f, 0.2f}, {0.1f, 0.2f, 0.5f}, {0.3f, 0.3f, 0.3f}, {}, {1, 0, 0}};
  for (const Color3& base : colors) {
    for (const Color3& map : colors) {
      for (uint32_t mode = 11; mode <= 14; ++mode) {
        const float kept = Luminance(mode == 14 ? map : base);
        EXPECT_NEAR(Luminance(Blended(base, map, Blending(mode))), kept, 1e-5f) << mode;
      }
    }
  }
  const Color3 brown = colors[0], blue = colors[1], grey = colors[2];
  EXPECT_NEAR(RgbToHsv(Blended(brown, {0, 0, 0.2f}, Blending(11))).hue, 4, 0.01f);
  EXPECT_EQ(RgbToHsv(Blended(brown, grey, Blending(11))).saturation, 0);
  EXPECT_EQ(RgbToHsv(Blended(grey, blue, Blending(12))).saturation, 0);
  EXPECT_NEAR(RgbToHsv(Blended(brown, {0.5f, 0.5f, 0.4f}, Blending(12))).hue, RgbToHsv(brown).hue, 1e-4f);
}

// ---- Targets ----

std::set<size_t> ChangedWords(const MaterialRec& a, const MaterialRec& b) {
  std::set<size_t> changed;
  for (size_t i = 0; i < sizeof a; i += 4) {
    if (std::memcmp(reinterpret_cast<const char*>(&a) + i, reinterpret_cast<const char*>(&b) + i, 4) != 0)
      changed.insert(i);
  }
  return changed;
}

// A target is known by the place that its value has in stored attributes.
TEST(MapTargets, ChangeWhatTheStoredAttributesSet) {
  frame = {};
  frame.settings.transparencies = frame.settings.reflections = true;
  BuildByteFractionTable();
  enum Kind { scalarByte, colorBytes, number };
  const struct {
    uint32_t code;
    Kind kind;
    size_t place;
  } cases[] = {
      {4, scalarByte, 20},  {5, scalarByte, 12},  {6, scalarByte, 32},  {7, scalarByte, 4},
      {8, scalarByte, 92},  {9, colorBytes, 93},  {10, colorBytes, 5},  {11, colorBytes, 49},
      {12, colorBytes, 9},  {13, colorBytes, 13}, {14, colorBytes, 29}, {15, colorBytes, 21},
      {16, colorBytes, 33}, {17, colorBytes, 85}, {18, number, 60},     {19, number, 72},
      {20, number, 64},     {21, number, 68},     {22, number, 120},    {23, number, 76},
      {24, number, 88},     {25, number, 124},
  };
  const AttributeRec plain;
  for (const auto& test : cases) {
    AttributeRec marked = plain;
    char* field = reinterpret_cast<char*>(&marked) + test.place;
    const float half = 0.5f;
    if (test.kind == number)
      std::memcpy(field, &half, 4);
    else
      std::memset(field, 0x80, test.kind == colorBytes ? 3 : 1);
    MaterialRec before, expected;
    GrprConvertMaterial(plain, before);
    GrprConvertMaterial(marked, expected);

    MaterialRec material = before;
    ShadingSampleRec sample;
    sample.material = &material;
    AlphaColor value = {1, {0.4f, 0.5f, 0.6f}};
    ApplyMapToMaterial(sample, value, test.code);
    const auto changed = ChangedWords(before, material);
    EXPECT_EQ(changed, ChangedWords(before, expected)) << test.code;
    EXPECT_EQ(changed.size(), test.kind == colorBytes ? 3u : 1u) << test.code;
  }
}

TEST(MapTargets, OthersChangeTheSampleOrNothing) {
  for (const uint32_t code : {0, 1, 2, 3, 26, 27, 28, 29, 30, 31}) {
    MaterialRec material;
    ShadingSampleRec sample;
    sample.material = &material;
    AlphaColor value = {1, {0.5f, 0.5f, 0.5f}};
    ApplyMapToMaterial(sample, value, code);
    EXPECT_TRUE(ChangedWords(material, MaterialRec()).empty()) << code;
    EXPECT_EQ(sample.opacity, code == 3 ? 0.5f : 1) << code;
    EXPECT_EQ(sample.reflection.green, code == 28 ? 0.5f : 0) << code;
  }
}

TEST(MapTargets, AlphaDrivesTheOpacity) {
  const struct {
    float opacity, alpha, newOpacity, newAlpha;
  } cases[] = {
      {1, 0.25f, 1, 0.25f},  {0, 0.25f, 0.25f, 1}, {0.5f, 0.25f, 0.625f, 0.625f},
      {0.5f, 0, 0.5f, 0.5f}, {1, 0, 1, 0},
  };
  for (const auto& test : cases) {
    MaterialRec material;
    material.opacity = test.opacity;
    ShadingSampleRec sample;
    sample.material = &material;
    AlphaColor value = {test.alpha, {1, 1, 1}};
    ApplyMapToMaterial(sample, value, uint32_t(kTargetDrivesOpacity) | kTargetSurface);
    EXPECT_FLOAT_EQ(material.opacity, test.newOpacity);
    EXPECT_FLOAT_EQ(value.alpha, test.newAlpha);
    EXPECT_FLOAT_EQ(material.surface.red, test.newAlpha);
  }
}

TEST(MapTargets, SurfaceMapsCoverLivePictures) {
  for (const bool effectOutput : {false, true}) {
    frame = {};
    frame.settings.effectOutput = effectOutput;
    MaterialRec material;
    ShadingSampleRec sample;
    sample.material = &material;
    sample.warp[2].amount = 0.8f;
    AlphaColor value = {0.25f, {}};
    ApplyMapToMaterial(sample, value, kTargetSurface);
    EXPECT_FLOAT_EQ(sample.warp[2].amount, effectOutput ? 0.6f : 0.8f);
  }
}

TEST(BoxFade, FallsToTheSidesOfTheObjectsBox) {
  const Vec3 extents = {2, 0, 4};
  EXPECT_EQ(BoxFade(extents, {0, 100, 0}), 1);
  EXPECT_EQ(BoxFade(extents, {-1, 0, 3}), 0.125f);
  EXPECT_EQ(BoxFade(extents, {2, 0, 0}), 0);
  EXPECT_EQ(BoxFade(extents, {-3, 0, 5}), 0);

  GroupRec group;
  MatrixTranslate4d(group.transform, 1, 2, 10);
  group.inverseTransform = MatrixInvert4d(group.transform);
  ShadingSampleRec sample;
  sample.group = &group;
  sample.surfacePoint = {2, 2, 10};
  EXPECT_EQ(BoxFade(extents, ObjectPosition(sample)), 0.5f);
}

}  // namespace
}  // namespace engine
