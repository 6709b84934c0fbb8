#pragma once

#include <cstdint>
#include <span>

#include "engine/runtime/growable_array.h"
#include "engine/scene/group_records.h"

// The edges that facets share with each other.
namespace engine {

struct FacetEdge {
  uint32_t lower = 0, upper = 0;  // numbers of its vertices
  // How many have it, counted up to 2: triangles into which facets are divided, and polygons whose corners
  // follow each other from the lower vertex to the upper one, or back.
  uint8_t triangles = 0, upwards = 0, downwards = 0;

  uint64_t Key() const { return uint64_t{lower} << 32 | upper; }
};

// The edges of one facet. False without memory, which has been reported.
bool AddFacetEdges(std::span<const uint32_t> vertices, GrowArray<FacetEdge>& edges);
// Once all facets are there: each edge is left once, and they follow each other by their keys.
void JoinFacetEdges(GrowArray<FacetEdge>& edges);

// Both for all facets of a group.
bool FindFacetEdges(GroupRec& group, GrowArray<FacetEdge>& edges);

}  // namespace engine
