#include "engine/maps/projections/reflection_projection.h"

#include <algorithm>

#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"

// Where on a reflection map a mirroring surface lets the eye look.
namespace engine {

// As a unit vector.
static Vec3 ReflectedRay(Vec3 ray, const Vec3& normal) {
  constexpr float kShortest = 1e-30f;
  Vec3Normalize(ray, kShortest);
  const float twice = 2 * Vec3Dot(ray, normal);
  return {ray.x - twice * normal.x, ray.y - twice * normal.y, ray.z - twice * normal.z};
}

static void SetMapPoint(const MapLayerRec& layer, float u, float v, Vec3& point) {
  point.x = u * layer.scale.x + layer.offset.x;
  point.y = v * layer.scale.y + layer.offset.y;
}

// The plane is at depth 0 of the layer's frame. A ray that leaves it behind still gets the point in which its
// line meets the plane: samples next to it measure their footprint by that.
static bool MeetPlane(const MapLayerRec& layer, const Vec3& ray, Vec3& point) {
  constexpr float kParallel = -5e-6f;
  const Vec3 start = TransformPoint(point, layer.transform);
  const Vec3 end = TransformPoint({point.x + ray.x, point.y + ray.y, point.z + ray.z}, layer.transform);
  const float descent = start.z - end.z;
  const float distance = descent != 0 ? start.z / descent : 0;
  SetMapPoint(layer, start.x - distance * (start.x - end.x), start.y - distance * (start.y - end.y), point);
  return layer.flags & kLayerNoDepthFade || (descent >= kParallel) == (start.z > 0);
}

// Faces of a cube map: 0 -z, 1 +z, 2 -x, 3 +x, 4 +y, 5 -y.
static int32_t FaceTowards(const Vec3& direction) {
  const float x = std::fabs(direction.x), y = std::fabs(direction.y), z = std::fabs(direction.z);
  if (y > z && y > x) return direction.y >= 0 ? 4 : 5;
  if (x <= z) return direction.z >= 0 ? 1 : 0;
  return direction.x >= 0 ? 3 : 2;
}

static bool LookAround(const MapLayerRec& layer, const Vec3& ray, int32_t& face, Vec3& point) {
  const Vec3 direction = TransformPoint(ray, layer.transform);
  const int32_t projection = layer.projection;
  const bool isDome = projection >= kSphericalDome;
  if (isDome && direction.y < layer.offset.z) return false;

  if (projection == kCubic || projection == kCrossDome) {
    if (face == kChooseCubeFace) face = FaceTowards(direction);
    point = direction;
    return true;
  }
  face = 0;
  const float height =
      projection == kCylindrical ? direction.y : float(std::asin(std::clamp(double(direction.y), -1.0, 1.0)));
  SetMapPoint(layer, Longitude(direction), height, point);
  return true;
}

bool TrtnProjectReflection(const MapLayerRec& layer, int32_t& face, const Vec3& ray, const Vec3& normal,
                           Vec3& point) {
  switch (layer.projection) {
    case kScreen:
      face = 0;
      SetMapPoint(layer, point.x, point.y, point);
      return true;
    case kPlanar:
    case kPlanarPerVertex:
    case kPerspective:
      face = 0;
      return MeetPlane(layer, ReflectedRay(ray, normal), point);
    default:
      return LookAround(layer, ReflectedRay(ray, normal), face, point);
  }
}

void TrtnCubeFaceCoords(const MapLayerRec& layer, int32_t face, Vec3& direction) {
  const auto [x, y, z] = direction;
  const auto set = [&](float u, float v, float depth) {
    SetMapPoint(layer, PerspectiveRatio(u, depth), PerspectiveRatio(v, depth), direction);
  };
  switch (face) {
    case 0:
      return set(x, -y, z);
    case 1:
      return set(x, y, z);
    case 2:
      return set(-z, -y, x);
    case 3:
      return set(-z, y, x);
    case 4:
      return set(x, -z, y);
    case 5:
      return set(-x, -z, y);
    default:
      return SetMapPoint(layer, x, y, direction);
  }
}

}  // namespace engine
