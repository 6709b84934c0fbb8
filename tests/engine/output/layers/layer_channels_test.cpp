#include "engine/output/layers/layer_channels.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "engine/maps/map_records.h"
#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/runtime/color_math.h"
#include "engine/shading/layer_samples.h"
#include "tests/engine/shading/shaders/shader_of_test.h"

namespace engine {
namespace {

using plugin_protocol::LayerDesc;

// A surface whose samples the layers see.
struct SurfaceInLayers : LitSurface {
  SurfaceInLayers() {
    static constexpr LayerSampleServices kServices = {.begin = [] {}};
    layerSamples.services = &kServices;
  }
  ~SurfaceInLayers() { layerSamples = LayerSamples(); }

  AlphaColor Channel(int32_t channel) const {
    AlphaColor value;
    EXPECT_TRUE(EvaluateLayerChannel(channel, sample, value)) << channel;
    return value;
  }
  bool Has(int32_t channel) const {
    AlphaColor value;
    return EvaluateLayerChannel(channel, sample, value);
  }
};

// However the surface is made, its layers can be put together to what the picture shows.
TEST(LayerChannels, AddUpToTheColourOfTheSample) {
  std::mt19937 random(7);
  std::uniform_real_distribution<float> share(0, 1);
  const auto color = [&] { return Color3{share(random), share(random), share(random)}; };
  for (int i = 0; i < 100; ++i) {
    SurfaceInLayers surface;
    MaterialRec& material = surface.material;
    for (Color3* part : {&material.surface, &material.ambientReflectance, &material.specular,
                         &material.reflectivity, &material.addedColor})
      *part = color();
    material.specularExponent = 3;
    if (i % 2) {
      material.colorMix = share(random);
      material.addedColor += {2, 2, 2};  // a mix may also take light away, which no picture can show
    }
    surface.sample.flags = kFeatureSpecular | kFeatureAmbientScaled | kFeatureAddedColor;
    surface.sample.reflection = color();
    surface.sample.ambientLight = color();
    surface.AddLight(1, 0, 2).color = color();
    surface.AddLight(0, -1, 2).color = color();
    const Color3 expected = surface.Illuminated();

    const Color3 light = surface.Channel(LayerDesc::kLight).color;
    const Color3 ambient = surface.Channel(LayerDesc::kAmbientLight).color;
    Color3 sum = surface.Channel(LayerDesc::kSurface).color * (light + ambient);
    for (const int32_t part : {LayerDesc::kAddedColor, LayerDesc::kHighlights, LayerDesc::kReflection})
      sum += surface.Channel(part).color;
    EXPECT_NEAR(sum.red, expected.red, 1e-5);
    EXPECT_NEAR(sum.green, expected.green, 1e-5);
    EXPECT_NEAR(sum.blue, expected.blue, 1e-5);
    EXPECT_GT(HighestPart(surface.Channel(LayerDesc::kHighlights).color), 0);
  }
}

TEST(LayerChannels, AreTheSlotsWhereShadingFillsThem) {
  SurfaceInLayers surface;
  surface.sample.opacity = 0.5f;
  surface.material.reflectivity = {1, 0.5f, 0};
  for (const int32_t channel : {-1, 0, 1, 2, 7, 10, 16, 17}) EXPECT_FALSE(surface.Has(channel)) << channel;
  for (int32_t slot = 1; slot <= 16; ++slot) {
    EXPECT_EQ(LayrSetColourSlot(slot, {0.25f, {1, 1, 1}}), 0);
    const auto [alpha, color] = surface.Channel(slot);
    EXPECT_EQ(alpha, 0.25f);
    EXPECT_EQ(color.green, slot == LayerDesc::kMappedReflection ? 0.25f : 1);
  }
  EXPECT_EQ(LayrSetColourSlot(0, {}), -1);
  EXPECT_EQ(LayrSetColourSlot(17, {}), -1);
}

TEST(LayerChannels, TellWhichSamplesOfAPixelTheSurfaceHas) {
  SurfaceInLayers surface;
  uint8_t mask[128];
  for (int i = 0; i < 128; ++i) mask[i] = uint8_t(i + 1);
  surface.sample.coverageMask = mask;
  for (const auto& [side, bytes] : {std::pair{1u, 1}, {2u, 1}, {4u, 2}, {8u, 8}}) {
    surface.group.shadingResolution = side;
    const AlphaColor value = surface.Channel(LayerDesc::kCoverage);
    uint8_t stored[sizeof value];
    std::memcpy(stored, &value, sizeof value);
    for (int i = 0; i < 16; ++i) EXPECT_EQ(stored[i], i < bytes ? i + 1 : 0);
  }
  surface.group.shadingResolution = 16;
  EXPECT_FALSE(surface.Has(LayerDesc::kCoverage));
}

TEST(LayerChannels, TellWhereTheFirstMapLies) {
  SurfaceInLayers surface;
  EXPECT_EQ(surface.Channel(LayerDesc::kMapCoordinates).alpha, 0);
  surface.group.flags |= kGroupHasTextures;
  EXPECT_EQ(surface.Channel(LayerDesc::kMapCoordinates).alpha, 1);

  MapListEntry gradients;
  gradients.kind = MapListEntry::kSurfaceGradients;
  MapLayerRec map;
  map.image.width = 8;
  map.image.height = 4;
  map.point = {2, 3, 0.5f};
  gradients.next = &map;
  surface.group.maps = &gradients;
  const Color3 onMap = surface.Channel(LayerDesc::kMapCoordinates).color;
  EXPECT_EQ((Vec3{onMap.red, onMap.green, onMap.blue}), (Vec3{0.25f, 0.75f, 0.5f}));

  ShaderOfTest shader(surface.group);
  shader.record.call.coordinates = {1, 2, 3};
  gradients.next = &shader.record;
  const Color3 onShader = surface.Channel(LayerDesc::kMapCoordinates).color;
  EXPECT_EQ((Vec3{onShader.red, onShader.green, onShader.blue}), (Vec3{1, 2, 3}));
}

}  // namespace
}  // namespace engine
