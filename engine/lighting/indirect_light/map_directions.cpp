#include "engine/lighting/indirect_light/map_directions.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"

namespace engine {

static bool IsFlat(const MapLayerRec& layer) {
  return layer.projection <= kPlanarPerVertex || layer.projection == kScreen ||
         layer.projection == kPerspective;
}

static bool IsSphere(const MapLayerRec& layer) {
  return layer.projection == kSpherical || layer.projection == kSphericalDome ||
         layer.projection == kAngularDome;
}

// Across the z axis of the layer's frame, in which such maps are seen as in a mirror.
static Matrix4f MirrorOf(const Matrix4f& toLayer) {
  const float axis[] = {toLayer[0][2], toLayer[1][2], toLayer[2][2]};
  const float square = Vec3Dot({axis[0], axis[1], axis[2]}, {axis[0], axis[1], axis[2]});
  Matrix4f mirror;
  for (int row = 0; row < 3 && square > 0; ++row) {
    for (int column = 0; column < 3; ++column) mirror[row][column] -= 2 * axis[row] * axis[column] / square;
  }
  return mirror;
}

MapDirections::MapDirections(const MapLayerRec& layer)
    : layer(layer), hasCubeHorizon(layer.projection == kCrossDome && layer.offset.z > -1) {
  Matrix4f toLayer = layer.transform;
  if (!IsFlat(layer)) toLayer[3][0] = toLayer[3][1] = toLayer[3][2] = 0;
  toCamera = MatrixProduct(MatrixInvert4f(toLayer), MirrorOf(toLayer));
}

// From the centre of a cube to a point of a face.
static Vec3 ThroughCubeFace(int32_t face, float a, float b) {
  const Vec3 directions[] = {{-a, b, -1}, {a, b, 1}, {-1, b, a}, {1, b, -a}, {a, 1, -b}, {a, -1, b}};
  return directions[face];
}

// A place on the map in units of the layer's frame.
static double Unscaled(double texel, float offset, float scale) { return (texel - offset) / scale; }

Vec3 MapDirections::InLayer(int32_t face, double x, double y) const {
  const double u = Unscaled(x, layer.offset.x, layer.scale.x);
  const double v = Unscaled(layer.image.height - y, layer.offset.y, layer.scale.y);
  if (IsFlat(layer)) return {float(u), float(v), 0};
  if (layer.projection == kCubic || layer.projection == kCrossDome) {
    return ThroughCubeFace(face, float(u), float(v));
  }
  const double height = std::clamp(IsSphere(layer) ? std::sin(v) : v, -1.0, 1.0);
  const double ring = std::sqrt(1 - height * height);
  return {float(std::sin(u) * ring), float(height), float(-std::cos(u) * ring)};
}

Vec3 MapDirections::At(int32_t face, double x, double y) const {
  Vec3 direction = TransformPoint(InLayer(face, x, y), toCamera);
  Normalize3f(direction.x, direction.y, direction.z);
  return direction;
}

float MapDirections::RoomInRow(double y) const {
  const double v = Unscaled(layer.image.height - y, layer.offset.y, layer.scale.y);
  if (layer.projection == kCylindrical) return std::fabs(v) <= 1;
  if (!IsSphere(layer)) return 1;
  if (std::fabs(v) > std::numbers::pi / 2) return 0;
  const bool isBelowHorizon = layer.projection != kSpherical && std::sin(v) < layer.offset.z;
  return isBelowHorizon ? 0 : float(std::cos(v));
}

float MapDirections::HeightOf(const Vec3& direction) {
  return float(direction.y / PointLength(PointFromVec3(direction)));
}

}  // namespace engine
