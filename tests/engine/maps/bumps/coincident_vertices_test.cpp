#include "engine/maps/bumps/coincident_vertices.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/scene/record_stores.h"
#include "tests/support/facet_scene.h"

namespace engine {
namespace {

class CoincidentVertices : public testing::Test {
 protected:
  CoincidentVertices() {
    group.motionPlace = sizeof(VertexRec);
    group.vertices.stride = sizeof(VertexRec) + 16;
  }
  VertexRec& Add(double x, double y = 0, double z = 0) {
    VertexRec& vertex = *ClcsAppendVertex(&group);
    vertex.position = {x, y, z};
    return vertex;
  }

  test_support::FacetScene scene{8};
  GroupRec& group = scene.AddGroup(kGroupVectorBlur);
};

TEST_F(CoincidentVertices, MeetAgainAfterTheyWereDisplaced) {
  VertexRec& far = Add(7, 1);
  VertexRec& first = Add(2, 1);
  VertexRec& other = Add(2 + 3e-5, 1);
  VertexRec& second = Add(2 + 1e-5, 1);
  ASSERT_TRUE(SortCoincidentVertices(group));
  first.position = {2, 1, 1};
  second.position = {2, 1, 2};
  other.position = far.position = {2, 1, 9};
  first.At<Vec3>(group.motionPlace) = {1, 0, 0};
  second.At<Vec3>(group.motionPlace) = {3, 0, 0};
  AverageCoincidentVertices(group);
  for (const VertexRec* vertex : {&first, &second}) {
    EXPECT_EQ(vertex->position.z, 1.5);
    EXPECT_EQ(vertex->At<Vec3>(group.motionPlace).x, 2);
  }
  EXPECT_EQ(other.position.z, 9);
  EXPECT_EQ(far.position.z, 9);
}

TEST_F(CoincidentVertices, FormChains) {
  std::vector<VertexRec*> chain;
  for (int i = 0; i < 200; ++i) chain.push_back(&Add(i * 1e-5));
  ASSERT_TRUE(SortCoincidentVertices(group));
  for (int i = 0; i < 200; ++i) chain[i]->position.y = i;
  AverageCoincidentVertices(group);
  for (const VertexRec* vertex : chain) EXPECT_NEAR(vertex->position.y, 99.5, 1e-9);
}

TEST_F(CoincidentVertices, NoneAreFine) {
  EXPECT_TRUE(SortCoincidentVertices(group));
  AverageCoincidentVertices(group);
  AverageCoincidentVertices(group);
}

}  // namespace
}  // namespace engine
