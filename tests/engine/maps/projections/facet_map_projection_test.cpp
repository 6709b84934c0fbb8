#include "engine/maps/projections/facet_map_projection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/maps/projections/map_projection.h"

namespace engine {
namespace {

constexpr uint32_t kState = kLayerEnabled | kLayerProjected;

MapLayerRec Layer(int32_t projection) {
  MapLayerRec layer;
  layer.projection = projection;
  layer.scale = {100, 100, 1};
  layer.image.width = layer.image.height = 100;
  return layer;
}

TEST(FacetMapProjection, SideOfTheCubeFollowsTheNormal) {
  const struct {
    Vec3 normal;
    int32_t side;
  } cases[] = {
      {{0, 0, 1}, kCubeFront},       {{0, 0.1f, -1}, kCubeBack}, {{1, 0, 1}, kCubeFront},
      {{-1, 0.5f, -1}, kCubeBack},   {{1, 1, 0}, kCubeRight},    {{-1, 1, 0.5f}, kCubeLeft},
      {{0, 1, 1}, kCubeFront},       {{1, 1.01f, 1}, kCubeTop},  {{0, -1, 0}, kCubeBottom},
      {{1, 1.0005f, 0}, kCubeRight},
  };
  for (const auto& test : cases)
    EXPECT_EQ(TrtnCubeFace(Layer(kCubic), test.normal), test.side) << test.normal.x << ", " << test.normal.y;

  MapLayerRec turned = Layer(kCubic);
  turned.frameRotation[0][0] = turned.frameRotation[1][1] = 0;
  turned.frameRotation[0][1] = turned.frameRotation[1][0] = 1;
  EXPECT_EQ(TrtnCubeFace(turned, {1, 0, 0}), kCubeTop);
}

TEST(FacetMapProjection, NormalsFollowTheOrderOfCorners) {
  const Vec3 corners[] = {{1, 1, 5}, {3, 1, 5}, {1, 4, 5}};
  EXPECT_EQ(TrtnFacetNormal(corners, false).z, 1);
  EXPECT_EQ(TrtnFacetNormal(corners, true).z, -1);
  EXPECT_TRUE(TrtnFacetFacesMap(Matrix3f(), corners, false));
  EXPECT_FALSE(TrtnFacetFacesMap(Matrix3f(), corners, true));
  const Vec3 line[] = {{0, 0, 0}, {0, 0, 1}, {0, 0, 2}};
  EXPECT_FALSE(TrtnFacetFacesMap(Matrix3f(), line, false));
  EXPECT_EQ(TrtnFacetNormal(line, false).z, 0);
}

TEST(FacetMapProjection, CornersBecomeMapCoordinatesWhereSamplesMayInterpolate) {
  const Vec3 narrow[] = {{0.5f, 0, -1}, {0.501f, 0, -1}, {0.5f, 0.001f, -1}, {0.501f, 0.001f, -1}};
  const Vec3 wide[] = {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}, {0.5f, 0.5f, -0.5f}};
  const Matrix3f frames[4];
  for (int count = 3; count <= 4; ++count) {
    for (const bool isNarrow : {true, false}) {
      MapLayerRec layer = Layer(kSpherical);
      layer.transform[3][1] = 0.25f;
      Vec3 corners[4], again[4];
      TangentFrame tangents[4];
      std::copy_n(isNarrow ? narrow : wide, 4, corners);
      std::copy_n(corners, 4, again);
      TrtnProjectFacetVertices(layer, kSpherical, count, corners);
      EXPECT_EQ(layer.flags & kState, isNarrow ? kState : kLayerEnabled);
      TrtnProjectFacetFootprints(layer, kSpherical, count, frames, again, tangents);
      EXPECT_EQ(layer.flags & kState, isNarrow ? kState : kLayerEnabled);
      for (int i = 0; i < count; ++i) {
        Vec3 expected = isNarrow ? narrow[i] : wide[i];
        expected.y += 0.25f;
        if (isNarrow) TrtnProjectPoint(layer, kSpherical, expected);
        for (const Vec3& corner : {corners[i], again[i]}) {
          EXPECT_EQ(corner.x, expected.x);
          EXPECT_EQ(corner.y, expected.y);
          EXPECT_EQ(corner.z, expected.z);
        }
        EXPECT_NEAR(std::hypot(tangents[i].tangent.x, tangents[i].tangent.z), 1, 1e-5f);
      }
    }
  }
}

TEST(FacetMapProjection, FacetsBesideTheMapAreLeftOut) {
  const struct {
    float x, y;
    MapWrap wrapX, wrapY;
    bool isOn;
  } cases[] = {
      {0.5f, 0.5f, MapWrap::none, MapWrap::none, true},
      {1, 0.5f, MapWrap::none, MapWrap::repeat, false},
      {0.95f, 0.5f, MapWrap::none, MapWrap::none, true},
      {1, 0.5f, MapWrap::clamp, MapWrap::none, true},
      {-0.05f, 0.5f, MapWrap::none, MapWrap::none, true},
      {-0.2f, 0.5f, MapWrap::none, MapWrap::none, false},
      {0.5f, -0.2f, MapWrap::mirror, MapWrap::none, false},
      {0.5f, 7, MapWrap::none, MapWrap::mirror, true},
  };
  for (const auto& test : cases) {
    MapLayerRec layer = Layer(kPlanar);
    layer.image.wrapX = test.wrapX;
    layer.image.wrapY = test.wrapY;
    Vec3 corners[] = {{test.x, test.y, 0}, {test.x + 0.1f, test.y, 0}, {test.x, test.y + 0.1f, 0}};
    TrtnProjectFacetVertices(layer, kPlanar, 3, corners);
    EXPECT_EQ(layer.flags & kState, test.isOn ? kState : kLayerProjected) << test.x << ", " << test.y;
  }
}

TEST(FacetMapProjection, SomeLayersNeedEachSampleInTheirFrame) {
  MapLayerRec fading = Layer(kPlanar), live = Layer(kPerspective);
  fading.flags = kLayerFades | kLayerProjected;
  live.videoSource = 2;
  for (MapLayerRec* layer : {&fading, &live}) {
    Vec3 corners[] = {{5, 5, 1}, {6, 5, 1}, {5, 6, 1}};
    TrtnProjectFacetVertices(*layer, layer->projection, 3, corners);
    EXPECT_EQ(layer->flags & kState, kLayerEnabled);
    EXPECT_EQ(corners[1].x, 6);
  }
}

}  // namespace
}  // namespace engine
