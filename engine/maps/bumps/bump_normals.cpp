#include "engine/maps/bumps/bump_normals.h"

#include <cmath>

#include "engine/maps/bumps/bump_layers.h"
#include "engine/maps/layer_lookup.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"

// How the heights of a bump map tilt a normal.
namespace engine {

static Point Negated(const Point& point) { return {-point.x, -point.y, -point.z}; }

// ---- Slopes ----

// Texels for one unit of the surface.
struct TexelDensity {
  float u, v;
};

static TexelDensity DensityOf(const MapLayerRec& layer, const GroupRec& group) {
  TexelDensity density{std::fabs(layer.scale.x), std::fabs(layer.scale.y)};
  // There u, and v on a sphere, are angles: the further out, the longer their arcs.
  const float inverseRadius = std::fabs(layer.scale.z / layer.point.z);
  if (layer.projection == kCylindrical || layer.projection == kSpherical) density.u *= inverseRadius;
  if (layer.projection == kSpherical) density.v *= inverseRadius;
  if (FollowsTexture(group, layer.target)) {
    density.u /= group.bumpScale;
    density.v /= group.bumpScale;
  }
  return density;
}

// How far the surface rises with the map's heights. Mirrored sideways a map keeps its hills; upside down, or
// around a cube that is turned inside out, they become dents.
static float ReliefOf(const MapLayerRec& layer) {
  // The tangents turn with the picture, and with them the side to which they rise.
  const bool isTurned = (layer.scale.x < 0) != (layer.projection == kCubic && layer.scale.z < 0);
  const float relief = layer.amount * layer.bumpStrength * ReliefSide();
  return isTurned ? -relief : relief;
}

void PerturbBumpNormal(ShadingSampleRec& sample, float du, float dv, float gu, float gv, Vec3& normal) {
  constexpr double kEdgeOn = 5e-6f;
  const MapLayerRec& layer = *sample.currentLayer;
  const GroupRec& group = *sample.group;
  if (LiesBehindProjection(layer)) return;

  const TexelDensity density = DensityOf(layer, group);
  const float relief = ReliefOf(layer);
  const float slopeU = gu * relief * density.u / du, slopeV = gv * relief * density.v / dv;
  if (!std::isfinite(slopeU) || !std::isfinite(slopeV)) return;

  const Point straight = PointFromVec3(normal);
  const Point tangent = PointFromVec3(layer.tangent), bitangent = PointFromVec3(layer.bitangent);
  Point up;
  if (!PointNormalize(PointCross(up, tangent, bitangent))) return;
  const double facing = PointDot(straight, up);
  if (std::fabs(facing) < kEdgeOn) return;

  // The map's axes as they run over the surface, rising with its relief.
  const auto alongSurface = [&](const Point& axis, double slope) -> Point {
    const double rise = slope - PointDot(axis, straight) / facing;
    return {axis.x + up.x * rise, axis.y + up.y * rise, axis.z + up.z * rise};
  };
  Point alongU = alongSurface(tangent, slopeU), alongV = alongSurface(bitangent, slopeV), tilted;
  if (!PointNormalize(alongU) || !PointNormalize(alongV) ||
      !PointNormalize(PointCross(tilted, alongU, alongV))) {
    return;
  }
  Vec3FromPoint(normal, facing < 0 ? Negated(tilted) : tilted);
}

}  // namespace engine
