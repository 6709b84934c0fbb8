#include "engine/surfaces/projection.h"

#include <algorithm>

namespace engine {

void FinishProjection(Projection& projection) {
  projection.hasOffsetOrAspect = projection.aspect != 1 || projection.offsetX != 0 || projection.offsetY != 0;
  projection.inverseScale = 1 / projection.scale;
  projection.inverseAspect = 1 / projection.aspect;
  const double farAway = projection.perspective ? 1e100 : 1;
  projection.unprojectX = projection.inverseScale * farAway;
  projection.unprojectY = projection.inverseScale * projection.inverseAspect * farAway;
}

static void Project(const Projection& projection, double& x, double& y, double& z) {
  if (projection.perspective) {
    const double inverse = 1 + z == 1 ? 1e10 : 1 / z;
    x *= inverse;
    y *= inverse;
    z = -inverse;
  }
  x *= projection.scale;
  y *= projection.scale;
  if (projection.hasOffsetOrAspect) {
    x += projection.offsetX;
    y = y * projection.aspect + projection.offsetY;
  }
}

void ClcsProjectPoint(double& x, double& y, double& z) { Project(frame.camera.projection, x, y, z); }
void ClcsProjectPointAlt(double& x, double& y, double& z) { Project(frame.camera.motionProjection, x, y, z); }

static double ClipPlaneAt(const Point& point) {
  const Camera& camera = frame.camera;
  return camera.clipA * point.x + camera.clipB * point.y + camera.clipC;
}

bool IsBeyondClipPlane(const Point& point) {
  return frame.camera.hasClipPlane && (ClipPlaneAt(point) < point.z) == frame.camera.clipSide;
}

bool IsPointClipped(const Point& point) {
  return point.z < frame.camera.nearDistance || IsBeyondClipPlane(point);
}

void ClcsClipEdgePoint(const Point& kept, const Point& clipped, Point& crossing) {
  double share = 1;
  if (clipped.z < frame.camera.nearDistance)
    share = (kept.z - frame.camera.nearDistance) / (kept.z - clipped.z);
  if (IsBeyondClipPlane(clipped)) {
    const double clippedHeight = ClipPlaneAt(clipped) - clipped.z;
    const double keptHeight = ClipPlaneAt(kept) - kept.z;
    share = std::min(share, 1 - clippedHeight / (clippedHeight - keptHeight));
  }
  crossing = {kept.x + share * (clipped.x - kept.x), kept.y + share * (clipped.y - kept.y),
              kept.z + share * (clipped.z - kept.z)};
}

}  // namespace engine
