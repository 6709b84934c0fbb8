#include "engine/raytracing/tree/facet_intersection.h"

#include "engine/surfaces/facet_sample.h"

namespace engine {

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

}  // namespace engine
