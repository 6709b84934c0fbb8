#include "engine/shading/displacement.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"
#include "tests/engine/shading/shaders/shader_of_test.h"
#include "tests/support/facet_scene.h"
#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

using plugin_protocol::Float3;

void ExpectNear(const Point& a, const Point& b) {
  EXPECT_NEAR(a.x, b.x, 1e-5);
  EXPECT_NEAR(a.y, b.y, 1e-5);
  EXPECT_NEAR(a.z, b.z, 1e-5);
}

struct DisplacingShader : ShaderOfTest {
  explicit DisplacingShader(GroupRec& group, uint32_t needs = kShaderDisplaces) : ShaderOfTest(group, needs) {
    record.kind = MapListEntry::kShader;
  }
};

// The object stands at z = 10, twice as large, and its x axis is the camera's y axis.
class Displacement : public testing::Test {
 protected:
  Displacement() {
    group.transform[0][0] = group.transform[1][1] = 0;
    group.transform[0][1] = 2, group.transform[1][0] = -2, group.transform[2][2] = 2;
    group.transform[3][2] = 10;
    group.inverseTransform = MatrixInvert4d(group.transform);
    group.normalPlace = sizeof(VertexRec);
    group.colorPlace = group.normalPlace + sizeof(Vec3);
    group.texturePlace = group.colorPlace + sizeof(ColorARGB);
    group.bumpPlace = group.texturePlace + sizeof(Vec3);
    group.vertices.stride = (group.bumpPlace + sizeof(Matrix3f) + 7) & ~7u;
  }

  VertexRec& Add(const Point& position) {
    VertexRec& vertex = *ClcsAppendVertex(&group);
    vertex.position = position;
    return vertex;
  }
  void SetMaps(std::initializer_list<MapListEntry*> entries) {
    MapListEntry** end = &group.maps;
    for (MapListEntry* entry : entries) *end = entry, end = &entry->next;
    *end = nullptr;
  }

  test_support::FacetScene scene{8};
  GroupRec& group = scene.AddGroup(0);
};

TEST_F(Displacement, ShadersPushAlongTheirOwnAxes) {
  DisplacingShader shader(group);
  Matrix4f toShader;  // its y axis is the object's z axis, its units are half as large
  toShader[1][1] = toShader[2][2] = 0;
  toShader[0][0] = toShader[2][1] = 2, toShader[1][2] = -2;
  toShader[3][0] = 5;
  shader.SetTransform(toShader);
  ScalInitializeShader(group, shader.record);
  shader.record.call.instance = &shader;
  std::vector<Float3> seen;
  shader.shade = [&](ShaderCallRecord& call) {
    seen.push_back(call.coordinates);
    call.displacement = {3, 1, 0};
  };
  SetMaps({&shader.record});

  VertexRec& vertex = Add({-4, 2, 16});  // at (1, 2, 3) in the object
  ClcsDisplaceGroup(group);
  ExpectNear(vertex.position, {-4, 2 + 3, 16 + 1});

  // By texture coordinates, which grow here along the object's y, z and x axes.
  group.flags |= kGroupHasTextures;
  vertex.position = {};
  vertex.At<Vec3>(group.texturePlace) = {1, 2, 3};
  Matrix3f& axes = vertex.At<Matrix3f>(group.bumpPlace);
  axes[0][1] = axes[1][2] = axes[2][0] = 1;
  const auto before = shader.record.call.transform;
  ClcsDisplaceGroup(group);
  ExpectNear(vertex.position, {-3, 1, 0});
  EXPECT_EQ(std::memcmp(&before, &shader.record.call.transform, sizeof before), 0);

  ASSERT_EQ(seen.size(), 2u);
  for (const Float3& at : seen) ExpectNear({at.x, at.y, at.z}, {7, 6, -4});
}

