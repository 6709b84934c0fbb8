#include <gtest/gtest.h>

#include <vector>

#include "tests/engine/shading/shaders/shader_of_test.h"
#include "tests/support/facet_scene.h"

namespace engine {
namespace {

using namespace plugin_protocol;

// A strip of triangles over the screen, each with three vertices of its own.
struct GeometryQueries : testing::Test {
  static constexpr uint32_t kFacets = 100;

  GeometryQueries() {
    group.vertices.stride = sizeof(VertexRec) + 16;
    group.normalPlace = sizeof(VertexRec);
    for (uint32_t i = 0; i < kFacets; ++i) {
      const double x = i / 100.0 - 0.5;
      scene.AddFacet(group, {{x, -0.3, 2}, {x + 0.1, -0.3, 2}, {x, 0.3, 3 + x}});
    }
  }

  template <class Block>
  int32_t Ask(uint32_t request, Block& block) {
    block.group = &group;
    return PluginGeometryQuery(request, sizeof block, &block);
  }
  int32_t AskForReferences(uint32_t request, uint32_t first, uint32_t count) {
    references.assign(count, 7);
    QueryReferencesBlock block = {nullptr, first, count, references.data()};
    return Ask(request, block);
  }

  test_support::FacetScene scene{64};
  GroupRec& group = scene.AddGroup(0);
  std::vector<uint32_t> references;
};

TEST_F(GeometryQueries, WalkAGroup) {
  QueryGroupBlock whole = {};
  ASSERT_EQ(Ask(FourCC("GETG"), whole), 0);
  EXPECT_EQ(whole.facetCount, kFacets);
  EXPECT_EQ(whole.vertexCount, 3 * kFacets);

  ASSERT_EQ(AskForReferences(FourCC("FREF"), 1, whole.facetCount), 0);
  for (uint32_t i = 0; i < kFacets; ++i) {
    QueryFacetBlock facet = {};
    facet.facet = references[i];
    ASSERT_EQ(Ask(FourCC("GETF"), facet), 0);
    ASSERT_EQ(facet.vertexCount, 3u);
    EXPECT_EQ(facet.vertices[3], 0u);
    QueryVertexBlock vertex = {};
    vertex.vertex = facet.vertices[2];
    ASSERT_EQ(Ask(FourCC("GETV"), vertex), 0);
    const double x = i / 100.0 - 0.5;
    EXPECT_NEAR(vertex.position[0], x, 1e-9);
    EXPECT_NEAR(vertex.position[1], 0.3, 1e-9);
    EXPECT_NEAR(vertex.position[2], 3 + x, 1e-9);
  }
}

TEST_F(GeometryQueries, TellHalvesOfQuadranglesTheCornerThatTheyLack) {
  ClcsFacetAt(&group, 0)->vertex[3] = ClcsVertexAt(&group, 7);
  ASSERT_EQ(AskForReferences(FourCC("FREF"), 1, 1), 0);
  QueryFacetBlock facet = {};
  facet.facet = references[0];
  ASSERT_EQ(Ask(FourCC("GETF"), facet), 0);
  EXPECT_EQ(facet.vertexCount, 3u);
  EXPECT_EQ(facet.vertices[3], 8u);
}

TEST_F(GeometryQueries, ShowOnlyThePartsThatVerticesHave) {
  ClcsVertexAt(&group, 4)->At<Vec3>(group.normalPlace) = {1, 2, 3};
  QueryVertexBlock vertex = {};
  vertex.vertex = 5;
  vertex.normal[1] = vertex.texture[1] = 9;
  ASSERT_EQ(Ask(FourCC("GETV"), vertex), 0);
  EXPECT_EQ(vertex.normal[1], 9);
  group.flags |= kGroupHasNormals;
  ASSERT_EQ(Ask(FourCC("GETV"), vertex), 0);
  EXPECT_EQ(vertex.normal[1], 2);
  EXPECT_EQ(vertex.texture[1], 9);
  QueryGroupBlock whole = {};
  Ask(FourCC("GETG"), whole);
  EXPECT_EQ(whole.parts, 1u << 30);
}

// While vertices are displaced they are not on the screen yet.
TEST_F(GeometryQueries, GiveVerticesAsTheyAreDuringDisplacement) {
  ShaderOfTest shader(group);
  shader.shade = [&](ShaderCallRecord& call) {
    QueryVertexBlock vertex = {};
    vertex.group = call.group;
    vertex.vertex = 3;
    ASSERT_EQ(call.queryGeometry(FourCC("GETV"), sizeof vertex, &vertex), 0);
    EXPECT_EQ(vertex.position[2], ClcsVertexAt(&group, 2)->position.z);
  };
  ShadingSampleRec sample;
  sample.group = &group;
  ScalShaderDisplacement(shader.record, sample);
  EXPECT_EQ(shader.calls, 1);
}

TEST_F(GeometryQueries, RefuseWhatIsNotThere) {
  QueryGroupBlock whole = {&group, 0, 0, 0};
  EXPECT_EQ(PluginGeometryQuery(FourCC("GETG"), sizeof whole, nullptr), -3);
  EXPECT_EQ(PluginGeometryQuery(FourCC("GETW"), sizeof whole, &whole), -1);
  EXPECT_EQ(PluginGeometryQuery(FourCC("GETG"), sizeof whole + 1, &whole), -2);

  const struct {
    uint32_t first, count;
    int32_t result;
  } ranges[] = {{1, 100, 0}, {100, 1, 0}, {0, 1, 1},         {2, 100, 1},
                {101, 1, 1}, {60, 11, 0}, {UINT32_MAX, 5, 1}};
  for (const auto& [first, count, result] : ranges) {
    EXPECT_EQ(AskForReferences(FourCC("FREF"), first, count), result) << first;
    EXPECT_EQ(references[0] == 7, result != 0) << first;
  }
  EXPECT_EQ(AskForReferences(FourCC("VREF"), 300, 1), 0);
  EXPECT_EQ(AskForReferences(FourCC("VREF"), 300, 2), 1);

  const GroupRec& other = scene.AddGroup(0);
  AskForReferences(FourCC("FREF"), 1, 1);
  for (const uint32_t reference : {0u, 1u, references[0] + 1, 3u << 8, UINT32_MAX, 1u << 20}) {
    QueryFacetBlock facet = {};
    facet.facet = reference;
    EXPECT_EQ(Ask(FourCC("GETF"), facet), -3) << reference;
  }
  QueryFacetBlock foreign = {const_cast<GroupRec*>(&other), references[0], 0, 0, {}};
  EXPECT_EQ(PluginGeometryQuery(FourCC("GETF"), sizeof foreign, &foreign), -3);
  for (const uint32_t number : {0u, 301u, UINT32_MAX}) {
    QueryVertexBlock vertex = {};
    vertex.vertex = number;
    EXPECT_EQ(Ask(FourCC("GETV"), vertex), -3) << number;
  }
}

}  // namespace
}  // namespace engine
