#pragma once

#include <cstdint>

#include "engine/scene/deformations/deformation.h"
#include "engine/scene/group_records.h"

// Puts vertices and facets into a group and brings them into camera space. Errors carry the tag 'RRTN'.
namespace engine {

enum class QuadSplit : uint32_t { none = 0, keepCorner = 1, plain = 2 };

VertexRec* RrtnAddVertex(GroupRec* group, double x, double y, double z);  // null when there is no room
void RrtnAddFacet(GroupRec* group, FacetRec& facet, uint32_t vertexCount, QuadSplit split);

// A moving point becomes a line from where it was to where it is, thinner or darker the longer it is.
void RrtnMakeStreak(GroupRec* group, FacetRec& facet, uint32_t& vertexCount);

void RrtnTransformVertices(GroupRec* group);

// For geometry that a plug-in adds in camera space, with the transforms and deformations of its own group.
void RrtnDeformViewSpacePoint(const GroupRec* plugin, GroupDeformations& deformations, GroupRec* group,
                              VertexRec* vertex);
void RrtnSetMotionPosition(const GroupRec* plugin, const GroupRec* group, VertexRec* vertex);

}  // namespace engine
