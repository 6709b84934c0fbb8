#include "engine/shading/flat_shading.h"

#include <gtest/gtest.h>

#include "tests/engine/shading/lit_surface.h"

namespace engine {
namespace {

// A triangle whose centre is the surface's point.
struct FlatFacet : LitSurface {
  VertexRec vertices[3];

  FlatFacet() {
    group.material = material;
    for (int i = 0; i < 3; ++i) facet.vertex[i] = &vertices[i];
    vertices[0].position = {-1, -1, 1};
    vertices[1].position = {1, -1, 1};
    vertices[2].position = {0, 2, 1};
    facet.flags = 2;
    facet.color = {200, 255, 100, 0};
  }
  ColorARGB Shade() {
    facet.color = {200, 255, 100, 0};
    ClcsFlatShadeFacet(group, facet);
    return facet.color;
  }
};

TEST(FlatShading, LightsTheFacetAtItsCentre) {
  FlatFacet flat;
  LightRec& light = flat.AddLight(0, 0.6, 0.8);
  EXPECT_EQ(flat.Shade(), (ColorARGB{200, 204, 80, 0}));
  light.color = {9, 9, 9};
  EXPECT_EQ(flat.Shade(), (ColorARGB{200, 255, 255, 0}));
  light.color = {-0.5f, 0, 0};
  EXPECT_EQ(flat.Shade(), (ColorARGB{200, 0, 0, 0}));
}

TEST(FlatShading, FacetsThatTakeAPlaceInMemoryGetTheirOwnLight) {
  FlatFacet flat;
  LightRec& light = flat.AddLight(0, 0, 1);
  EXPECT_EQ(flat.Shade().red, 255);
  light.flags = kLightRange;
  light.range = 10;
  for (VertexRec& vertex : flat.vertices) vertex.position.z += 4;
  EXPECT_EQ(flat.Shade().red, 128);
}

TEST(FlatShading, LinesWithoutNormalsKeepTheirColorInFog) {
  FlatFacet flat;
  flat.facet.flags = 1;
  EXPECT_EQ(flat.Shade().red, 255);
  flat.group.flags |= kGroupSolidLines;
  flat.group.featureFlags = kFeatureFog;
  frame.environment.fogKind = 1;
  frame.environment.fogEnd = 2;
  frame.environment.fogInverseLength = 0.5f;
  frame.environment.fogAmountRange = 0.5f;
  flat.vertices[0].position = {0, 0, 1};
  flat.vertices[1].position = {0, 0, 1};
  EXPECT_EQ(flat.Shade(), (ColorARGB{200, 191, 75, 0}));
}

TEST(FlatShading, NormalsOfLinesFaceTheEye) {
  struct LitVertex {
    VertexRec vertex;
    Vec3 normal;
  };
  FlatFacet flat;
  LitVertex ends[2];
  flat.AddLight(0, 0, 1);
  flat.group.flags |= kGroupSolidLines | kGroupHasNormals;
  flat.group.normalPlace = offsetof(LitVertex, normal);
  flat.facet.flags = 1;
  for (int i = 0; i < 2; ++i) {
    flat.facet.vertex[i] = &ends[i].vertex;
    ends[i].vertex.position = {0, 0, 1};
    ends[i].normal = {0, i ? 0.6f : -0.6f, 0.8f};
  }
  EXPECT_EQ(flat.Shade().red, 255);
  ends[1].normal = {};
  EXPECT_EQ(flat.Shade(), (ColorARGB{200, 255, 100, 0}));
}

}  // namespace
}  // namespace engine
