#pragma once

#include <limits>

#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

// Prepares the facets of a group whose vertices are in camera space: drops what cannot be seen, projects the
// vertices, and gives every facet its depth plane and rows.
namespace engine {

void ClcsCheckFacets(GroupRec* group);
void ClcsCalcCoordinates(GroupRec* group);
void ClcsCalcSurfaces(GroupRec* group);

// The last pass for one facet, whose vertices are on the screen; false when the facet is to be dropped. One
// that is kept though it does not show is marked as removed.
bool ClcsFacetSurface(FacetRec& facet, bool keepRemoved, SeenSides sides);

void ClcsCalcExtents(GroupRec* group);
bool ClcsGroupBoxVisible(const GroupRec* group, const Matrix4d* transform);
bool ClcsFacetPlane(FacetRec& facet);
bool ClcsFacetNormal(const FacetRec& facet, Point& normal);

// Where the vertices of a ray-traced frame lie, in camera space. A new frame starts with a new record.
struct RayTracedBounds {
  static constexpr double kNowhere = std::numeric_limits<double>::infinity();
  Point minimum{kNowhere, kNowhere, kNowhere};
  Point maximum{-kNowhere, -kNowhere, -kNowhere};
};
inline RayTracedBounds rayTracedBounds;

}  // namespace engine
