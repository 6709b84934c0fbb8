#include "engine/lighting/area_lights/mesh_connection.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/ray_scene.h"

using namespace engine;

// Two triangles with their longest edge in common, and one far away.
TEST(MeshConnection, JoinsTrianglesInOnePlane) {
  for (const auto& [cosine, isJoined] : {std::pair{1.0, true}, {0.981, true}, {0.979, false}, {0.0, false}}) {
    test_support::RayScene scene;
    GroupRec& group = scene.AddGroup();
    const double sine = std::sqrt(1 - cosine * cosine);
    FacetRec* polygons[] = {&scene.AddFacet(group, {{0, 0, 0}, {2, 0, 0}, {1, 1, 0}}),
                            &scene.AddFacet(group, {{1, -cosine, sine}, {2, 0, 0}, {0, 0, 0}}),
                            &scene.AddFacet(group, {{0, 9, 0}, {2, 9, 0}, {1, 10, 0}})};
    GrowArray<MeshLightFacet> facets;
    MeshLightFacet facet;
    ASSERT_TRUE(facets.Append(facet));  // of another group
    for (FacetRec* polygon : polygons) {
      ASSERT_TRUE(facet.FromPolygon(*polygon, false));
      ASSERT_TRUE(facets.Append(facet));
    }
    int32_t nextComponent = 5;
    ASSERT_TRUE(MeshLightConnect(facets, 1, nextComponent));
    EXPECT_EQ(nextComponent, 7);
    EXPECT_EQ(facets.count, isJoined ? 3 : 4) << cosine;
    EXPECT_EQ(facets[0].component, -1);
    EXPECT_EQ(facets[1].component, 5);
    EXPECT_EQ(facets[facets.count - 1].component, 6);
    EXPECT_EQ(facets[1].isQuad, isJoined);
    EXPECT_NEAR(facets[1].area, isJoined ? 2 : 1, 1e-6);
    if (isJoined) {
      EXPECT_EQ(facets[1].center, (Point{1, 0, 0}));
    }
  }
}
