#pragma once

#include "engine/maps/map_records.h"
#include "engine/shading/shaders/shader_host.h"

// How a facet lies to the maps and shaders of its group.
namespace engine {

struct Corners {
  Vec3 at[4];
};

int CornerCount(const FacetRec& facet);  // 4 for half a quadrangle too

static_assert(uint32_t{kTargetObjectSpace} == uint32_t{kShaderInObjectSpace});  // for FollowsTexture

Vec3 PointInObject(const GroupRec& group, Point point);  // from camera space
Corners TextureCorners(const FacetRec& facet);

// `flipped`: the corners run the other way round, as when seen from behind or in a mirror.
bool FacesMap(const MapLayerRec& layer, const Corners& corners, bool flipped);
int32_t ProjectionOnFacet(const MapLayerRec& layer, const Corners& corners, bool flipped);

// The axes of a layer or shader that follows the texture coordinates, in camera space.
Matrix3f AxesOnTexture(const MapLayerRec& layer, const Matrix3f& textureAxes);
Matrix3f AxesOnTexture(const ShaderRec& shader, const Matrix3f& textureAxes);
void TurnShader(ShaderRec& shader, Matrix3f axes);  // bumps tilt normals along them

// The shader's axes run over the surface as the texture coordinates do.
void TurnToTexture(plugin_protocol::ShaderTransform& transform, const Matrix4f& fromShader,
                   const Matrix3f& textureAxes, const Matrix4f& toCamera);

}  // namespace engine
