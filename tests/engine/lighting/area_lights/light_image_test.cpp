#include "engine/lighting/area_lights/light_image.h"

#include "engine/maps/texels/hdr_texel.h"
#include "tests/support/mapped_sample.h"
#include "tests/support/ray_scene.h"

// A picture that shines keeps its own tone curve, while the light has one that is always on.
TEST(LightImage, HasTheCurveOfItsPictureOnce) {
  using namespace engine;
  test_support::RayScene scene;
  MappedSample picture(8, 8, [](int, int) { return Grey(0.5f); });
  ToneCurveRec own{.enabled = 1, .knee = 4, .top = 0.8f, .exponent = 2};
  picture.layer.kind = MapListEntry::kReflectionMap;
  picture.layer.projection = kPlanarPerVertex;
  picture.layer.scale = {4, 4, 1};
  picture.layer.offset = {4, 4, 0};
  picture.layer.image.toneCurve = &own;
  picture.group.maps = &picture.layer;

  AreaLightShape shape{.width = 2, .height = 2};
  AreaLightSampler sampler;
  sampler.shape = &shape;
  LightRec light;
  light.transform = Matrix4d();
  light.color = {1, 1, 1};
  light.flags3 = kLightArea | kLightImageBased;
  light.gel = &picture.group;
  light.sampler = &sampler;
  ASSERT_TRUE(light.sampler->Build(light));
  ASSERT_EQ(sampler.image, &picture.layer);
  for (const AreaLightNode& node : sampler.nodes) EXPECT_NEAR(node.color.red, 0.5, 1e-3);
  EXPECT_NEAR(ImageColour(sampler, {0.5f, 1, 7}, 1).red, 0.8 * 0.75, 1e-3);
  EXPECT_NEAR(ImageColour(sampler, {0.5f, 1, 7}, 1).green, 0.8, 1e-3);
  EXPECT_EQ(own.knee, 4);
  EXPECT_EQ(own.top, 0.8f);
}