TEST_F(Displacement, ShadersSeeTheVertex) {
  group.flags |= kGroupHasNormals | kGroupHasColors;
  DisplacingShader shader(group);
  shader.shade = [](ShaderCallRecord& call) {
    const auto& [x, y, z] = call.point->point;
    ExpectNear({x, y, z}, {0, 3, 4});
    ExpectNear({call.point->eye.x, call.point->eye.y, call.point->eye.z}, {0, -0.6, -0.8});
    EXPECT_FLOAT_EQ(call.point->eyeDistance, 5);
    EXPECT_EQ(call.point->normal.x, 1);
    EXPECT_FLOAT_EQ(call.surface->color.y, 0.2f);
  };
  SetMaps({&shader.record});
  VertexRec& vertex = Add({0, 3, 4});
  vertex.At<Vec3>(group.normalPlace) = {1, 0, 0};
  vertex.At<ColorARGB>(group.colorPlace) = {255, 0, 51, 0};
  ClcsDisplaceGroup(group);
  EXPECT_EQ(shader.calls, 1);
}

TEST_F(Displacement, EndsWithTheBoxOfAShader) {
  DisplacingShader shader(group);
  shader.record.call.fadesInBox = 1 << 24;
  shader.record.call.boxFade = {0, 0, 4};
  shader.shade = [](ShaderCallRecord& call) { call.displacement = {0, 0, 1}; };
  SetMaps({&shader.record});
  VertexRec &inside = Add({0, 0, 10}), &between = Add({0, 0, 12}), &outside = Add({0, 0, 20});
  ClcsDisplaceGroup(group);
  EXPECT_NEAR(inside.position.z, 10 + 2, 1e-5);
  EXPECT_NEAR(between.position.z, 12 + 2 * 0.75, 1e-5);
  EXPECT_EQ(outside.position.z, 20);
}

// Each source sees where those before it have put the vertex.
TEST_F(Displacement, AddsUpInTheOrderOfTheList) {
  MappedSample white(4, 4, [](int, int) { return Grey(1); });
  white.layer.image.wrapX = white.layer.image.wrapY = MapWrap::repeat;
  white.layer.flags = kLayerDisplaces | kLayerNoDepthFade;
  white.layer.displacementScale = 2;  // towards the eye
  MapLayerRec dropped = white.layer, color = white.layer;
  dropped.flags |= kLayerDropped;
  color.flags &= ~kLayerDisplaces;

  DisplacingShader shader(group), bumps(group, kShaderBumps);
  std::vector<float> seen;
  shader.shade = [&](ShaderCallRecord& call) {
    seen.push_back(call.coordinates.z);
    call.displacement = {0, 0, 0.5f};
  };
  const auto displace = [&] {
    VertexRec& vertex = Add({0, 0, 10});
    ClcsDisplaceGroup(group);
    EXPECT_NEAR(vertex.position.z, 10 - 2 + 1, 1e-5);
    FreeRecordStore(group.vertices);
  };
  SetMaps({&white.layer, &dropped, &bumps.record, &shader.record});
  displace();
  SetMaps({&shader.record, &color, &white.layer});
  displace();
  EXPECT_EQ(seen, (std::vector<float>{-1, 0}));
  EXPECT_EQ(bumps.calls, 0);
}

TEST_F(Displacement, KeepsSeamsClosed) {
  DisplacingShader shader(group);
  shader.shade = [&](ShaderCallRecord& call) { call.displacement = {0, 0, float(shader.calls)}; };
  SetMaps({&shader.record});
  VertexRec &first = Add({1, 1, 10}), &second = Add({1, 1, 10}), &other = Add({1, 2, 10});
  ClcsDisplaceGroup(group);
  EXPECT_EQ(first.position, second.position);
  EXPECT_NEAR(first.position.z, 10 + 2 * 1.5, 1e-5);
  EXPECT_NEAR(other.position.z, 10 + 2 * 3, 1e-5);
}

}  // namespace
}  // namespace engine
