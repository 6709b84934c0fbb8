#include "engine/maps/bumps/map_displacement.h"

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/projections/facet_map_projection.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/vertex_displacement.h"

namespace engine {

// A vertex as the layer sees it: its place in the layer's frame, and the layer's axes there in camera space.
struct MappedVertex {
  Vec3 point;
  Matrix3f axes;
};

static Vec3 AlongAxes(const Vec3& v, const Matrix3f& axes) {
  const auto along = [&](const float* axis) { return v.x * axis[0] + v.y * axis[1] + v.z * axis[2]; };
  return {along(axes[0]), along(axes[1]), along(axes[2])};
}

// Calls `locate` for each vertex, which gives a MappedVertex.
template <class Locate>
static void DisplaceAlongMap(GroupRec& group, MapLayerRec& layer, Locate locate) {
  const bool choosesSide = group.flags & kGroupHasNormals && layer.flags & kLayerCubeFaces;
  DisplaceVertices(group, [&](const VertexRec& vertex) -> Vec3 {
    const MappedVertex mapped = locate(vertex);
    const int32_t projection =
        choosesSide ? CubeSideTowards(AlongAxes(vertex.At<Vec3>(group.normalPlace), mapped.axes))
                    : layer.projection;
    Vec3 direction;
    layer.point = mapped.point;
    TrtnProjectVertices(layer, projection, mapped.axes, layer.point, direction);
    if (LiesBehindProjection(layer)) return {};
    const float height = SampleDisplacementMap(layer);
    return {direction.x * height, direction.y * height, direction.z * height};
  });
}

void ClcsDisplaceByMap(GroupRec& group, MapLayerRec& layer) {
  if (!FollowsTexture(group, layer.target)) {
    const Matrix4f toLayer = MatrixProduct(MatrixPart<Matrix4f>(group.inverseTransform), layer.transform);
    return DisplaceAlongMap(group, layer, [&](const VertexRec& vertex) -> MappedVertex {
      Vec3 position;
      return {TransformPoint(Vec3FromPoint(position, vertex.position), toLayer), layer.objectFrame};
    });
  }
  Matrix3f toCamera = layer.groupRotation;
  Orthonormalize3f(toCamera);
  DisplaceAlongMap(group, layer, [&](const VertexRec& vertex) -> MappedVertex {
    const Matrix3f onSurface = MatrixProduct(layer.inverseFrame, vertex.At<Matrix3f>(group.bumpPlace));
    return {TransformPoint(vertex.At<Vec3>(group.texturePlace), layer.transform),
            MatrixProduct(onSurface, toCamera)};
  });
}

}  // namespace engine
