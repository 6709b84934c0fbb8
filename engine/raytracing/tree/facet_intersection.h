#pragma once

#include "engine/raytracing/ray_context.h"
#include "engine/raytracing/tree/bsp_nodes.h"

namespace engine {

// Points that far outside a facet still count, as a share of its edges, so that no ray passes between two.
constexpr double kFacetTolerance = 3e-7;

// For a point in the facet's plane.
bool RaytPointInFacet(const FacetRec& facet, const Point& point, FacetPlace& place);

// Around what a cell holds of a triangle or quadrangle; empty when that is nothing.
SpaceBox PartOfFacet(const FacetShape& facet, const SpaceBox& facetBox, const SpaceBox& cell);

}  // namespace engine
