#include "plugins/edgrel/edge_cache.h"

#include <algorithm>
#include <numbers>
#include <numeric>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "plugins/sdk/welder.h"

namespace plugins {

using namespace plugin_protocol;

Vector3 NearestAxis(const Vector3& vector) {
  const float x = std::abs(vector.x), y = std::abs(vector.y), z = std::abs(vector.z);
  if (x >= y && x >= z) return {vector.x < 0 ? -1.0f : 1.0f, 0, 0};
  if (y >= z) return {0, vector.y < 0 ? -1.0f : 1.0f, 0};
  return {0, 0, vector.z < 0 ? -1.0f : 1.0f};
}

int EdgeCacheNode::Facet::CornerCount() const {
  int count = 1;
  while (count < 4 && corners[count] != kNone) ++count;
  return count;
}

// ---- The mesh, from the host ----

template <class Block>
static bool Ask(GeometryQueryFunction query, uint32_t request, Block& block) {
  return query(request, sizeof block, &block) == 0;
}

// All references of a group's vertices or facets, in order.
static bool LoadReferences(GeometryQueryFunction query, uint32_t request, void* group,
                           PluginArray<uint32_t>& references) {
  QueryReferencesBlock block{group, 1, uint32_t(references.size()), references.data()};
  if (!references.empty() && !Ask(query, request, block)) return false;
  std::ranges::sort(references);
  return true;
}

static PluginArray<Vector3> KeptPoints(const Welder& welder) {
  PluginArray<Vector3> points(welder.Count());
  for (uint32_t i = 0; i < points.size(); ++i) points[i] = welder[i];
  return points;
}

bool EdgeCacheNode::Load(void* group, GeometryQueryFunction query) {
  QueryGroupBlock mesh{};
  mesh.group = group;
  if (!Ask(query, Code("GETG"), mesh) || !(mesh.parts & kHasNormals)) return false;
  PluginArray<uint32_t> vertexReferences(mesh.vertexCount), facetReferences(mesh.facetCount);
  if (!LoadReferences(query, Code("VREF"), group, vertexReferences)) return false;
  if (!LoadReferences(query, Code("FREF"), group, facetReferences)) return false;

  facets.reserve(facetReferences.size());
  for (const uint32_t reference : facetReferences) {
    QueryFacetBlock stored{};
    stored.group = group;
    stored.facet = reference;
    if (!Ask(query, Code("GETF"), stored) || stored.vertexCount > 4) return false;
    Facet& facet = facets.emplace_back(Facet{reference, {kNone, kNone, kNone, kNone}});
    for (uint32_t i = 0; i < stored.vertexCount; ++i) {
      const auto found = std::ranges::lower_bound(vertexReferences, stored.vertices[i]);
      if (found == vertexReferences.end() || *found != stored.vertices[i]) return false;
      facet.corners[i] = int32_t(found - vertexReferences.begin());
    }
  }

  Welder places, directions;
  vertices.reserve(vertexReferences.size());
  for (const uint32_t reference : vertexReferences) {
    QueryVertexBlock stored{};
    stored.group = group;
    stored.vertex = reference;
    if (!Ask(query, Code("GETV"), stored)) return false;
    const auto [x, y, z] = stored.position;
    const Vector3 normal = Normalize({stored.normal[0], stored.normal[1], stored.normal[2]});
    vertices.push_back({places.Join({float(x), float(y), float(z)}), directions.Join(normal)});
  }
  positions = KeptPoints(places);
  normals = KeptPoints(directions);
  return true;
}

// ---- Hard edges ----

// From the corner whose place comes first, by x, y and z.
struct EdgeCacheNode::FacetEdge {
  auto Places() const { return std::tie(startRank, endRank); }
  uint32_t startRank, endRank;
  int32_t start, end;
  uint32_t number;
};

PluginArray<EdgeCacheNode::FacetEdge> EdgeCacheNode::SortEdges() const {
  PluginArray<uint32_t> order(positions.size()), ranks(positions.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::sort(order, [&](uint32_t a, uint32_t b) { return Compare(positions[a], positions[b]) < 0; });
  for (uint32_t i = 0; i < order.size(); ++i) ranks[order[i]] = i;

  PluginArray<FacetEdge> edges;
  edges.reserve(4 * facets.size());
  for (const Facet& facet : facets) {
    const int count = facet.CornerCount();
    for (int i = 0; count > 2 && i < count; ++i) {
      int32_t start = facet.corners[i], end = facet.corners[(i + 1) % count];
      if (ranks[vertices[end].position] < ranks[vertices[start].position]) std::swap(start, end);
      edges.push_back({ranks[vertices[start].position], ranks[vertices[end].position], start, end,
                       uint32_t(edges.size())});
    }
  }
  std::ranges::sort(
      edges, {}, [](const FacetEdge& edge) { return std::tuple_cat(edge.Places(), std::tie(edge.number)); });
  return edges;
}

// A vertex has room for two edges.
void EdgeCacheNode::Link(int32_t from, int32_t to, int32_t normal) {
  int32_t& record = vertices[from].edges;
  if (record == kNone) {
    record = int32_t(vertexEdges.size());
    vertexEdges.emplace_back();
  }
  VertexEdges& edges = vertexEdges[record];
  for (int i = 0; i < 2; ++i) {
    if (edges.neighbors[i] != kNone) continue;
    edges.neighbors[i] = to;
    edges.normals[i] = normal;
    return;
  }
}

// Two facets share an edge when it has the same places. Each of them keeps the normal between both for one
// end.
void EdgeCacheNode::FindHardEdges() {
  const PluginArray<FacetEdge> edges = SortEdges();
  const auto linkIfHard = [&](int32_t a, int32_t b, const FacetEdge& edge) {
    if (vertices[a].normal == vertices[b].normal) return;
    const auto normal = int32_t(edgeNormals.size());
    edgeNormals.push_back(Normalize(NormalOf(a) + NormalOf(b)));
    Link(edge.start, edge.end, normal);
    Link(edge.end, edge.start, normal);
  };
  for (size_t i = 1; i < edges.size(); ++i) {
    const FacetEdge &first = edges[i - 1], &second = edges[i];
    if (first.Places() != second.Places()) continue;
    linkIfHard(first.start, second.start, first);
    linkIfHard(first.end, second.end, second);
  }
}

// ---- Only what is near hard edges stays ----

bool EdgeCacheNode::IsAtHardEdge(const Facet& facet) const {
  const int count = facet.CornerCount();
  return count > 2 && std::any_of(facet.corners, facet.corners + count,
                                  [&](int32_t vertex) { return vertices[vertex].edges != kNone; });
}

// Takes the records out that nothing uses. The new number of each one that stays replaces the mark.
template <class Record>
static void Compact(PluginArray<Record>& records, PluginArray<int32_t>& marks) {
  int32_t count = 0;
  for (size_t i = 0; i < records.size(); ++i) {
    if (marks[i] == 0) continue;
    marks[i] = count;
    records[count++] = records[i];
  }
  records.resize(size_t(count));
  records.shrink_to_fit();
}

void EdgeCacheNode::DropSmoothFacets() {
  std::erase_if(facets, [&](const Facet& facet) { return !IsAtHardEdge(facet); });
  facets.shrink_to_fit();

  PluginArray<int32_t> vertexNumbers(vertices.size());
  for (const Facet& facet : facets) {
    for (int i = 0; i < facet.CornerCount(); ++i) vertexNumbers[facet.corners[i]] = 1;
  }
  Compact(vertices, vertexNumbers);
  for (Facet& facet : facets) {
    for (int i = facet.CornerCount() - 1; i >= 0; --i) facet.corners[i] = vertexNumbers[facet.corners[i]];
  }
  for (VertexEdges& edges : vertexEdges) {
    for (int32_t& neighbor : edges.neighbors) {
      if (neighbor != kNone) neighbor = vertexNumbers[neighbor];
    }
  }

  PluginArray<int32_t> positionNumbers(positions.size()), normalNumbers(normals.size());
  for (const Vertex& vertex : vertices) positionNumbers[vertex.position] = normalNumbers[vertex.normal] = 1;
  Compact(positions, positionNumbers);
  Compact(normals, normalNumbers);
  for (Vertex& vertex : vertices) {
    vertex.position = uint32_t(positionNumbers[vertex.position]);
    vertex.normal = uint32_t(normalNumbers[vertex.normal]);
  }
}

// ---- Corners: where three normals meet ----

void EdgeCacheNode::FindCorners() {
  PluginArray<uint32_t> order(vertices.size());
  std::iota(order.begin(), order.end(), 0);
  const auto byPlaceAndNormal = [&](uint32_t i) {
    return std::tie(vertices[i].position, vertices[i].normal);
  };
  std::ranges::sort(order, {}, byPlaceAndNormal);
  for (size_t start = 0, end; start < order.size(); start = end) {
    int normalCount = 1;
    for (end = start + 1; end < order.size(); ++end) {
      const Vertex &before = vertices[order[end - 1]], &vertex = vertices[order[end]];
      if (vertex.position != before.position) break;
      normalCount += vertex.normal != before.normal;
    }
    if (normalCount < 3) continue;
    for (size_t i = start; i < end; ++i) {
      const int32_t edges = vertices[order[i]].edges;
      if (edges != kNone) vertexEdges[edges].corner = int32_t(cornerDirections.size());
    }
    cornerDirections.emplace_back();
  }
}

Vector3 EdgeCacheNode::SumOfNormals(const Facet& facet) const {
  Vector3 sum;
  for (int i = 0; i < facet.CornerCount(); ++i) sum = sum + NormalOf(facet.corners[i]);
  return sum;
}

// Away from the body. Each facet counts as much as its angle is wide.
void EdgeCacheNode::PointCorners() {
  for (const Facet& facet : facets) {
    const int count = facet.CornerCount();
    for (int i = 0; i < count; ++i) {
      const int32_t edges = vertices[facet.corners[i]].edges;
      if (edges == kNone || vertexEdges[edges].corner == kNone) continue;
      const Vector3& place = PositionOf(facet.corners[i]);
      const Vector3 next = Normalize(PositionOf(facet.corners[(i + 1) % count]) - place);
      const Vector3 previous = Normalize(PositionOf(facet.corners[(i + count - 1) % count]) - place);
      const float angle = std::acos(std::clamp(Dot(next, previous), -1.0f, 1.0f));
      Vector3 share = Cross(next, previous) * (angle / std::numbers::pi_v<float>);
      if (Dot(share, SumOfNormals(facet)) < 0) share = -share;
      Vector3& direction = cornerDirections[vertexEdges[edges].corner];
      direction = direction + share;
    }
  }
  for (Vector3& direction : cornerDirections) direction = Normalize(direction);
}

bool EdgeCacheNode::EdgrelBuildEdgeCache(void* group, GeometryQueryFunction query) try {
  if (!Load(group, query)) return false;
  FindHardEdges();
  DropSmoothFacets();
  FindCorners();
  PointCorners();
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

// ---- One facet ----

Vector3 EdgeCacheNode::EdgeNormal(int32_t from, int32_t to) const {
  const int32_t record = vertices[from].edges;
  for (int i = 0; record != kNone && i < 2; ++i) {
    if (vertexEdges[record].neighbors[i] == to) return edgeNormals[vertexEdges[record].normals[i]];
  }
  return NormalOf(from);
}

BevelledFacet::Edge EdgeCacheNode::EdgeBetween(int32_t from, int32_t to) const {
  const Vector3 &start = PositionOf(from), &end = PositionOf(to), way = end - start;
  const Vector3 startNormal = EdgeNormal(from, to), endNormal = EdgeNormal(to, from);
  const float length = Length(way);
  if (length < kHardlyAnyLength) {
    const Vector3 middle = (start + end) * 0.5f;
    return {middle, middle, {}, 0, startNormal, endNormal};
  }
  return {start, end, way * (1 / length), length, startNormal, endNormal};
}

bool EdgeCacheNode::Find(uint32_t facetReference, BevelledFacet& out) const {
  const auto found = std::ranges::lower_bound(facets, facetReference, {}, &Facet::reference);
  if (found == facets.end() || found->reference != facetReference) return false;
  out.edgeCount = out.cornerCount = 0;
  out.normal = SumOfNormals(*found);
  std::pair<int32_t, int32_t> listed[BevelledFacet::kMostEdges];
  for (int i = 0; i < found->CornerCount(); ++i) {
    const int32_t vertex = found->corners[i], record = vertices[vertex].edges;
    if (record == kNone) continue;
    const VertexEdges& edges = vertexEdges[record];
    if (edges.corner != kNone)
      out.corners[out.cornerCount++] = {PositionOf(vertex), cornerDirections[edges.corner]};
    for (const int32_t neighbor : edges.neighbors) {
      const std::pair edge = std::minmax({vertex, neighbor});
      if (neighbor == kNone || out.edgeCount == BevelledFacet::kMostEdges) continue;
      if (std::find(listed, listed + out.edgeCount, edge) != listed + out.edgeCount) continue;
      listed[out.edgeCount] = edge;
      out.edges[out.edgeCount++] = EdgeBetween(vertex, neighbor);
    }
  }
  return true;
}

// ---- All groups ----

namespace {

using Nodes = std::unordered_map<void*, EdgeCacheNode, std::hash<void*>, std::equal_to<void*>,
                                 PluginAllocator<std::pair<void* const, EdgeCacheNode>>>;

}  // namespace

// Gone as long as it is empty, so that nothing of the host's memory is left when the library is unloaded.
static Nodes* nodes;

const EdgeCacheNode* GetEdges(void* group, GeometryQueryFunction query) try {
  if (!nodes) nodes = new Nodes;
  const auto found = nodes->find(group);
  if (found != nodes->end()) return &found->second;
  EdgeCacheNode built;
  if (!built.EdgrelBuildEdgeCache(group, query)) return nullptr;
  return &nodes->emplace(group, std::move(built)).first->second;
} catch (const std::bad_alloc&) {
  return nullptr;
}

void EdgrelClearEdgeCache() { delete std::exchange(nodes, nullptr); }

}  // namespace plugins
