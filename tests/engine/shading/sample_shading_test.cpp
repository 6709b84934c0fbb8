#include "engine/shading/sample_shading.h"

#include <cmath>

#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/scene/packed_color.h"
#include "engine/surfaces/projection.h"
#include "tests/engine/shading/one_facet.h"

using namespace engine;

namespace {

using SampleShading = OneFacet;

TEST_F(SampleShading, VertexColorsBlendAcrossTheFacet) {
  group.renderingLevel = 1;
  group.flags |= kGroupHasColors;
  vertices[0].color = {255, 0, 0, 0};
  vertices[1].color = {255, 240, 0, 0};
  vertices[2].color = {255, 240, 240, 80};
  vertices[3].color = {255, 0, 240, 0};
  PrepareFacetShading(band);
  EXPECT_EQ(Shade(0, 0), vertices[0].color);
  EXPECT_EQ(Shade(16, 0), vertices[1].color);
  EXPECT_EQ(Shade(16, 16), vertices[2].color);
  EXPECT_EQ(Shade(4, 8), (ColorARGB{255, 60, 120, 10}));

  SetCorners({{0, 0, kDepth}, {16, 0, kDepth}, {0, 16, kDepth}});
  vertices[2].color = {255, 0, 240, 80};
  PrepareFacetShading(band);
  EXPECT_EQ(Shade(4, 8), (ColorARGB{255, 60, 120, 40}));

  facet.flags |= kFacetPlain;
  facet.color = {255, 1, 2, 3};
  PrepareFacetShading(band);
  EXPECT_EQ(Shade(4, 8), facet.color);
}

TEST_F(SampleShading, NormalsFaceTheCameraAndHaveUnitLength) {
  group.flags |= kGroupHasNormals;
  const float half = std::sqrt(0.5f);
  struct Case {
    const char* name;
    Vec3 first, second;  // of the left and the right corners
    Vec3 middle;
  } cases[] = {
      {"alike, not of unit length", {0, 0, -3}, {0, 0, -3}, {0, 0, -1}},
      {"away from the camera", {half, 0, half}, {half, 0, half}, {-half, 0, -half}},
      {"none", {}, {}, {0, 0, -1}},
      {"none on one side", {}, {0, -1, 0}, {0, -half, -half}},
      {"across", {1, 0, 0}, {0, 0, -1}, {half, 0, -half}},
      {"opposed", {1, 0, 0}, {-1, 0, 0}, {0, 0, -1}},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    vertices[0].normal = vertices[3].normal = test.first;
    vertices[1].normal = vertices[2].normal = test.second;
    PrepareFacetShading(band);
    Shade(8, 8);
    const Vec3& normal = band.sample.normal;
    EXPECT_NEAR(normal.x, test.middle.x, 1e-6);
    EXPECT_NEAR(normal.y, test.middle.y, 1e-6);
    EXPECT_NEAR(normal.z, test.middle.z, 1e-6);
  }
}

// Seen from the eye, columns and rows are ten units apart at the facet's depth of ten.
TEST_F(SampleShading, LightFallsOnThePointThatShows) {
  LightRec light;
  light.position = {0, 0, kDepth - 5};
  light.color = {1, 1, 1};
  light.flags2 = 1 << 6;  // active in every pass
  lights.first = lights.firstOfAll = &light;
  UsePerspective();
  PrepareFacetShading(band);
  EXPECT_EQ(Shade(0, 0), kOpaqueWhite);
  EXPECT_EQ(Shade(1, 0).red, std::lround(255 * 5 / std::hypot(5, 10)));
  EXPECT_EQ(Shade(1, 2).red, std::lround(255 * 5 / std::hypot(5, 10, 20)));
  lights = {};
}

// Tints, falloff and premultiplied opacity change the working material of every sample.
TEST_F(SampleShading, ASampleLeavesNoTraceInTheNext) {
  frame.environment.ambientTotal = {0.5f, 0.5f, 0.5f};
  facet.color = {255, 200, 100, 50};
  MaterialRec& material = group.material;
  material.opacity = 0.5f;
  material.addedColor = {0.2f, 0.2f, 0.2f};
  material.diffuseFactors = {0.9f, 0.8f, 0.7f};
  material.ambientReflectance = {0.9f, 0.9f, 0.9f};
  material.colorMix = 0.25f;
  for (int i = 0; i < 6; ++i) material.termWeight[i] = 0.5f, material.termPower[i] = 2;
  group.featureFlags = kFeatureAmbientScaled | kFeatureAddedColor | kFeatureDiffuseFactors |
                       kFeatureTintAddedColor | kFeaturePremultiplied | kFeatureAngleFalloff;
  group.channels = ~0u;
  group.flags |= kGroupTransparent | kGroupTransparencyPass;
  UsePerspective();

  PrepareFacetShading(band);
  const ColorARGB first = Shade(8, 8);
  const uint32_t transmission = band.transmissionWord;
  EXPECT_GT(first.red, first.blue);
  Shade(1, 15);
  EXPECT_EQ(Shade(8, 8), first);
  EXPECT_EQ(band.transmissionWord, transmission);
}

TEST_F(SampleShading, VertexColorsCanCarryLight) {
  group.flags |= kGroupHasColors | kGroupVertexLight;
  facet.color = {255, 200, 100, 50};
  for (int i = 0; i < 4; ++i) {
    const float brightness = i == 1 || i == 2 ? 3 : 1;  // to the right
    PackColorExp(&vertices[i].color.alpha, 0.25f * brightness, 0.5f * brightness, 0);
  }
  PrepareFacetShading(band);
  const ColorARGB middle = Shade(8, 8);
  EXPECT_EQ(middle.alpha, 255);
  EXPECT_NEAR(middle.red, 100, 1);
  EXPECT_NEAR(middle.green, 100, 1);
  EXPECT_NEAR(middle.blue, 0, 1);
}

// Shadow buffers are looked up over the whole block, whichever of its samples is shaded.
TEST_F(SampleShading, ShadowsGetTheCornersOfTheBlock) {
  ShadowSettingsRec settings;
  LightRec light;
  light.shadow = &settings;
  lights.first = lights.firstOfAll = &light;
  group.featureFlags = kFeatureFootprints | kFeaturePlaneShadows;
  group.shadingResolution = 2;
  UsePerspective();
  facet.depthPlane[0] = 1e-3;
  for (const bool again : {false, true}) {
    PrepareFacetShading(band);
    constexpr int32_t kBlocks[][2] = {{6, 4}, {8, 4}, {10, 4}, {2, 6}, {6, 6}, {8, 8}};
    for (const auto& [column, row] : kBlocks) {
      SCOPED_TRACE(testing::Message() << again << ' ' << column << ' ' << row);
      ShadeSample(band, column + 1, row, column, row);
      const int32_t corners[4][2] = {
          {column, row}, {column, row - 2}, {column - 2, row - 2}, {column - 2, row}};
      for (int i = 0; i < 4; ++i) {
        const Point expected = ClcsProjectOnFacetPlane(facet, corners[i][0], corners[i][1]);
        const Point& corner = band.sample.pixelQuad[i];
        const double tolerance = i == 2 ? 1 : 0;  // made from the others
        EXPECT_NEAR(corner.x, expected.x, tolerance);
        EXPECT_NEAR(corner.y, expected.y, tolerance);
        EXPECT_NEAR(corner.z, expected.z, tolerance);
      }
    }
    facet.depthPlane[1] = 1e-3;  // as if it were the next facet, from the block where this one ended
  }
  EXPECT_TRUE(band.sample.flags & kFeaturePlaneShadows);

  SetCorners({{0, 0, -0.1}, {16, 0, -0.1}});  // a line has no plane to compare with
  group.flags |= kGroupPolylines | kGroupSolidLines | kGroupHasNormals;
  PrepareFacetShading(band);
  EXPECT_TRUE(band.switches.lit);
  EXPECT_FALSE(band.sample.flags & kFeaturePlaneShadows);
  lights = {};
}

}  // namespace
