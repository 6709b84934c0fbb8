#include "engine/lighting/area_lights/light_image.h"

#include "engine/maps/texels/hdr_texel.h"
#include "tests/support/mapped_sample.h"
#include "tests/support/ray_scene.h"

namespace engine {
namespace {

// A light of 2 × 2, covered by a picture of 8 × 8 texels.
struct ShiningPicture {
  template <class TexelAt>
  explicit ShiningPicture(TexelAt texelAt) : picture(8, 8, texelAt) {
    picture.layer.kind = MapListEntry::kReflectionMap;
    picture.layer.projection = kPlanarPerVertex;
    picture.layer.scale = {4, 4, 1};
    picture.layer.offset = {4, 4, 0};
    picture.group.maps = &picture.layer;
    sampler.shape = &shape;
    light.transform = Matrix4d();
    light.color = {1, 1, 1};
    light.flags3 = kLightArea | kLightImageBased;
    light.gel = &picture.group;
    light.sampler = &sampler;
  }

  test_support::RayScene scene;
  MappedSample picture;
  AreaLightShape shape{.width = 2, .height = 2};
  AreaLightSampler sampler;
  LightRec light;
};

// A picture that shines keeps its own tone curve, while the light has one that is always on.
TEST(LightImage, HasTheCurveOfItsPictureOnce) {
  ShiningPicture shining([](int, int) { return Grey(0.5f); });
  ToneCurveRec own{.enabled = 1, .knee = 4, .top = 0.8f, .exponent = 2};
  shining.picture.layer.image.toneCurve = &own;
  const AreaLightSampler& sampler = shining.sampler;
  ASSERT_TRUE(shining.sampler.Build(shining.light));
  ASSERT_EQ(sampler.image, &shining.picture.layer);
  for (const AreaLightNode& node : sampler.nodes) EXPECT_NEAR(node.color.red, 0.5, 1e-3);
  EXPECT_NEAR(ImageColour(sampler, {0.5f, 1, 7}, 1).red, 0.8 * 0.75, 1e-3);
  EXPECT_NEAR(ImageColour(sampler, {0.5f, 1, 7}, 1).green, 0.8, 1e-3);
  EXPECT_EQ(own.knee, 4);
  EXPECT_EQ(own.top, 0.8f);
}

// Whatever colour they have.
TEST(LightImage, ClearTexelsShineAsThePictureBehindThem) {
  ShiningPicture shining([](int x, int) { return Grey(1, x < 4 ? 0 : 1); });
  shining.picture.layer.image.matted = false;
  shining.picture.layer.image.background = {1, {0.25f, 0.25f, 0.25f}};
  ASSERT_TRUE(shining.sampler.Build(shining.light));
  int clear = 0, solid = 0;
  for (const AreaLightNode& node : shining.sampler.nodes) {
    if (std::fabs(node.x) < node.halfWidth) continue;  // on the border
    ++(node.x < 0 ? clear : solid);
    EXPECT_NEAR(node.color.red, node.x < 0 ? 0.25 : 1, 1e-3);
  }
  EXPECT_GT(clear, 0);
  EXPECT_GT(solid, 0);
}

}  // namespace
}  // namespace engine
