#include <gtest/gtest.h>

#include "engine/maps/bumps/map_displacement.h"
#include "engine/scene/record_stores.h"
#include "tests/support/facet_scene.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

// A white map that pushes by two units against its z axis, which is the camera's.
class MapDisplacement : public testing::Test {
 protected:
  MapDisplacement() {
    group.motionPlace = sizeof(VertexRec);
    group.vertices.stride = sizeof(VertexRec) + 16;
    layer.image.wrapX = layer.image.wrapY = MapWrap::repeat;
    layer.flags = kLayerDisplaces;
    layer.target = kTargetHeight;
    layer.displacementScale = 2;
  }

  test_support::FacetScene scene{8};
  GroupRec& group = scene.AddGroup(0);
  MappedSample white{4, 4, [](int, int) { return Grey(1); }};
  MapLayerRec& layer = white.layer;
};

TEST_F(MapDisplacement, LeavesWhatLiesBehindTheProjection) {
  const struct {
    double z;
    uint32_t flags;
    bool moves;
  } cases[] = {
      {1, 0, true}, {0, 0, true}, {-1e-6, 0, true}, {-1e-3, 0, false}, {-1, kLayerNoDepthFade, true}};
  for (const auto& [z, flags, moves] : cases) {
    SCOPED_TRACE(z);
    layer.flags = kLayerDisplaces | flags;
    VertexRec& vertex = *ClcsAppendVertex(&group);
    vertex.position = {1, 1, z};
    ClcsDisplaceByMap(group, layer);
    EXPECT_NEAR(vertex.position.z, moves ? z - 2 : z, 1e-5);
    FreeRecordStore(group.vertices);
  }
}

TEST_F(MapDisplacement, TakesAlongWhereBlurComesFrom) {
  for (const uint32_t flags : {0u, uint32_t(kGroupVectorBlur)}) {
    group.flags = flags;
    VertexRec& vertex = *ClcsAppendVertex(&group);
    vertex.At<Vec3>(group.motionPlace) = {7, 8, 9};
    ClcsDisplaceByMap(group, layer);
    EXPECT_NEAR(vertex.At<Vec3>(group.motionPlace).z, flags ? 7 : 9, 1e-5);
    FreeRecordStore(group.vertices);
  }
}

}  // namespace
}  // namespace engine
