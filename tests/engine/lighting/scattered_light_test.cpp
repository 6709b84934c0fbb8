#include <gtest/gtest.h>

#include "engine/lighting/light_contribution.h"
#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

// A body that takes no light, two units thick, with a white light above it. The sample lies on its upper or
// its lower side.
TEST(ScatteredLight, LeavesTheSurfaceEvenly) {
  struct Case {
    const char* name;
    float transmission, scattering, depth;
    uint32_t flags;
    bool isBehind;
    float direct, even;  // light on a surface that it meets upright
  };
  const Case cases[] = {
      {"all is direct", 1, 0, 1, 0, false, 1, 0},
      {"half of what enters", 0.5f, 0.5f, 1, 0, false, 0.75f, 0.25f},
      {"all that enters", 0.5f, 1, 1, 0, false, 0.5f, 0.5f},
      {"from behind, upright", 0.5f, 0, 1, 0, true, 0, 0.5f},
      {"as much as the surface is clear", 0, 1, 1, kMaterialVisibilityTranslucency, false, 0.25f, 0.75f},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    test_support::RayScene scene;
    GroupRec& body = scene.AddGroup();
    body.featureFlags |= kFeatureVolume | kFeatureShadows;
    body.material.surface = {1, 0.5f, 0};
    body.material.flags = test.flags;
    body.material.opacity = 0.25f;
    body.material.volumeTransmission = test.transmission;
    body.material.volumeScale = 1;
    body.material.scattering = test.scattering;
    body.material.scatteringDepth = test.depth;
    FacetRec& upper = scene.AddFacet(body, {{-9, -9, 2}, {9, -9, 2}, {0, 9, 2}});
    FacetRec& lower = scene.AddFacet(body, {{-9, -9, 0}, {9, -9, 0}, {0, 9, 0}});
    scene.Prepare();

    LightRec light;
    light.position = {0, 0, 4};
    light.color = {1, 1, 1};
    light.flags = kLightRayTracedShadows | kLightRange;
    light.range = test.isBehind ? 8 : 4;  // half of the light arrives
    light.flags2 = kLightTranslucency | 1 << 6;
    ShadingSampleRec sample;
    SetSampleDefaults(sample);
    sample.group = &body;
    sample.facet = test.isBehind ? &lower : &upper;
    sample.material = &body.material;
    sample.flags = body.featureFlags;
    sample.point = sample.surfacePoint = {0, 0, test.isBehind ? 0.0 : 2.0};
    sample.normal = {0, 0, test.isBehind ? -1.f : 1.f};

    EXPECT_EQ(LightContribution(sample, light, sample.normal), !test.isBehind);
    EXPECT_FLOAT_EQ(AnswerOf(sample, light).lit ? AnswerOf(sample, light).color.red : 0, test.direct);
    EXPECT_FLOAT_EQ(sample.ambientLight.red, test.even / 2);
    EXPECT_FLOAT_EQ(sample.ambientLight.green, test.even);  // the surface takes half of it away again
    EXPECT_EQ(sample.ambientLight.blue, 0);
  }
}

}  // namespace
}  // namespace engine
