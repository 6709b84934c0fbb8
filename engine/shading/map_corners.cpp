#include "engine/shading/map_corners.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/maps/projections/facet_map_projection.h"
#include "engine/runtime/vector_math.h"

namespace engine {

int CornerCount(const FacetRec& facet) {
  const int count = facet.VertexCount();
  return count == 3 && facet.vertex[3] ? 4 : count;
}

Vec3 PointInObject(const GroupRec& group, Point point) {
  TransformPoint4d(point.x, point.y, point.z, group.inverseTransform);
  Vec3 result;
  return Vec3FromPoint(result, point);
}

// Coordinates go from 0 to 1 around the object; a facet across the seam goes on beyond 1.
static void JoinSeam(Corners& corners, int count, float Vec3::*coordinate) {
  bool crosses = false;
  for (int i = 0; i < count; ++i) {
    float& value = corners.at[i].*coordinate;
    value -= std::floor(value);
    crosses |= i > 0 && std::fabs(value - corners.at[i - 1].*coordinate) > 0.5f;
  }
  for (int i = 0; crosses && i < count; ++i) {
    float& value = corners.at[i].*coordinate;
    if (value < 0.5f) value += 1;
  }
}

Corners TextureCorners(const FacetRec& facet) {
  const GroupRec& group = *facet.group;
  const int count = CornerCount(facet);
  Corners corners;
  for (int i = 0; i < count; ++i) corners.at[i] = facet.vertex[i]->At<Vec3>(group.texturePlace);
  if (group.mapFlags & kMapsWrapU) JoinSeam(corners, count, &Vec3::x);
  if (group.mapFlags & kMapsWrapV) JoinSeam(corners, count, &Vec3::y);
  return corners;
}

bool FacesMap(const MapLayerRec& layer, const Corners& corners, bool flipped) {
  return !(layer.target & kTargetFacing) || TrtnFacetFacesMap(layer.frameRotation, corners.at, flipped);
}

int32_t ProjectionOnFacet(const MapLayerRec& layer, const Corners& corners, bool flipped) {
  if (!(layer.flags & kLayerCubeFaces)) return layer.projection;
  return TrtnCubeFace(layer, TrtnFacetNormal(corners.at, flipped));
}

Matrix3f AxesOnTexture(const MapLayerRec& layer, const Matrix3f& textureAxes) {
  return MatrixProduct(MatrixProduct(layer.inverseFrame, textureAxes), layer.groupRotation);
}

Matrix3f AxesOnTexture(const ShaderRec& shader, const Matrix3f& textureAxes) {
  const auto inverseFrame = std::bit_cast<Matrix3f>(shader.call.inverseRotation);
  const auto groupRotation = std::bit_cast<Matrix3f>(shader.call.groupRotation);
  return MatrixProduct(MatrixProduct(inverseFrame, textureAxes), groupRotation);
}

void TurnShader(ShaderRec& shader, Matrix3f axes) {
  Orthonormalize3f(axes);
  std::copy_n(axes[0], 9, shader.call.tangentFrame);
  std::copy_n(axes[0], 9, shader.call.transform.frame);
}

void TurnToTexture(plugin_protocol::ShaderTransform& transform, const Matrix4f& fromShader,
                   const Matrix3f& textureAxes, const Matrix4f& toCamera) {
  Matrix4f onSurface;
  for (int row = 0; row < 3; ++row) std::copy_n(textureAxes[row], 3, onSurface[row]);
  const Matrix4f combined = MatrixProduct(MatrixProduct(fromShader, onSurface), toCamera);
  auto axes = MatrixPart<Matrix3f>(combined);
  Orthonormalize3f(axes);
  std::copy_n(combined[0], 16, transform.combined);
  std::copy_n(axes[0], 9, transform.frame);
}

}  // namespace engine
