#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "engine/runtime/growable_array.h"
#include "engine/scene/group_records.h"

// The edges of facets, as words with the numbers of their two vertices. Once these are sorted, edges that
// facets share follow each other.
namespace engine {

// Whichever way it is looked at.
inline uint64_t EdgeBetween(uint32_t a, uint32_t b) {
  return uint64_t{std::min(a, b)} << 32 | std::max(a, b);
}

// What a facet with these vertices has. False without memory, which has been reported.
bool AddPolygonEdges(std::span<const uint32_t> vertices, GrowArray<uint64_t>& edges);   // from start to end
bool AddTriangleEdges(std::span<const uint32_t> vertices, GrowArray<uint64_t>& edges);  // as EdgeBetween()

// All that one of them adds for the facets of a group, sorted.
bool ListEdges(GroupRec& group, decltype(AddPolygonEdges)& add, GrowArray<uint64_t>& edges);

}  // namespace engine
