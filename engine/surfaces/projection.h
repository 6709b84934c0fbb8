#pragma once

#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"

// Between camera space and the screen. There x counts columns and y rows of samples, from the middle of the
// view; the third coordinate is the stored depth: -1 / z in perspective, z itself without.
namespace engine {

// Works out what follows from its scale, aspect and offsets.
void FinishProjection(Projection& projection);

void ClcsProjectPoint(double& x, double& y, double& z);
void ClcsProjectPointAlt(double& x, double& y, double& z);  // as the previous frame's camera saw it

inline void ClcsUnprojectPoint(double& x, double& y, double& depth) {
  const Projection& projection = frame.camera.projection;
  if (projection.hasOffsetOrAspect) {
    x -= projection.offsetX;
    y = (y - projection.offsetY) * projection.inverseAspect;
  }
  if (projection.perspective) {
    depth = -1 / depth;
    x *= depth;
    y *= depth;
  }
  x *= projection.inverseScale;
  y *= projection.inverseScale;
}

// A vertex of a group that was projected, back in camera space. Traced frames have kept it.
inline Point ClcsVertexInSpace(const VertexRec& vertex) {
  if (frame.settings.rayTracing) return vertex.InSpace();
  Point position = vertex.position;
  ClcsUnprojectPoint(position.x, position.y, position.z);
  return position;
}

inline double FacetDepthAt(const FacetRec& facet, double screenX, double screenY) {
  return facet.depthPlane[2] + facet.depthPlane[1] * screenY + facet.depthPlane[0] * screenX;
}

// The point of the facet's plane that shows at a position of the screen.
inline Point ClcsProjectOnFacetPlane(const FacetRec& facet, double screenX, double screenY) {
  Point point{screenX, screenY, FacetDepthAt(facet, screenX, screenY)};
  ClcsUnprojectPoint(point.x, point.y, point.z);
  return point;
}

bool IsBeyondClipPlane(const Point& point);  // where it is cut away; false without a clip plane

// Behind the near plane or on the wrong side of the clip plane.
bool IsPointClipped(const Point& point);

// Where the way from a kept point to a clipped one leaves the visible space.
void ClcsClipEdgePoint(const Point& kept, const Point& clipped, Point& crossing);

}  // namespace engine
