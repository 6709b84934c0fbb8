#pragma once

#include <span>

#include "engine/raytracing/tree/bsp_nodes.h"

// What does a cell hold of a triangle or quadrangle?
namespace engine {

// The box around it; empty when that is nothing.
SpaceBox PartOfFacet(const FacetShape& facet, const SpaceBox& facetBox, const SpaceBox& cell);

// The same for several facets, to the bit, and sooner where the processor has wide registers. The numbers are
// places among the shapes and their boxes.
void PartsOfFacets(std::span<const uint32_t> numbers, const FacetShape* shapes, const SpaceBox* boxes,
                   const SpaceBox& cell, SpaceBox* parts);

}  // namespace engine
