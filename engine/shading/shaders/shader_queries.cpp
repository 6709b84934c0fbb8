#include <algorithm>
#include <iterator>

#include "engine/plugins/group_description.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/record_stores.h"
#include "engine/shading/shaders/shader_state.h"
#include "engine/surfaces/projection.h"

// Shaders read the geometry of the group that they shade. They get references: numbers of vertices, from 1,
// and for facets those of the frame's table.
namespace engine {
namespace {

using namespace plugin_protocol;

enum QueryResult : int32_t {
  kAnswered = 0,
  kNoReferences = 1,
  kUnknownQuery = -1,
  kBadSize = -2,
  kNoRecord = -3
};

// ---- The group ----

int32_t QueryGroup(GroupRec& group, QueryGroupBlock& block) {
  block.vertexCount = group.vertices.count;
  block.facetCount = group.facets.count;
  block.parts = PresentParts(group);
  return kAnswered;
}

// ---- References ----

bool IsInStore(const RecordStore& store, const QueryReferencesBlock& block) {
  return block.first > 0 && uint64_t(block.first) + block.count <= uint64_t(store.count) + 1;
}

int32_t QueryFacets(GroupRec& group, QueryReferencesBlock& block) {
  if (!IsInStore(group.facets, block)) return kNoReferences;
  for (uint32_t i = 0; i < block.count; ++i) {
    const FacetRec* facet = ClcsFacetAt(&group, block.first - 1 + i);
    if (!facet) return kNoReferences;
    block.references[i] = facet->self;
  }
  return kAnswered;
}

int32_t QueryVertices(GroupRec& group, QueryReferencesBlock& block) {
  if (!IsInStore(group.vertices, block)) return kNoReferences;
  for (uint32_t i = 0; i < block.count; ++i) block.references[i] = block.first + i;
  return kAnswered;
}

// ---- One facet, one vertex ----

const FacetRec* FindFacet(const GroupRec& group, FacetRef reference) {
  if (reference % 4 != 0 || reference >> 8 == 0 || reference >> 8 >= facetTable.count) return nullptr;
  const FacetRec* facet = FacetOfRef(reference);
  return facet->self == reference && facet->group == &group ? facet : nullptr;
}

int32_t QueryFacet(GroupRec& group, QueryFacetBlock& block) {
  const FacetRec* facet = FindFacet(group, block.facet);
  if (!facet) return kNoRecord;
  block.color = WordOfColor(facet->color);
  block.vertexCount = uint32_t(facet->VertexCount());
  std::fill(std::begin(block.vertices), std::end(block.vertices), 0);
  // Half of a quadrangle also tells the corner that it lacks. Points and lines have their sizes there.
  const uint32_t slots = block.vertexCount < 3 ? block.vertexCount : 4;
  for (uint32_t i = 0; i < slots; ++i) {
    if (facet->vertex[i]) block.vertices[i] = ClcsVertexIndex(&group, facet->vertex[i]) + 1;
  }
  return kAnswered;
}

// In camera space. There all vertices lie while they are displaced, and later those of traced frames.
Point CameraPosition(const VertexRec& vertex) {
  const ShaderRec* shader = ScalCurrentShader();
  if (shader && shader->call.needFlags & kShaderDisplaces) return vertex.position;
  return ClcsVertexInSpace(vertex);
}

int32_t QueryVertex(GroupRec& group, QueryVertexBlock& block) {
  if (block.vertex == 0 || block.vertex > group.vertices.count) return kNoRecord;
  const VertexRec* vertex = ClcsVertexAt(&group, block.vertex - 1);
  if (!vertex) return kNoReferences;
  const Point position = CameraPosition(*vertex);
  block.position[0] = position.x, block.position[1] = position.y, block.position[2] = position.z;
  if (group.flags & kGroupHasColors) block.color = WordOfColor(vertex->At<ColorARGB>(group.colorPlace));
  const auto copyPart = [&](uint32_t flag, int32_t place, float(&part)[3]) {
    if (!(group.flags & flag)) return;
    const auto& vector = vertex->At<Vec3>(place);
    part[0] = vector.x, part[1] = vector.y, part[2] = vector.z;
  };
  copyPart(kGroupHasNormals, group.normalPlace, block.normal);
  copyPart(kGroupHasTextures, group.texturePlace, block.texture);
  copyPart(kGroupHasMotion, group.motionPlace, block.motion);
  return kAnswered;
}

// ---- PluginGeometryQuery ----

template <class Block, int32_t (*query)(GroupRec&, Block&)>
int32_t Answer(void* block) {
  auto& request = *static_cast<Block*>(block);
  return request.group ? query(*static_cast<GroupRec*>(request.group), request) : kNoRecord;
}

struct Query {
  uint32_t request;
  uint32_t size;
  int32_t (*answer)(void* block);
};

}  // namespace

int32_t PluginGeometryQuery(uint32_t request, uint32_t size, void* block) {
  static constexpr Query kQueries[] = {
      {Code("GETG"), sizeof(QueryGroupBlock), Answer<QueryGroupBlock, QueryGroup>},
      {Code("FREF"), sizeof(QueryReferencesBlock), Answer<QueryReferencesBlock, QueryFacets>},
      {Code("VREF"), sizeof(QueryReferencesBlock), Answer<QueryReferencesBlock, QueryVertices>},
      {Code("GETF"), sizeof(QueryFacetBlock), Answer<QueryFacetBlock, QueryFacet>},
      {Code("GETV"), sizeof(QueryVertexBlock), Answer<QueryVertexBlock, QueryVertex>},
  };
  if (!block) return kNoRecord;
  const Query* query = std::ranges::find(kQueries, request, &Query::request);
  if (query == std::end(kQueries)) return kUnknownQuery;
  return size == query->size ? query->answer(block) : kBadSize;
}

}  // namespace engine
