#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformation.h"
#include "engine/scene/group_records.h"

// Puts vertices and facets into a group and brings them into camera space. Errors carry the tag 'RRTN'.
namespace engine {

enum class QuadSplit : uint32_t { none = 0, keepCorner = 1, plain = 2 };

VertexRec* RrtnAddVertex(GroupRec* group, double x, double y, double z);  // null when there is no room
void RrtnAddFacet(GroupRec* group, FacetRec& facet, uint32_t vertexCount, QuadSplit split);

// How far the corners of a flat facet may lie beside its plane. Many files end with the sixth decimal, and
// single precision grows coarser with the way from the origin of the object, or from the viewer, around whom
// plug-ins build. A thousandth of the facet's size does not show.
inline double FlatnessAt(const GroupRec& group, const Point& place, double size) {
  const double* const row = group.transform[3];
  const double reach = std::max(PointLength(place), PointDistance(place, {row[0], row[1], row[2]}));
  return std::min(std::max(1e-6, 2e-7 * reach), 1e-3 * size);
}

// A moving point becomes a line from where it was to where it is, thinner or darker the longer it is.
void RrtnMakeStreak(GroupRec* group, FacetRec& facet, uint32_t& vertexCount);

void RrtnTransformVertices(GroupRec* group);

// For geometry that a plug-in adds in camera space, with the transforms and deformations of its own group.
void RrtnDeformViewSpacePoint(const GroupRec* plugin, GroupDeformations& deformations, GroupRec* group,
                              VertexRec* vertex);
void RrtnSetMotionPosition(const GroupRec* plugin, const GroupRec* group, VertexRec* vertex);

}  // namespace engine
