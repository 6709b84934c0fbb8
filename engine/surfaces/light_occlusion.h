#pragma once

#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

// Finds the lights whose lens flares do not show, since a facet stands between them and the eye.
namespace engine {

// Lists the lights that the group may hide; false when there is none. The group's extents must be known.
bool ClcsFindHiddenLightCandidates(const GroupRec& group);

// Takes the lights that the facet hides off the list; whether any are left.
bool ClcsOccludeLights(const FacetRec& facet);

// Whether a point in the facet's plane lies within it, seen along an axis: 0 x, 1 y, 2 z.
bool ClcsPointInFacet(const FacetRec& facet, int axis, const Point& point);

}  // namespace engine
