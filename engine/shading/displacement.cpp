#include "engine/shading/displacement.h"

#include <bit>

#include "common/four_char_code.h"
#include "engine/maps/bumps/coincident_vertices.h"
#include "engine/maps/bumps/map_displacement.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/sample_defaults.h"
#include "engine/shading/sample_shading.h"
#include "engine/shading/shaders/shader_host.h"
#include "engine/surfaces/vertex_displacement.h"

namespace engine {
namespace {

using plugin_protocol::Float3;
using plugin_protocol::ShaderCallRecord;
using plugin_protocol::ShaderTransform;

// Lends a shader a sample and a material that stand for the vertex at hand, and takes them back.
class DisplacingShader {
 public:
  DisplacingShader(GroupRec& group, ShaderRec& shader) : group(group), shader(shader) {
    SetSampleDefaults(sample);
    sample.group = &group;
    sample.material = &material;
    sample.groupSampling = group.shadingStep;
    ResetSample(sample);
  }
  ~DisplacingShader() { call.transform = ownTransform; }
  DisplacingShader(const DisplacingShader&) = delete;

  Vec3 WayOf(const VertexRec& vertex) {
    if (onTexture) TurnToTexture(call.transform, fromShader, vertex.At<Matrix3f>(group.bumpPlace), toCamera);
    SetCoordinates(onTexture ? vertex.At<Vec3>(group.texturePlace) : PointInObject(group, vertex.position));
    SetSample(vertex);
    call.displacement = {};
    ScalShaderDisplacement(shader, sample);
    return InCamera(call.displacement);
  }

 private:
  void SetCoordinates(const Vec3& point) {
    call.coordinates = std::bit_cast<Float3>(ShaderCoordinates(shader, point));
    call.leftCoordinates = call.upCoordinates = call.coordinates;  // a vertex has no neighbours
    call.extents = {};
  }

  void SetSample(const VertexRec& vertex) {
    sample.point = sample.surfacePoint = vertex.position;
    SetEyeVector(sample, vertex.position);
    if (group.flags & kGroupHasNormals) {
      sample.normal = sample.baseNormal = vertex.At<Vec3>(group.normalPlace);
    }
    if (!hasColors) return;
    const auto& color = vertex.At<ColorARGB>(group.colorPlace);
    material.alpha = float(color.alpha) / 255;
    material.surface = {float(color.red) / 255, float(color.green) / 255, float(color.blue) / 255};
  }

  Vec3 InCamera(const Float3& way) const {
    const auto combined = std::bit_cast<Matrix4f>(call.transform.combined);
    return TurnVector(std::bit_cast<Vec3>(way), MatrixPart<Matrix3f>(combined));
  }

  const GroupRec& group;
  ShaderRec& shader;
  ShaderCallRecord& call = shader.call;
  const ShaderTransform ownTransform = call.transform;
  const Matrix4f fromShader = MatrixInvert4f(std::bit_cast<Matrix4f>(ownTransform.m));
  const Matrix4f toCamera = MatrixPart<Matrix4f>(group.transform);
  const bool onTexture = FollowsTexture(group, call.target);
  const bool hasColors = (group.flags & (kGroupHasColors | kGroupVertexLight)) == kGroupHasColors;
  MaterialRec material = group.material;
  ShadingSampleRec sample;
};

}  // namespace

static void ClcsDisplaceByShader(GroupRec& group, ShaderRec& shader) {
  DisplacingShader displacing(group, shader);
  DisplaceVertices(group, [&](const VertexRec& vertex) { return displacing.WayOf(vertex); });
}

static void DisplaceBy(GroupRec& group, MapListEntry& entry) {
  if (entry.kind == MapListEntry::kShader) {
    auto& shader = static_cast<ShaderRec&>(entry);
    if (shader.call.needFlags & kShaderDisplaces) ClcsDisplaceByShader(group, shader);
  } else if (entry.kind == MapListEntry::kTextureMap) {
    auto& layer = static_cast<MapLayerRec&>(entry);
    if ((layer.flags & (kLayerDisplaces | kLayerDropped)) == kLayerDisplaces) ClcsDisplaceByMap(group, layer);
  }
}

void ClcsDisplaceGroup(GroupRec& group) {
  if (!SortCoincidentVertices(group)) {
    ReportOutOfMemory(FourCC("CLCS"), 2, group.vertices.count * uint64_t(8));
  }
  for (MapListEntry* entry = group.maps; entry && !errors.AbortFlag; entry = entry->next) {
    DisplaceBy(group, *entry);
  }
  AverageCoincidentVertices(group);
}

}  // namespace engine
