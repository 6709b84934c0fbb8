#pragma once

#include "engine/raytracing/ray_context.h"

namespace engine {

// Points that far outside a facet still count, as a share of its edges, so that no ray passes between two.
constexpr double kFacetTolerance = 3e-7;

// For a point in the facet's plane.
bool RaytPointInFacet(const FacetRec& facet, const Point& point, FacetPlace& place);

}  // namespace engine
