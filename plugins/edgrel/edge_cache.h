#pragma once

#include <cstdint>
#include <span>

#include "engine/plugins/protocol/shader_protocol.h"
#include "plugins/sdk/plugin_array.h"
#include "plugins/sdk/vectors.h"

// The hard edges of meshes: those at which the two facets have different normals.
namespace plugins {

constexpr float kHardlyAnyLength = 0.00001f;

// A facet that touches a hard edge, with all that a bevel on it needs.
struct BevelledFacet {
  struct Edge {
    Vector3 start, end, direction;
    float length;                    // 0 for an edge that has hardly any; it lies in one point then
    Vector3 startNormal, endNormal;  // halfway between those of the two facets
  };
  struct Corner {
    Vector3 position, direction;  // away from the body
  };

  static constexpr int kMostEdges = 8;
  int edgeCount = 0, cornerCount = 0;
  Edge edges[kMostEdges];  // also of other facets, where these meet this one in a vertex
  Corner corners[4];
  Vector3 normal;  // the sum of those at its corners
};

class EdgeCacheNode {
 public:
  // False when memory runs out, or the group has no normals.
  bool EdgrelBuildEdgeCache(void* group, plugin_protocol::GeometryQueryFunction query);
  bool Find(uint32_t facetReference, BevelledFacet& out) const;

 private:
  static constexpr int32_t kNone = -1;
  struct Facet {
    int CornerCount() const;
    uint32_t reference;
    int32_t corners[4];  // vertices; kNone behind the last one
  };
  struct Vertex {
    uint32_t position, normal;
    int32_t edges = kNone;
  };
  struct VertexEdges {  // the hard edges that begin at a vertex
    int32_t corner = kNone;
    int32_t neighbors[2] = {kNone, kNone};
    int32_t normals[2] = {kNone, kNone};
  };
  struct FacetEdge;

  bool Load(void* group, plugin_protocol::GeometryQueryFunction query);
  PluginArray<FacetEdge> SortEdges() const;
  void FindHardEdges();
  void Link(int32_t from, int32_t to, int32_t normal);
  void DropSmoothFacets();
  void FindCorners();
  void PointCorners();

  bool IsAtHardEdge(const Facet& facet) const;
  Vector3 SumOfNormals(const Facet& facet) const;
  Vector3 EdgeNormal(int32_t from, int32_t to) const;
  BevelledFacet::Edge EdgeBetween(int32_t from, int32_t to) const;
  const Vector3& PositionOf(int32_t vertex) const { return positions[vertices[vertex].position]; }
  const Vector3& NormalOf(int32_t vertex) const { return normals[vertices[vertex].normal]; }

  PluginArray<Facet> facets;  // by their references
  PluginArray<Vertex> vertices;
  PluginArray<VertexEdges> vertexEdges;
  PluginArray<Vector3> positions, normals, edgeNormals, cornerDirections;
};

Vector3 NearestAxis(const Vector3& vector);

// Of length 1. What has hardly any length becomes the axis to which it is nearest.
inline Vector3 Normalize(const Vector3& vector) {
  const float length = Length(vector);
  return length < kHardlyAnyLength ? NearestAxis(vector) : vector * (1 / length);
}

// The group's edges, found when they are asked for first. Null when that fails.
const EdgeCacheNode* GetEdges(void* group, plugin_protocol::GeometryQueryFunction query);
void EdgrelClearEdgeCache();

}  // namespace plugins
