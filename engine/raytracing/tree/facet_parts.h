#pragma once

#include <span>

#include "engine/raytracing/tree/space_box.h"
#include "engine/scene/group_records.h"

// What does a cell hold of a triangle or quadrangle?
namespace engine {

struct FacetShape {
  Point corners[4];  // in camera space; triangles repeat the last one
  int vertexCount;
};
FacetShape ShapeOf(const FacetRec& facet);
SpaceBox BoxOf(const FacetShape& shape);

// The box around it; empty when that is nothing.
SpaceBox PartOfFacet(const FacetShape& facet, const SpaceBox& cell);

// The same for several facets, to the bit, and sooner where the processor has wide registers.
void PartsOfFacets(std::span<const FacetRec* const> facets, const SpaceBox& cell, SpaceBox* parts);

}  // namespace engine
