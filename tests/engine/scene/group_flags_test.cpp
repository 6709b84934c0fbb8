#include "engine/scene/group_flags.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/group_material.h"
#include "engine/scene/scene_services.h"

namespace engine {
namespace {

class GroupFlags : public testing::Test {
 protected:
  GroupFlags() {
    ResetErrorState();
    InitHeaps(1 << 24);
    BuildByteFractionTable();
    FrameSettings& settings = frame.settings;
    settings.renderingLevel = 4;
    settings.transparencies = settings.reflections = settings.colorBlending = settings.shadows = true;
    settings.geometricBlur = settings.vectorBlur = true;
  }
  ~GroupFlags() override {
    FreeAllHeaps();
    ResetErrorState();
    groups = {};
    frame = {};
    sceneServices = {};
  }

  static GroupRec* NewGroup(const AttributeRec& attributes = {}) {
    GroupRec* group = GrprNewGroup(-1, nullptr, false);
    GrprApplyAttributes(group, attributes);
    return group;
  }
  static GroupRec* FinishedGroup(const AttributeRec& attributes = {}, uint32_t flags = 0) {
    GroupRec* group = NewGroup(attributes);
    group->flags |= flags;
    GrprFinishGroup(group, false);
    return group;
  }
};

TEST_F(GroupFlags, ShadowsFallOnGroupsThatTakeThem) {
  constexpr uint32_t kLevel3 = 2 << 8, kLevel2 = 1 << 8;
  constexpr uint32_t kAll = kFeatureCastsShadows | kFeatureShadows | kFeaturePlaneShadows |
                            kFeatureShadowOpacity | kFeatureShadowDarkening | kFeatureFootprints;
  const struct {
    uint32_t attributes, expected;
  } cases[] = {
      {kLevel3, kFeatureCastsShadows | kFeatureShadows | kFeatureFootprints},
      {kLevel3 | kAttributeNoShadow, kFeatureShadows | kFeatureFootprints},
      {kLevel3 | kAttributePlaneShadows,
       kFeatureCastsShadows | kFeatureShadows | kFeaturePlaneShadows | kFeatureFootprints},
      {kLevel3 | kAttributeUnshadowed, kFeatureCastsShadows},
      {kLevel3 | kAttributeShadowCatcher | kAttributePlaneShadows,
       kFeatureCastsShadows | kFeatureShadowOpacity | kFeatureFootprints},
      {kLevel3 | kAttributeShadowCatcher | kAttributeUnshadowed,
       kFeatureCastsShadows | kFeatureShadowDarkening | kFeatureFootprints},
      {kLevel2 | kAttributeShadowCatcher, kFeatureCastsShadows},
  };
  for (const auto& c : cases) {
    AttributeRec attributes;
    attributes.flags = uint16_t(c.attributes);
    frame.counters.shadowLights = 1;
    EXPECT_EQ(NewGroup(attributes)->featureFlags & kAll, c.expected) << std::hex << c.attributes;
    frame.counters.shadowLights = 0;
    EXPECT_EQ(NewGroup(attributes)->featureFlags & kAll, 0u);
  }
}

TEST_F(GroupFlags, MaterialsTakeEveryAttribute) {
  AttributeRec a;
  uint8_t next = 1;
  for (ColorARGB* color :
       {&a.surface, &a.ambientReflectance, &a.specular, &a.transparency, &a.reflectivity, &a.addedColor,
        &a.edgeTransparency, &a.diffuseFactors, &a.translucency, &a.luminous, &a.causticTint}) {
    *color = {uint8_t(next + 100), next, uint8_t(next + 1), uint8_t(next + 2)};
    next += 3;
  }
  a.diffuseExponent = -2;
  a.specularIntensity = -3;
  a.refractionIndex = 0.5f;
  a.transparencyPower = 4;
  a.translucencyWeight = 5;
  a.termPowers[5] = 6;
  a.refractionBlur = 7;
  a.glossyRefraction.rays = 9;
  a.reflectionCausticSource = 10;
  a.reflectionCausticRest[2] = 11;

  MaterialRec m;
  GrprConvertMaterial(a, m);
  next = 1;
  for (const Color3* color :
       {&m.surface, &m.ambientReflectance, &m.specular, &m.transparency, &m.reflectivity, &m.addedColor,
        &m.edgeTransparency, &m.diffuseFactors, &m.translucency, &m.luminous, &m.causticTint}) {
    EXPECT_FLOAT_EQ(color->red * 255, next);
    EXPECT_FLOAT_EQ(color->blue * 255, next + 2);
    next += 3;
  }
  const struct {
    float scalar;
    int byte;
  } scalars[] = {{m.alpha, 101},    {m.initialOpacity, 104}, {m.diffuseKnee, 107},      {m.opacity, 110},
                 {m.colorMix, 116}, {m.edgeOpacity, 119},    {m.luminousThreshold, 128}};
  for (const auto& [scalar, byte] : scalars) EXPECT_FLOAT_EQ(scalar * 255, byte);
  EXPECT_EQ(m.diffuseExponent, 2);
  EXPECT_EQ(m.specularIntensity, 3);
  EXPECT_EQ(m.refractionIndex, 1);
  EXPECT_EQ(m.falloffPower, 4);
  EXPECT_EQ(m.termWeight[5], 5);
  EXPECT_EQ(m.termPower[5], 6);
  EXPECT_EQ(m.glossyRefraction.blur, 7);
  EXPECT_EQ(m.glossyRefraction.rays, 9u);
  EXPECT_EQ(m.reflectionCaustic.source, 10);
  EXPECT_EQ(m.reflectionCaustic.receiver, 11);

  frame.settings.transparencies = frame.settings.reflections = frame.settings.translucencyAllowed = false;
  GrprConvertMaterial(a, m);
  EXPECT_EQ(m.opacity, 1);
  EXPECT_EQ(m.falloffPower, 0);
  EXPECT_EQ(m.transparency.red + m.reflectivity.red + m.translucency.red, 0);
  EXPECT_EQ(m.termPower[5], 0);
  EXPECT_GT(m.specular.red, 0);
}

TEST_F(GroupFlags, HighlightsEndWhereNobodySeesThem) {
  AttributeRec attributes;
  attributes.specularExponent = -10;
  attributes.specularIntensity = 2;
  const GroupRec* group = NewGroup(attributes);
  EXPECT_EQ(group->material.specularExponent, 10);
  EXPECT_NEAR(2 * std::pow(group->highlightCutoff, 10), 1.0 / 16384, 1e-9);
}

TEST_F(GroupFlags, LinesHaveAWidthInSamples) {
  frame.settings.defaultLineWidth = 0.5f;  // 4 samples on a pixel's side
  const struct {
    float stored;
    uint32_t flags;
    uint32_t level;
    float expected;
  } cases[] = {
      {3, 0, 3, 6},     {0, 0, 3, 2},
      {-3, 0, 3, 2},    {-3, kGroupPolylines, 3, 1.5f},  // in the units of the scene
      {0.01f, 0, 0, 2}, {0.01f, kGroupPluginGeometry, 0, 0.02f},
  };
  for (const auto& c : cases) {
    GroupRec* group = NewGroup();
    group->flags = c.flags;
    AttributeRec attributes;
    attributes.lineWidth = c.stored;
    attributes.flags = uint16_t((c.level - 1) & 15) << 8;
    GrprApplyAttributes(group, attributes);
    EXPECT_FLOAT_EQ(group->lineWidth, c.expected) << c.stored << " " << c.flags;
  }
}

TEST_F(GroupFlags, VerticesCarryOnlyWhatTheGroupNeeds) {
  constexpr uint32_t kMoves = kGroupGeometricBlur;
  const struct {
    bool rayTracing;
    uint32_t flags, mapFlags;
    uint32_t vertexStride, facetStride;
  } cases[] = {
      {false, 0, 0, 24, 88},
      {false, kGroupReadsColors, 0, 32, 88},
      {false, kGroupReadsColors | kGroupOwnColor, 0, 24, 88},
      {true, kGroupReadsNormals | kGroupReadsColors, 0, 64, 120},
      {false, kGroupReadsTextures | kMoves, kMapsTexture, 48, 88},
      {false, kGroupReadsTextures, kMapsTexture | kMapsBump, 72, 88},
      {false, kGroupReadsTextures, 0, 24, 88},  // no map looks at them
      {true, 0, kMapsDisplace, 96, 136},
  };
  for (const auto& c : cases) {
    frame.settings.rayTracing = c.rayTracing;
    GroupRec* group = NewGroup();
    group->flags |= c.flags;
    group->mapFlags = c.mapFlags;
    GrprFinishGroup(group, false);
    EXPECT_EQ(group->vertices.stride, c.vertexStride) << std::hex << c.flags << " " << c.mapFlags;
    EXPECT_EQ(group->facets.stride, c.facetStride);
  }
}

TEST_F(GroupFlags, TransparentGroupsGoBehindTheOthers) {
  const auto pass = [](const AttributeRec& attributes, uint32_t features = 0) {
    GroupRec* group = NewGroup(attributes);
    group->featureFlags |= features;
    GrprFinishGroup(group, false);
    return group->flags & (kGroupTransparent | kGroupTransparencyPass);
  };
  constexpr uint32_t kBoth = kGroupTransparent | kGroupTransparencyPass;
  AttributeRec faint, clear, opaque;
  faint.transparency.alpha = 254;
  clear.transparency.green = 1;
  opaque.transparency = {0, 255, 255, 255};
  opaque.flags |= kAttributeOpaque;
  EXPECT_EQ(pass({}), 0u);
  EXPECT_EQ(pass(faint), kBoth);
  EXPECT_EQ(pass(clear), kBoth);
  EXPECT_EQ(pass(opaque), 0u);
  EXPECT_EQ(pass(clear, kFeatureRefractsRays), kGroupTransparent);
  EXPECT_EQ(pass(clear, kFeaturePremultiplied), 0u);
  frame.pass.glowGroup = 3;
  EXPECT_EQ(pass(faint), kBoth);
  EXPECT_EQ(pass(clear), 0u);
  frame.settings.transparencies = false;
  EXPECT_EQ(pass(faint), 0u);
}

TEST_F(GroupFlags, OnlyGlowingGroupsShineInTheGlowPass) {
  AttributeRec dark, glowing;
  glowing.luminous.alpha = 1;
  const auto inPass = [](const AttributeRec& attributes, int32_t glowGroup) {
    GroupRec* group = NewGroup(attributes);
    group->glowGroup = glowGroup;
    GrprFinishGroup(group, false);
    return (group->flags & kGroupInPass) != 0;
  };
  EXPECT_TRUE(inPass(dark, 0));
  frame.pass.glowGroup = 5;
  EXPECT_TRUE(inPass(glowing, 5));
  EXPECT_FALSE(inPass(glowing, 4));
  EXPECT_FALSE(inPass(dark, 5));
}

TEST_F(GroupFlags, TermsThatChangeFromSampleToSample) {
  EXPECT_EQ(FinishedGroup()->channels, 0u);
  EXPECT_EQ(FinishedGroup()->featureFlags & kFeatureAngleFalloff, 0u);

  AttributeRec attributes;
  attributes.termPowers[1] = 2;  // of the specular colour
  attributes.termPowers[2] = 2;  // of a reflectivity that is zero
  attributes.termPowers[5] = 2;  // of a translucency that is zero, but may come from a light
  const GroupRec* group = FinishedGroup(attributes);
  EXPECT_EQ(group->channels, kChannelSpecular | kChannelTranslucency);
  EXPECT_TRUE(group->featureFlags & kFeatureAngleFalloff);
  EXPECT_TRUE(group->featureFlags & kFeatureTranslucency);

  attributes = {};
  attributes.materialFlags = kMaterialDullInside | kMaterialFresnelReflection;
  group = FinishedGroup(attributes);
  EXPECT_EQ(group->channels, kChannelSpecularShape | kChannelReflectivity);
  EXPECT_EQ(group->highlightCutoff, 0);

  EXPECT_EQ(FinishedGroup({}, kGroupReadsColors)->channels, kChannelSurface | kChannelAlpha);
  EXPECT_EQ(FinishedGroup({}, kGroupReadsColors | kGroupVertexLight)->channels, 0u);
}

}  // namespace
}  // namespace engine
