#include "engine/maps/projections/map_projection.h"

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- Sides of the cube ----

// Directions of the layer's frame in which u, v and depth grow. The image stands upright on the sides and is
// readable from outside.
struct SideAxes {
  Vec3 u, v, depth;
};
constexpr SideAxes kSideAxes[] = {
    {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}},  // back
    {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},   // front
    {{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}},  // top
    {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   // bottom
    {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}},  // right
    {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}},   // left
};

static bool IsCubeSide(int32_t projection) { return projection >= kCubeBack && projection <= kCubeLeft; }

static const SideAxes& AxesOf(int32_t side) { return kSideAxes[side - kCubeBack]; }

static int32_t OppositeSide(int32_t side) { return ((side - kCubeBack) ^ 1) + kCubeBack; }

// ---- TrtnProjectPoint ----

static float Dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// In doubles neither tiny nor huge coordinates lose their length.
static double Length(const Vec3& p) { return PointLength(PointFromVec3(p)); }

static float Latitude(const Vec3& p, double radius) {
  return radius > 0 ? float(std::asin(p.y / radius)) : 0;
}

static Vec3 ProjectThroughEye(const Vec3& p) {
  const auto depth = float(std::max(double(p.z), frame.camera.nearDistance));
  return {PerspectiveRatio(p.x, depth), PerspectiveRatio(p.y, depth), depth};
}

// Lays the surface around the layer's frame out flat, in units of that frame and radians. False for
// projections that only reflection maps have.
static bool Unroll(int32_t projection, Vec3& point) {
  switch (projection) {
    case kPlanar:
    case kPlanarPerVertex:
    case kCubic:
      return true;
    case kCylindrical:
      point = {Longitude(point), point.y, float(Length({point.x, 0, point.z}))};
      return true;
    case kSpherical: {
      const double radius = Length(point);
      point = {Longitude(point), Latitude(point, radius), float(radius)};
      return true;
    }
    case kScreen:
    case kPerspective:
      point = ProjectThroughEye(point);
      return true;
  }
  if (!IsCubeSide(projection)) return false;
  const SideAxes& axes = AxesOf(projection);
  point = {Dot(point, axes.u), Dot(point, axes.v), Dot(point, axes.depth)};
  return true;
}

void TrtnProjectPoint(const MapLayerRec& layer, int32_t projection, Vec3& point) {
  if (!Unroll(projection, point)) return;
  const Vec3 &scale = layer.scale, &offset = layer.offset;
  point = {scale.x * point.x + offset.x, scale.y * point.y + offset.y, scale.z * point.z + offset.z};
}

// ---- TrtnProjectFootprint ----

static Vec3 Scaled(const Vec3& v, float factor) { return {v.x * factor, v.y * factor, v.z * factor}; }

// Away from the y axis; on the axis itself towards z.
static Vec3 AwayFromAxis(const Vec3& point) {
  Vec3 direction = {point.x, 0, point.z};
  Normalize3f(direction.x, direction.y, direction.z);
  return direction;
}

// On a sphere that is unrolled with a negative scale the tangents lean out of the surface. Scenes were made
// with their bumps lit that way.
static TangentFrame SphereTangents(const Vec3& point, float uSign, float vSign) {
  const Vec3 away = AwayFromAxis(point);
  const float sine = away.x, cosine = -away.z;  // of the longitude
  const double radius = Length(point);
  const double height = radius > 0 ? point.y / radius : 0;
  const auto latitudeSine = float(height), latitudeCosine = float(std::sqrt(1 - height * height));
  return {{uSign * cosine, 0, -vSign * uSign * sine},
          {uSign * sine * latitudeSine, vSign * latitudeCosine, vSign * uSign * cosine * latitudeSine}};
}

// In the layer's frame. The signs are those of the coordinates along which u grows and v falls.
static TangentFrame LayerTangents(int32_t projection, const Vec3& point, float uSign, float vSign) {
  if (projection == kSpherical) return SphereTangents(point, uSign, vSign);
  if (projection == kCylindrical) {
    const Vec3 away = AwayFromAxis(point);
    return {{uSign * -away.z, 0, uSign * away.x}, {0, vSign, 0}};
  }
  const SideAxes& axes = AxesOf(IsCubeSide(projection) ? projection : kCubeFront);
  return {Scaled(axes.u, uSign), Scaled(axes.v, vSign)};
}

void TrtnProjectFootprint(const MapLayerRec& layer, int32_t projection, const Matrix3f& axes, Vec3& point,
                          TangentFrame& tangents) {
  const float uSign = layer.scale.x < 0 ? -1 : 1, vSign = layer.scale.y < 0 ? 1 : -1;
  const TangentFrame own = LayerTangents(projection, point, uSign, vSign);
  tangents = {TurnVector(own.tangent, axes), TurnVector(own.bitangent, axes)};
  TrtnProjectPoint(layer, projection, point);
}

// ---- TrtnProjectVertices ----

static Vec3 OutwardDirection(int32_t projection, const Vec3& point) {
  if (projection == kCylindrical) return AwayFromAxis(point);
  if (projection == kSpherical) {
    Vec3 direction = point;
    Normalize3f(direction.x, direction.y, direction.z);
    return direction;
  }
  const int32_t side = IsCubeSide(projection) ? projection : kCubeBack;
  const bool isNegative = side == kCubeBack || side == kCubeBottom || side == kCubeLeft;
  return Scaled(AxesOf(side).depth, isNegative ? -1 : 1);
}

// On the sides of the cube u runs the other way than in textures, as on the opposite side.
void TrtnProjectVertices(const MapLayerRec& layer, int32_t projection, const Matrix3f& axes, Vec3& point,
                         Vec3& direction) {
  direction = TurnVector(OutwardDirection(projection, point), axes);
  TrtnProjectPoint(layer, IsCubeSide(projection) ? OppositeSide(projection) : projection, point);
}

}  // namespace engine
