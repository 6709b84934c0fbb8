#include "engine/surfaces/projection.h"

#include <algorithm>

namespace engine {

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
