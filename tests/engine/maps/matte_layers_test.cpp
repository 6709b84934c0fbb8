#include "engine/maps/matte_layers.h"

#include <gtest/gtest.h>

#include <cstring>

#include "engine/runtime/color_math.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

constexpr Color3 kMapColor = {0.2f, 0.4f, 0.8f};
constexpr float kMatte = 0.25f;

// All terms differ, so that none can be taken for another.
MaterialRec SomeSurface(float first) {
  MaterialRec material;
  const auto next = [&](Color3& color) { color = {first += 0.01f, first += 0.01f, first += 0.01f}; };
  for (Color3* color = &material.surface; color <= &material.luminous; ++color) next(*color);
  for (float* scalar = &material.alpha; scalar <= &material.falloffPower; ++scalar) *scalar = first += 0.01f;
  material.glossyReflection.blur = first + 0.01f;
  return material;
}

void ExpectSame(const MaterialRec& a, const MaterialRec& b) {
  constexpr size_t kFloats = offsetof(MaterialRec, flags) / sizeof(float);
  float x[kFloats], y[kFloats];
  std::memcpy(x, &a, sizeof x);
  std::memcpy(y, &b, sizeof y);
  for (size_t i = 0; i < kFloats; ++i) EXPECT_NEAR(x[i], y[i], 1e-4f) << "value " << i;
  EXPECT_NEAR(a.glossyReflection.blur, b.glossyReflection.blur, 1e-4f);
}

struct MatteSample : MappedSample {
  MatteSample(int32_t source, int32_t kind)
      : MappedSample(8, 8, [](int, int) {
          return AlphaColor{kMatte, kMapColor};
        }) {
    layer.target = kTargetMatte;
    layer.matteSource = source;
    layer.matteKind = kind;
    material = SomeSurface(0.1f);
  }
  void ExpectChange(void (*change)(MaterialRec& material)) {
    MaterialRec expected = material;
    change(expected);
    SampleAt({4, 4, 0});
    ExpectSame(material, expected);
  }
};

TEST(MatteLayer, EachKindScalesItsTerm) {
  const struct {
    int32_t kind;
    void (*change)(MaterialRec&);
  } cases[] = {
      {3, [](MaterialRec& m) { m.alpha = kMatte; }},
      {5, [](MaterialRec& m) { m.surface *= kMatte; }},
      {6, [](MaterialRec& m) { m.ambientReflectance *= kMatte; }},
      {7, [](MaterialRec& m) { m.specular *= kMatte; }},
      {8, [](MaterialRec& m) { m.reflectivity *= kMatte; }},
      {9, [](MaterialRec& m) { m.opacity *= kMatte; }},
      {10, [](MaterialRec& m) { m.addedColor *= kMatte, m.colorMix *= kMatte; }},
      {11, [](MaterialRec& m) { m.edgeOpacity *= kMatte; }},
      {12, [](MaterialRec& m) { m.diffuseFactors *= kMatte; }},
      {13, [](MaterialRec& m) { m.glossyReflection.blur *= kMatte; }},
  };
  for (const auto& [kind, change] : cases) {
    SCOPED_TRACE(kind);
    MatteSample(1, kind).ExpectChange(change);
  }
}

TEST(MatteLayer, EachSourceGoesOverItsColor) {
  const struct {
    int32_t source;
    void (*change)(MaterialRec&);
  } cases[] = {
      {2, [](MaterialRec& m) { m.surface = kMapColor; }},
      {3, [](MaterialRec& m) { m.ambientReflectance = kMapColor; }},
      {4, [](MaterialRec& m) { m.specular = kMapColor; }},
      {5, [](MaterialRec& m) { m.reflectivity = kMapColor; }},
      {6, [](MaterialRec& m) { m.transparency = kMapColor; }},
      {7, [](MaterialRec& m) { m.addedColor += kMapColor; }},
      {8, [](MaterialRec& m) { m.edgeTransparency = kMapColor; }},
      {9, [](MaterialRec& m) { m.diffuseFactors = kMapColor; }},
      {10, [](MaterialRec&) {}},
  };
  for (const auto& [source, change] : cases) {
    SCOPED_TRACE(source);
    MatteSample(source, 1).ExpectChange(change);
  }
}

TEST(MatteLayer, CoverageLetsTheOldColorThrough) {
  MatteSample sample(2, 2);
  sample.layer.image.matted = false;
  sample.ExpectChange([](MaterialRec& m) { m.surface = Blend(m.surface, kMapColor, kMatte); });
}

TEST(MatteLayer, BringsInAnotherSurface) {
  const MaterialRec other = SomeSurface(0.5f);
  MatteSample sample(2, 2);
  sample.layer.image.matted = false;
  MaterialRec override = other;
  override.attributeFlags = 1u << 9 | 1u << 8;
  sample.layer.flags |= kLayerOverrides;
  sample.layer.overrideMaterial = &override;
  MaterialRec expected = sample.material;
  expected.surface = Blend(expected.surface, kMapColor, kMatte);
  expected.reflectivity = Blend(expected.reflectivity, other.reflectivity, kMatte);
  expected.addedColor = Blend(expected.addedColor, other.addedColor, kMatte);
  expected.colorMix += (other.colorMix - expected.colorMix) * kMatte;
  sample.SampleAt({4, 4, 0});
  ExpectSame(sample.material, expected);
}

TEST(MaterialOverride, EachFlagTakesItsTerms) {
  static const MaterialRec other = SomeSurface(0.5f);
  const struct {
    int flag;
    void (*change)(MaterialRec&);
  } cases[] = {
      {15, [](MaterialRec& m) { m.surface = other.surface; }},
      {14, [](MaterialRec& m) { m.ambientReflectance = other.ambientReflectance; }},
      {13, [](MaterialRec& m) { m.specular = other.specular, m.diffuseKnee = other.diffuseKnee; }},
      {12, [](MaterialRec& m) { m.specularExponent = other.specularExponent; }},
      {11, [](MaterialRec& m) { m.transparency = other.transparency, m.opacity = other.opacity; }},
      {10, [](MaterialRec& m) { m.refractionIndex = other.refractionIndex; }},
      {9, [](MaterialRec& m) { m.reflectivity = other.reflectivity; }},
      {8, [](MaterialRec& m) { m.addedColor = other.addedColor, m.colorMix = other.colorMix; }},
      {7, [](MaterialRec& m) { m.falloffPower = other.falloffPower; }},
      {6,
       [](MaterialRec& m) {
         m.edgeTransparency = other.edgeTransparency, m.edgeOpacity = other.edgeOpacity;
       }},
      {5, [](MaterialRec& m) { m.diffuseFactors = other.diffuseFactors; }},
      {4, [](MaterialRec& m) { m.diffuseExponent = other.diffuseExponent; }},
      {3, [](MaterialRec& m) { m.specularIntensity = other.specularIntensity; }},
      {2, [](MaterialRec&) {}},
  };
  for (const auto& [flag, change] : cases) {
    SCOPED_TRACE(flag);
    MaterialRec material = SomeSurface(0.1f), expected = material, override = other;
    override.attributeFlags = 1u << flag;
    change(expected);
    BlendMaterialOverride(material, override, 1);
    ExpectSame(material, expected);
    BlendMaterialOverride(material, other, 0);
    ExpectSame(material, expected);
  }
}

}  // namespace
}  // namespace engine
