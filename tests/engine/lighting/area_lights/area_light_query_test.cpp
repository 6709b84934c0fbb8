#include "engine/lighting/area_lights/area_light_query.h"

#include <gtest/gtest.h>

#include "engine/shading/sample_defaults.h"
#include "tests/support/ray_scene.h"

using namespace engine;
using test_support::RayScene;

namespace {

// A light of two units each way, ten units above the origin and shining down.
class AreaLightAnswers : public testing::Test {
 protected:
  AreaLightAnswers() {
    group.material.specularIntensity = 1;
    group.material.translucency = {0.5f, 0.5f, 0.5f};
    light.transform = Matrix4d();
    light.transform[2][2] = -1;
    light.transform[3][2] = light.position.z = 10;
    light.direction = {0, 0, 1};
    light.color = {1, 0.5f, 0};
    light.flags3 = kLightArea;
    shape.width = shape.height = 2;
    shape.halfDiagonal = std::sqrt(2);
    sampler.shape = &shape;
    light.sampler = &sampler;
    EXPECT_TRUE(light.sampler->Build(light));
    SetSampleDefaults(sample);
    sample.material = &group.material;
    sample.group = &group;
    sample.eye = {0, 0, 1};
    sample.flags = kFeatureSpecular;
  }

  RayScene scene;
  GroupRec& group = scene.AddGroup();
  AreaLightShape shape;
  AreaLightSampler sampler;
  LightRec light;
  ShadingSampleRec sample;
};

}  // namespace

TEST_F(AreaLightAnswers, TellGatheringRaysWhatArrives) {
  AreaLightQuery query(sample, light, {0, 0, 1}, 819);
  ASSERT_TRUE(query.MayReach() && query.Evaluate(false));
  Color3 color;
  Point direction;
  ASSERT_TRUE(query.ResolveForGI(color, direction));
  EXPECT_NEAR(color.red, 1, 0.01);
  EXPECT_NEAR(color.green, 0.5, 0.01);
  EXPECT_NEAR(direction.z, 1, 1e-4);
  ASSERT_TRUE(query.SpecularForGI(color, direction));
  EXPECT_GT(color.red, 0.1);
  EXPECT_NEAR(direction.z, 1, 1e-3);

  WholeLight whole;
  ASSERT_TRUE(ShdwAreaLightForRay(light, {}, whole));
  EXPECT_NEAR(whole.color.red, 1, 0.01);
}

TEST_F(AreaLightAnswers, CountLightFromBehindOnTranslucentSurfacesAlone) {
  const Vec3 away{0, 0, -1};
  EXPECT_FALSE(AreaLightQuery(sample, light, away, 819).MayReach());
  sample.flags |= kFeatureTranslucency;
  AreaLightQuery query(sample, light, away, 819);
  ASSERT_TRUE(query.MayReach() && query.Evaluate(false));
  Color3 color;
  Point direction;
  ASSERT_TRUE(query.ResolveForGI(color, direction));
  EXPECT_NEAR(color.red, 0.5, 0.01);
  EXPECT_NEAR(direction.z, 1, 1e-4);
}

// A question that a ray asks on behalf of another one leaves that one's parts alone.
TEST_F(AreaLightAnswers, MayNest) {
  SeenParts outer(3);
  outer.parts[2].light = 7;
  {
    SeenParts inner(1000);
    std::ranges::fill(inner.parts, SeenPart());
  }
  AreaLightQuery(sample, light, {0, 0, 1}, 819).Evaluate(false);
  EXPECT_EQ(outer.parts[2].light, 7);
}
