#include "engine/lighting/shadow_buffers/facet_depth_planes.h"

#include <cmath>

#include "engine/lighting/shadow_buffers/shadow_settings.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

static Point NormalOf(const Point* corners) {
  Point side1, side2, normal;
  PointSubtract(side1, corners[1], corners[0]);
  PointSubtract(side2, corners[2], corners[0]);
  return PointCross(normal, side1, side2);
}

// The eye, at the origin, and the light see different sides.
static bool IsSeenFromBehind(const Point* corners, const Point& light) {
  const Point normal = NormalOf(corners);
  const double eyeSide = -PointDot(normal, corners[0]);
  return eyeSide * (eyeSide + PointDot(normal, light)) < 0;
}

// The first corner that the buffer can see, or the nearest.
static bool FindReference(const ShadowSettingsRec& settings, int count, const Point* vertices, bool nearest,
                          BufferPoint& reference) {
  bool isFound = false;
  for (int i = 0; i < count && (nearest || !isFound); ++i) {
    BufferPoint corner;
    if (!ProjectToBuffer(settings, vertices[i], corner)) continue;
    if (!isFound || corner.depth < reference.depth) reference = corner;
    isFound = true;
  }
  return isFound;
}

// Stored depths are linear over the buffer. With N P = d for the points P of the facet's plane in the light's
// view, they are -1 / z = -(Nx x/z + Ny y/z + Nz) / d in perspective, else z = (d - Nx x - Ny y) / Nz.
static void SetDepthPlane(ShadowSettingsRec& settings, int count, const Point* vertices, bool fromNearest) {
  constexpr double kFar = 1e20;           // before or behind all that a buffer holds
  constexpr double kSmallestArea = 1e-9;  // in texels, twice that of the first three corners
  const auto setPlane = [&](double a, double b, double c) {
    settings.facetPlane[0] = a, settings.facetPlane[1] = b, settings.facetPlane[2] = c;
  };
  BufferPoint reference{};
  if (!FindReference(settings, count, vertices, fromNearest, reference)) return setPlane(0, 0, -kFar);

  Point corners[3] = {vertices[0], vertices[1], vertices[2]};
  for (Point& corner : corners) TransformPoint4d(corner.x, corner.y, corner.z, settings.projection);
  const Point normal = NormalOf(corners);
  const double distance = PointDot(normal, corners[0]);
  const double divisor = settings.isPerspective ? distance : normal.z;
  const double area =
      settings.isPerspective ? distance / (corners[0].z * corners[1].z * corners[2].z) : normal.z;
  if (std::fabs(area) < kSmallestArea) return setPlane(0, 0, kFar);

  const double a = -normal.x / divisor, b = -normal.y / divisor;
  // Within a texel the plane may fall by its slope; the buffer can hold the depth of any place in it.
  setPlane(a, b, reference.depth - a * reference.x - b * reference.y - std::fabs(a) - std::fabs(b));
}

void ShdoFacetDepthPlanes(int vertexCount, const Point* vertices, bool facingTest) {
  for (LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (!light->shadow) continue;
    const bool fromNearest = facingTest && IsSeenFromBehind(vertices, light->position);
    SetDepthPlane(*light->shadow, vertexCount, vertices, fromNearest);
  }
}

}  // namespace engine
