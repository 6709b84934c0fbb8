#include "engine/raytracing/tree/facet_intersection.h"

#include <algorithm>
#include <cmath>

#include "engine/surfaces/facet_sample.h"

namespace engine {

// ---- A point and a facet ----

bool RaytPointInFacet(const FacetRec& facet, const Point& point, FacetPlace& place) {
  const int axis = int((facet.flags & kFacetAxis) >> kFacetAxisShift) - 1;
  const auto project = [axis](const Point& p) { return DropAxis(p, axis); };

  const PlanePoint corner = project(facet.vertex[0]->InSpace()), offset = project(point) - corner;
  PlanePoint edge = project(facet.vertex[1]->InSpace()) - corner;
  for (uint32_t last = 2; last < uint32_t(facet.VertexCount()); ++last) {
    const PlanePoint lastEdge = project(facet.vertex[last]->InSpace()) - corner;
    const double area = Cross(edge, lastEdge);
    place = {last, Cross(offset, lastEdge) / area, Cross(edge, offset) / area};
    if (place.u >= -kFacetTolerance && place.v >= -kFacetTolerance &&
        place.u + place.v <= 1 + kFacetTolerance)
      return true;
    edge = lastEdge;
  }
  return false;
}

// ---- A facet and a box ----

// A triangle that planes may cut: each of the six sides of a box adds a corner at most.
struct Polygon {
  static constexpr int kMostCorners = 9;
  union {
    Point corners[kMostCorners];  // to clear them would take as long as a cut
  };
  int count = 0;
  Polygon() {}
};

// Leaves what lies beyond the limit, or before it when the side is -1.
static void Cut(const Polygon& polygon, double Point::*axis, double limit, double side, Polygon& rest) {
  rest.count = 0;
  if (polygon.count == 0) return;
  const Point* start = &polygon.corners[polygon.count - 1];
  double before = (start->*axis - limit) * side;
  for (int i = 0; i < polygon.count; ++i) {
    const Point* end = &polygon.corners[i];
    const double after = (end->*axis - limit) * side;
    // An outline that lies in the plane but for rounding may cross it more often. That makes no difference.
    const bool hasRoom = rest.count + polygon.count - i < Polygon::kMostCorners;
    if ((before >= 0) != (after >= 0) && hasRoom) {
      const double share = before / (before - after);
      Point& crossing = rest.corners[rest.count++];
      crossing = {start->x + (end->x - start->x) * share, start->y + (end->y - start->y) * share,
                  start->z + (end->z - start->z) * share};
      crossing.*axis = limit;
    }
    if (after >= 0) rest.corners[rest.count++] = *end;
    start = end;
    before = after;
  }
}

SpaceBox PartOfFacet(const FacetShape& facet, const SpaceBox& facetBox, const SpaceBox& cell) {
  if (cell.Holds(facetBox)) return facetBox;
  SpaceBox part;
  Polygon polygons[2];
  for (int last = 2; last < int(facet.vertexCount); ++last) {
    Polygon *polygon = &polygons[0], *rest = &polygons[1];
    polygon->count = 3;
    polygon->corners[0] = facet.corners[0];
    polygon->corners[1] = facet.corners[last - 1];
    polygon->corners[2] = facet.corners[last];
    const auto cut = [&](double Point::*axis, double limit, double side) {
      Cut(*polygon, axis, limit, side, *rest);
      std::swap(polygon, rest);
    };
    for (const auto axis : kCoordinates) {
      if (facetBox.minimum.*axis < cell.minimum.*axis) cut(axis, cell.minimum.*axis, 1);
      if (facetBox.maximum.*axis > cell.maximum.*axis) cut(axis, cell.maximum.*axis, -1);
    }
    for (int i = 0; i < polygon->count; ++i) part.Include(polygon->corners[i]);
  }
  return part;
}

}  // namespace engine
